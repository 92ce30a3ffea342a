/*
 * Offers the devices of one type with their rates, buffer sizes and channels, and hands what is
 * picked to the SoundDevices. A choice starts from a copy of the present setup, changes the fields
 * its control stands for, and goes through apply(), which reports an error. updateAllControls()
 * reads the state back after a choice in a box and on each change message, so the controls follow
 * what the manager reports and not what was clicked.
 */
#include "app/standalone/audiodevicesettings.h"

#include "common/userdoor.h"

using DeviceSetup = juce::AudioDeviceManager::AudioDeviceSetup;

namespace
{
// flipEnablement() keeps the number of ticked channels within these bounds. A device with no more
// than the fewest has nothing to choose, so its list is hidden.
constexpr int fewestChannels = 1, mostChannels = 2;
// controlDistance runs from the top of one line to the top of the next: 24 for the control and 34
// of gap, in which the next label of 24 fits.
constexpr int width = 500, lineHeight = 24, controlDistance = 58, labelHeight = 24;

/** Chooses the setup for good, and tells the player why there is no sound if it can't be. */
void apply (SoundDevices& devices, const DeviceSetup& setup)
{
    if (const auto error = devices.choose (setup); error.isNotEmpty())
        notifyUser ("Error when trying to open audio device!", error);
}

/** The list may show a name that isn't in it. What plays, or stands in for a device that is away, then plays on. */
juce::String getChosenName (const juce::ComboBox& box, const juce::String& standIn)
{
    const int chosen = box.getSelectedId();
    return chosen == 0 && standIn.isNotEmpty() ? standIn : chosen >= 0 ? box.getText() : juce::String();
}
} // namespace

AudioDeviceSettingsPanel::AudioDeviceSettingsPanel (juce::AudioIODeviceType& deviceType, SoundDevices& manager)
    : type (deviceType), devices (manager)
{
    // Where one device serves both directions, the output box alone stands for it and the input
    // box stays hidden.
    const bool isSeparate = type.hasSeparateInputsAndOutputs();
    add (outputs, isSeparate ? "Output:" : "Device:");
    add (inputs, "Input:");
    add (sampleRates, "Sample rate:");
    add (bufferSizes, "Buffer size:");
    add (outputChannels, "Output channels:");
    add (inputChannels, "Input channels:");
    outputs.setVisible (true);
    inputs.setVisible (isSeparate);
    for (auto* const box : { &outputs, &inputs, &sampleRates, &bufferSizes })
        box->addListener (this);

    addChildComponent (controlPanelButton);
    controlPanelButton.onClick = [this] { showDeviceControlPanel(); };

    // JUCE wants a scan before a type is asked for its device names, which updateAllControls()
    // does below.
    type.scanForDevices();
    devices.addChangeListener (this);
    setSize (width, 0);
    updateAllControls();
}

AudioDeviceSettingsPanel::~AudioDeviceSettingsPanel() { devices.removeChangeListener (this); }

void AudioDeviceSettingsPanel::add (juce::Component& control, const juce::String& text)
{
    // The control has to be a child first, as an attached label joins its parent. The label then
    // follows the control's place and visibility, so resized() needn't deal with it.
    addChildComponent (control);
    auto& label = *labels.emplace_back (std::make_unique<juce::Label> (juce::String(), text));
    label.attachToComponent (&control, false);
}

void AudioDeviceSettingsPanel::resized()
{
    // Leaves room for the label above the first control.
    int y = labelHeight;
    const auto place = [&y] (juce::Component& control, int height)
    {
        if (!control.isVisible())
            return;
        control.setBounds (0, y, width, height);
        // Keeps a gap of 34 whatever the height: a box of 24 moves y on by 58, a list of 100 by
        // 134. Hidden controls leave no gap.
        y += height + controlDistance - lineHeight;
    };
    place (outputs, lineHeight);
    place (inputs, lineHeight);
    if (sampleRates.isVisible())
    {
        sampleRates.setBounds (0, y, 245, lineHeight);
        bufferSizes.setBounds (255, y, 245, lineHeight);
        y += controlDistance;
    }
    place (outputChannels, outputChannels.getBestHeight());
    place (inputChannels, inputChannels.getBestHeight());
    // The button has no label, so it moves up into that room. With one device box and the rates
    // shown, y is 140 and the button starts at 116, 10 below the rates.
    controlPanelButton.setBounds (0, y - labelHeight, 250, lineHeight);
}

