/*
 * Declares the component that joins the device type box, the settings panel of that type and the
 * MIDI input list. A choice in the box and a change message from the devices both end in
 * updateAllControls().
 */
#pragma once

#include "app/standalone/audiodevicesettings.h"

/** The choice of the audio devices, and of the MIDI inputs that are listened to. */
class jAudioDeviceSelectorComponent : public juce::Component,
                                      private juce::ComboBox::Listener,
                                      private juce::ChangeListener
{
public:
    explicit jAudioDeviceSelectorComponent (SoundDevices& devices);
    ~jAudioDeviceSelectorComponent() override;

    void resized() override;
    void childBoundsChanged (juce::Component* child) override;

private:
    /** The MIDI inputs that were there when it was made. */
    class MidiInputSelectorComponentListBox : public TickList
    {
    public:
        explicit MidiInputSelectorComponentListBox (SoundDevices& devices);

        int getBestHeight();

    private:
        bool isEnabledRow (int row) const override;
        void flipEnablement (int row) override;

        SoundDevices& devices;
        /* Rows are indices into this array. It is filled once, so an input that is plugged in
           later is not listed until the selector is made anew. */
        const juce::Array<juce::MidiDeviceInfo> inputs = juce::MidiInput::getAvailableDevices();
    };

    void comboBoxChanged (juce::ComboBox*) override;
    void changeListenerCallback (juce::ChangeBroadcaster*) override { updateAllControls(); }
    void updateAllControls();

    /* Stays declared before midiInputs, whose initialiser uses it. */
    SoundDevices& devices;
    juce::ComboBox types;
    /* Null while there is no device type, and for a moment while the type changes. */
    std::unique_ptr<AudioDeviceSettingsPanel> settings;
    MidiInputSelectorComponentListBox midiInputs{ devices };
    juce::Label typesLabel{ {}, "Audio device type:" }, midiLabel{ {}, "Midi inputs:" };
};
