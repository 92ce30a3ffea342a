#pragma once

#include "gui/editor/browser/browserstrip.h"

/** A preset in its bank. A double click loads it, and a press that is held carries it to another place. */
class presetstrip : public BrowserStrip, public juce::TooltipClient
{
public:
    struct State
    {
        bool isCurrent, isUnfolded;
    };

    presetstrip (const BrowserSetup& setup, bankwithpresetspanel& owner, const bankinfo& bank, const presetinfo& preset,
                 State now, int width);

    const presetinfo& getPreset() const { return preset; }
    bool isInUse() const override { return isDragging || BrowserStrip::isInUse(); }

    /** What a hand can do to the player's own. */
    juce::String getTooltip() override;
    void say (const juce::String& name, const juce::var& control, const juce::var& value, const juce::var&) override;
    void paintOverBackground (juce::Graphics&) override;
    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void mouseUp (const juce::MouseEvent&) override;
    void mouseDoubleClick (const juce::MouseEvent&) override;

private:
    bool isNameWritable() const override { return !preset.readOnly && !setup.isLoadOnly(); }
    void nameWritten (const juce::String& name) override;
    void doubleClicked() override;
    void hoverChanged() override;
    void timerCallback (int timerId) override;
    void showPresetName();
    void setDragging (bool shouldDrag);

    const juce::File bankPath;
    presetinfo preset;
    const State shown;
    bool isDragging = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (presetstrip)
};

/** The first row of a bank that can't be changed. */
class newpresetstrip_read_only : public juce::Component
{
public:
    explicit newpresetstrip_read_only (double scaleToUse) : scale ((float) scaleToUse) {}

    void paint (juce::Graphics&) override;

private:
    const float scale;
};
