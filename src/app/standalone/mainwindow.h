#pragma once

#include "engine/core/audioprocessorgig.h"
#include <juce_audio_utils/juce_audio_utils.h>

/** The main window: the editor below a menu bar. The processor's requests to the program arrive here. */
class theWindow : public juce::DocumentWindow, private juce::MenuBarModel, public genericlistener
{
public:
    theWindow (jAudioProcessorGigEnabled& processor, juce::AudioDeviceManager& devices);
    ~theWindow() override;

    void say (const juce::String& name, const juce::var& value1, const juce::var& value2,
              const juce::var& value3) override;
    void closeButtonPressed() override;

    /** Writes what plays now, so that the next start brings it back. The old file stays until the new one is whole. */
    juce::Result saveLivePreset();

private:
    enum menuItem
    {
        audioAndMidiDevices = 1,
        exitProgram = 2
    };

    juce::StringArray getMenuBarNames() override;
    juce::PopupMenu getMenuForIndex (int index, const juce::String& name) override;
    void menuItemSelected (int item, int index) override;
    void showAudioSettings();

    jAudioProcessorGigEnabled& processor;
    juce::AudioDeviceManager& devices;
    juce::Component::SafePointer<juce::DialogWindow> deviceDialog; ///< listens to the devices: it goes with the window
};

/** Where the live preset lies. */
juce::File getLivePresetFile();
