#pragma once

#include "app/standalone/sounddevices.h"
#include "app/standalone/ticklist.h"

/** What can be chosen for the devices of one type: the devices, their rate and buffer, and which of their channels the
    guitar comes in by and goes out by. */
class AudioDeviceSettingsPanel : public juce::Component, private juce::ChangeListener, private juce::ComboBox::Listener
{
public:
    AudioDeviceSettingsPanel (juce::AudioIODeviceType& type, SoundDevices& devices);
    ~AudioDeviceSettingsPanel() override;

    const juce::AudioIODeviceType& getType() const { return type; }

    void resized() override;

    /** The channels of the open device. One or two of them are in use. */
    class ChannelSelectorListBox : public TickList
    {
    public:
        ChannelSelectorListBox (SoundDevices& devices, bool isInput);

        void refresh();
        int getBestHeight();

    private:
        juce::BigInteger& getChannels (juce::AudioDeviceManager::AudioDeviceSetup& setup) const;
        bool isEnabledRow (int row) const override;
        void flipEnablement (int row) override;

        SoundDevices& devices;
        const bool isInput;
    };

private:
    void changeListenerCallback (juce::ChangeBroadcaster*) override { updateAllControls(); }
    void comboBoxChanged (juce::ComboBox*) override;

    void add (juce::Component& control, const juce::String& label);
    void updateAllControls();
    void addNamesToDeviceBox (juce::ComboBox& box, bool isInput);
    void listRatesAndBufferSizes (juce::AudioIODevice& device);
    void fitToControls();
    void updateControlPanelButton();
    void showDeviceControlPanel();

    juce::AudioIODeviceType& type;
    SoundDevices& devices;

    juce::ComboBox outputs, inputs, sampleRates, bufferSizes;
    ChannelSelectorListBox outputChannels{ devices, false }, inputChannels{ devices, true };
    juce::TextButton controlPanelButton{ "Device's control panel", "Opens the device's own control panel" };
    std::vector<std::unique_ptr<juce::Label>> labels;
};