// What the device has
void AudioDeviceSettingsPanel::updateAllControls()
{
    addNamesToDeviceBox (outputs, false);
    addNamesToDeviceBox (inputs, true);

    auto* const device = devices.getChosenDevice();
    sampleRates.setVisible (device != nullptr);
    bufferSizes.setVisible (device != nullptr);
    if (device != nullptr)
    {
        outputChannels.setVisible (device->getOutputChannelNames().size() > fewestChannels);
        inputChannels.setVisible (device->getInputChannelNames().size() > fewestChannels);
        listRatesAndBufferSizes (*device);
    }
    // The lists need their new rows before the fit, because their height depends on the number of
    // rows.
    outputChannels.refresh();
    inputChannels.refresh();
    updateControlPanelButton();
    fitToControls();
}

void AudioDeviceSettingsPanel::listRatesAndBufferSizes (juce::AudioIODevice& device)
{
    // Silent, like the other updates of the boxes, or filling them would count as a choice and
    // reach comboBoxChanged().
    sampleRates.clear (juce::dontSendNotification);
    // The rounded rate is also the item's id, which comboBoxChanged() takes back as the rate:
    // 44100 Hz has the id 44100. Buffer sizes work the same way.
    for (const double rate : device.getAvailableSampleRates())
        sampleRates.addItem (juce::String (juce::roundToInt (rate)) + " Hz", juce::roundToInt (rate));
    sampleRates.setSelectedId (juce::roundToInt (device.getCurrentSampleRate()), juce::dontSendNotification);

    // Only for the milliseconds in the text, so that an unknown rate doesn't divide by zero. At
    // 48000, 480 samples show as 10.0 ms.
    const double rate = device.getCurrentSampleRate() > 0 ? device.getCurrentSampleRate() : 48000.0;
    bufferSizes.clear (juce::dontSendNotification);
    for (const int size : device.getAvailableBufferSizes())
        bufferSizes.addItem (juce::String (size) + " samples (" + juce::String (size * 1000.0 / rate, 1) + " ms)",
                             size);
    bufferSizes.setSelectedId (device.getCurrentBufferSizeSamples(), juce::dontSendNotification);
}

void AudioDeviceSettingsPanel::fitToControls()
{
    // setSize() calls resized() only if the size differs, so controls that were shown or hidden
    // are placed here first. The new height then reaches the parent through its
    // childBoundsChanged().
    resized();
    int bottom = 0;
    for (const auto* const child : getChildren())
        if (child->isVisible())
            bottom = std::max (bottom, child->getBottom());
    setSize (width, bottom);
}

void AudioDeviceSettingsPanel::addNamesToDeviceBox (juce::ComboBox& box, bool isInput)
{
    box.clear (juce::dontSendNotification);
    box.addItemList (type.getDeviceNames (isInput), 1);
    // getChosenName() relies on this negative id to tell "none" from a name that isn't listed.
    box.addItem ("<< none >>", -1);

    // The name may be missing from the list, as with a device that is unplugged. The box then
    // shows it with the id 0.
    if (const auto name = devices.getDeviceName (isInput); name.isNotEmpty())
        box.setText (name, juce::dontSendNotification);
    else
        box.setSelectedId (-1, juce::dontSendNotification);
}

void AudioDeviceSettingsPanel::updateControlPanelButton()
{
    auto* const device = devices.getChosenDevice();
    controlPanelButton.setVisible (device != nullptr && device->hasControlPanel());
}

void AudioDeviceSettingsPanel::showDeviceControlPanel()
{
    auto* const device = devices.getChosenDevice();
    if (device == nullptr)
        return;

    // The inner block ends the blocker, and with it the modal state, before the device is reopened
    // and the window comes to the front.
    bool hasChanged;
    {
        juce::Component blocker; // the device's panel is a window that JUCE knows nothing of
        blocker.setOpaque (true);
        blocker.addToDesktop (0);
        blocker.enterModalState();
        hasChanged = device->showControlPanel();
    }
    if (hasChanged)
    {
        devices.reopen();
        getTopLevelComponent()->toFront (true);
    }
}

