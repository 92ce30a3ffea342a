#pragma once

#include "gui/framework/control/jcontrol.h"

class jAudioProcessorGigEnabled;
class jEngineGUI;
class jpseudomodaldialog;

/** One of the eight places of a gig: a preset that sounds at a click, or a plus that asks for one. */
class gigSlot : public jControl, public genericlistener
{
public:
    gigSlot (jEngineGUI& editor, jAudioProcessorGigEnabled& processor, int index);
    ~gigSlot() override;

    /** Lets rings grow in the slot that sounds. */
    void setPlaying (bool shouldPlay);

    // The browser, which says "load preset" (bank, preset)
    void say (const juce::String& name, const juce::var& value1, const juce::var& value2,
              const juce::var& value3) override;
    void handleCommandMessage (int commandId) override;

    // jControl
    void renderControl() override;
    void paintOverlay (juce::Graphics&) override;
    int getTipDisplayMs() const override { return isFilled() ? 0 : 1000; }
    void onTimer (int timerId) override;
    void onMouseMove (const juce::MouseEvent&) override;
    void onMouseEnter (const juce::MouseEvent&) override { repaint(); }
    void onMouseExit (const juce::MouseEvent&) override { repaint(); }
    void onMouseDown (const juce::MouseEvent&) override;

private:
    bool isFilled() const;
    juce::String findPresetName() const;
    juce::Rectangle<float> getBody() const { return getLocalBounds().toFloat().reduced (margin); }
    juce::Rectangle<int> getRemoveArea() const;
    bool isOverRemoveIcon() const { return isHovering && getRemoveArea().contains (lastMousePosition); }
    void setTooltipText();
    void closePresetBrowser();

    jEngineGUI& editor;
    jAudioProcessorGigEnabled& processor;
    const int index; ///< and the MIDI program that selects it
    const float scale, margin;
    const juce::Colour accent;

    juce::String presetName;
    int lastChangeCount = -2;
    bool isPlaying = false;
    float phase = 0; ///< of the ring, 0 to 1
    SafePointer<jpseudomodaldialog> presetBrowser;
};
