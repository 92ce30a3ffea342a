#pragma once

#include "app/standalone/gigslot.h"
#include "gui/framework/skin/jcontrolpanel.h"

#include <array>

/** Gig mode: eight presets that sound at once, and an equaliser for the room. It covers the editor below the upper row
    of the title bar, which stays in reach. */
class gigPanel : public jControlPanel
{
public:
    /** The main window is told to leave gig mode. */
    static constexpr int exitCommand = 44;

    gigPanel (jEngineGUI& editor, jAudioProcessorGigEnabled& processor, juce::Component& mainWindow);

    void showPlayingSlot();

    // The equaliser's controls
    void say (const juce::String& name, const juce::var& value1, const juce::var& value2,
              const juce::var& value3) override;
    juce::var ask (const juce::String& name, const juce::var& value1, const juce::var& value2,
                   const juce::var& value3) override;

    // juce::Component
    void paint (juce::Graphics&) override;
    void resized() override;
    void visibilityChanged() override;

private:
    static constexpr int slotCount = 8, columns = 4;

    int getSlotsHeight() const;
    static juce::Rectangle<int> getBand (int width, int height);

    jAudioProcessorGigEnabled& processor;
    const float scale;
    std::array<gigSlot*, slotCount> slots{};
    int equaliserTop = 0, equaliserHeight = 0;
    juce::TextButton exitButton{ "Exit Gig Mode" };
};