// What the player chooses
void AudioDeviceSettingsPanel::comboBoxChanged (juce::ComboBox* box)
{
    auto setup = devices.getAudioDeviceSetup();
    const int chosen = box->getSelectedId();
    if (box == &sampleRates || box == &bufferSizes)
    {
        // A shown value that is not in the list has the id 0 and can't be taken as a rate or size.
        if (chosen <= 0)
            return;
        if (box == &sampleRates)
            setup.sampleRate = chosen;
        else
            setup.bufferSize = chosen;
    }
    else
    {
        const bool isSeparate = type.hasSeparateInputsAndOutputs();
        // The names in the setup stand in only while a device is open. Otherwise they are empty
        // here, and getChosenName() takes an unlisted name from the box itself.
        const auto open = devices.getCurrentAudioDevice() != nullptr ? setup : DeviceSetup();
        setup.outputDeviceName = getChosenName (outputs, open.outputDeviceName);
        setup.inputDeviceName = getChosenName (isSeparate ? inputs : outputs, open.inputDeviceName);
        // Channels ticked for the former device may not fit the new one, so the side that changed
        // returns to its defaults. With a single box, a new device resets both sides.
        if (box == &inputs || !isSeparate)
            setup.useDefaultInputChannels = true;
        if (box == &outputs)
            setup.useDefaultOutputChannels = true;
    }
    apply (devices, setup);
    // Also puts the boxes back to the state in use when the choice has failed.
    updateAllControls();
}

// Channels
AudioDeviceSettingsPanel::ChannelSelectorListBox::ChannelSelectorListBox (SoundDevices& manager, bool listsInputs)
    : TickList (listsInputs ? "(no audio input channels found)" : "(no audio output channels found)"),
      devices (manager), isInput (listsInputs)
{
}

void AudioDeviceSettingsPanel::ChannelSelectorListBox::refresh()
{
    auto* const device = devices.getChosenDevice();
    if (device == nullptr)
        setNames ({});
    else
        setNames (isInput ? device->getInputChannelNames() : device->getOutputChannelNames());
}

int AudioDeviceSettingsPanel::ChannelSelectorListBox::getBestHeight()
{
    // At least 2, since std::clamp needs an upper bound that is not below the lower, and rows
    // higher than 50 would give 1. Rows of 24 allow 4, so eight channels take 96 plus the outline
    // and scroll.
    const int mostRows = std::max (2, 100 / getRowHeight());
    return getRowHeight() * std::clamp (getNumRows(), 2, mostRows) + 2 * getOutlineThickness();
}

juce::BigInteger& AudioDeviceSettingsPanel::ChannelSelectorListBox::getChannels (DeviceSetup& setup) const
{
    // The reference points into the caller's setup, which has to live as long as it is used.
    return isInput ? setup.inputChannels : setup.outputChannels;
}

bool AudioDeviceSettingsPanel::ChannelSelectorListBox::isEnabledRow (int row) const
{
    auto setup = devices.getAudioDeviceSetup();
    return getChannels (setup)[row];
}

void AudioDeviceSettingsPanel::ChannelSelectorListBox::flipEnablement (int row)
{
    // A copy, so that the early return below changes nothing. The default flag has to go, or JUCE
    // would ignore the ticked bits and open its default channels.
    auto setup = devices.getAudioDeviceSetup();
    (isInput ? setup.useDefaultInputChannels : setup.useDefaultOutputChannels) = false;

    auto& channels = getChannels (setup);
    const int count = channels.countNumberOfSetBits();
    if (channels[row])
    {
        // The last ticked channel can't be taken away.
        if (count <= fewestChannels)
            return;
        channels.clearBit (row);
    }
    else
    {
        const int lowest = channels.findNextSetBit (0);
        // A third channel replaces one of the two. With 2 and 5 ticked, a click on 7 drops 2 and
        // leaves 5 and 7, while a click on 0 drops 5 and leaves 0 and 2.
        if (count >= mostChannels)
            channels.clearBit (row < lowest ? channels.getHighestBit() : lowest);
        channels.setBit (row);
    }
    apply (devices, setup);
}
