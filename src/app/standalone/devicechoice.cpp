/*
 * Turns a device choice into a DEVICESETUP element and back. A rate, buffer size or channel set
 * that is left open is not written, and read() turns the missing attribute back into 0 or the
 * default flag.
 */
#include "app/standalone/devicechoice.h"

std::optional<DeviceChoice> DeviceChoice::read (const juce::XmlElement& deviceSetup)
{
    if (!deviceSetup.hasAttribute ("deviceType"))
        return {};

    // The element doesn't hold isPlayers, so it stays true here, and a caller who means the
    // machine's own choice has to set it.
    DeviceChoice choice{ deviceSetup.getStringAttribute ("deviceType") };
    auto& setup = choice.setup;
    // One name can serve both directions. An attribute for a single direction goes before it.
    const auto both = deviceSetup.getStringAttribute ("audioDeviceName");
    setup.outputDeviceName = deviceSetup.getStringAttribute ("audioOutputDeviceName", both);
    setup.inputDeviceName = deviceSetup.getStringAttribute ("audioInputDeviceName", both);
    setup.sampleRate = deviceSetup.getDoubleAttribute ("audioDeviceRate");
    setup.bufferSize = deviceSetup.getIntAttribute ("audioDeviceBufferSize");

    const auto readChannels = [&deviceSetup] (const char* name, juce::BigInteger& channels, bool& useDefault)
    {
        useDefault = !deviceSetup.hasAttribute (name);
        // Binary digits with the highest channel first: "110" ticks channels 1 and 2, counted from
        // 0. A missing attribute leaves none ticked.
        channels.parseString (deviceSetup.getStringAttribute (name), 2);
    };
    readChannels ("audioDeviceInChans", setup.inputChannels, setup.useDefaultInputChannels);
    readChannels ("audioDeviceOutChans", setup.outputChannels, setup.useDefaultOutputChannels);
    return choice;
}

std::unique_ptr<juce::XmlElement> DeviceChoice::toXml() const
{
    auto xml = std::make_unique<juce::XmlElement> ("DEVICESETUP");
    xml->setAttribute ("deviceType", type);
    xml->setAttribute ("audioOutputDeviceName", setup.outputDeviceName);
    xml->setAttribute ("audioInputDeviceName", setup.inputDeviceName);
    if (setup.sampleRate > 0)
        xml->setAttribute ("audioDeviceRate", setup.sampleRate);
    if (setup.bufferSize > 0)
        xml->setAttribute ("audioDeviceBufferSize", setup.bufferSize);
    if (!setup.useDefaultInputChannels)
        xml->setAttribute ("audioDeviceInChans", setup.inputChannels.toString (2));
    if (!setup.useDefaultOutputChannels)
        xml->setAttribute ("audioDeviceOutChans", setup.outputChannels.toString (2));
    return xml;
}
