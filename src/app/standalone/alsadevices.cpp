/*
 * Puts a layer between JUCE's ALSA devices and the program, so that only chosen channels are
 * reported and played. AlsaDevices makes JUCE's device and wraps it in an AlsaDevice, which hands
 * itself to that device as the callback and passes each block on to the real listener. open notes
 * which channels were chosen and which outputs were really opened; the audio callback sorts its
 * buffers by these masks, so open has to come before start.
 */
#include "app/standalone/alsadevices.h"

#include "app/standalone/soundthread.h"

namespace
{
/** JUCE's device, which uses and shows only the channels that the player chose. By itself it opens no more of them than
    it has to, and sound servers mix all inputs into a single one: a guitar would lose half its power. And where an
    interface opens only several at once, JUCE calls all of them chosen. */
class AlsaDevice : public juce::AudioIODevice, private juce::AudioIODeviceCallback
{
public:
    explicit AlsaDevice (std::unique_ptr<juce::AudioIODevice> itsDevice)
        : AudioIODevice (itsDevice->getName(), itsDevice->getTypeName()), device (std::move (itsDevice))
    {
    }
    // Closes while the masks and the listener still exist; as the first member, device itself is
    // destroyed after them.
    ~AlsaDevice() override { close(); }

    juce::AudioIODevice& getDevice() { return *device; }

    juce::String open (const juce::BigInteger& inputs, const juce::BigInteger& outputs, double rate, int size) override
    {
        chosenInputs = inputs;
        chosenOutputs = outputs;
        // A value of 1 means the first input alone. The second is then opened with it, which makes
        // the mask 3, so that a sound server has no reason to mix them. The player still sees one:
        // 3 & 1 is 1.
        auto opened = inputs;
        if (inputs == 1 && device->getInputChannelNames().size() > 1)
            opened.setBit (1);
        const auto error = device->open (opened, outputs, rate, size);
        openedOutputs = device->getActiveOutputChannels();
        return error;
    }
    juce::BigInteger getActiveInputChannels() const override { return device->getActiveInputChannels() & chosenInputs; }
    juce::BigInteger getActiveOutputChannels() const override { return openedOutputs & chosenOutputs; }

    void start (juce::AudioIODeviceCallback* newListener) override
    {
        // Set before the device starts, since its callbacks use the listener without a check. For
        // the same reason a null listener starts the device with no callback at all.
        listener = newListener;
        untilLook = 0;
        device->start (listener != nullptr ? this : nullptr);
    }
    void stop() override
    {
        // The device stops first, as its callbacks need the listener until then.
        device->stop();
        listener = nullptr;
    }

    // As it is
    void close() override { device->close(); }
    bool isOpen() override { return device->isOpen(); }
    bool isPlaying() override { return device->isPlaying(); }
    juce::String getLastError() override { return device->getLastError(); }
    juce::StringArray getOutputChannelNames() override { return device->getOutputChannelNames(); }
    juce::StringArray getInputChannelNames() override { return device->getInputChannelNames(); }
    juce::Array<double> getAvailableSampleRates() override { return device->getAvailableSampleRates(); }
    juce::Array<int> getAvailableBufferSizes() override { return device->getAvailableBufferSizes(); }
    int getDefaultBufferSize() override { return device->getDefaultBufferSize(); }
    int getCurrentBufferSizeSamples() override { return device->getCurrentBufferSizeSamples(); }
    double getCurrentSampleRate() override { return device->getCurrentSampleRate(); }
    int getCurrentBitDepth() override { return device->getCurrentBitDepth(); }
    int getOutputLatencyInSamples() override { return device->getOutputLatencyInSamples(); }
    int getInputLatencyInSamples() override { return device->getInputLatencyInSamples(); }
    int getXRunCount() const noexcept override { return device->getXRunCount(); }

private:
    // Hands on this object instead of JUCE's device, so the listener asks for the channels here
    // and gets the chosen ones.
    void audioDeviceAboutToStart (juce::AudioIODevice*) override { listener->audioDeviceAboutToStart (this); }
    void audioDeviceStopped() override { listener->audioDeviceStopped(); }
    void audioDeviceError (const juce::String& error) override { listener->audioDeviceError (error); }
    void audioDeviceIOCallbackWithContext (const float* const* inputs, int inputCount, float* const* outputs,
                                           int outputCount, int length,
                                           const juce::AudioIODeviceCallbackContext& context) override
    {
        // The first block gets here at once, later ones about once a second: at 48000 Hz with
        // blocks of 512, 384 samples are left after 93 blocks, and the 94th goes below zero.
        if ((untilLook -= length) < 0)
        {
            untilLook = (int) getCurrentSampleRate();
            putThisThreadFirst(); // JUCE doesn't
        }

        std::array<float*, 256> heard; // JUCE opens no more
        int heardCount = 0;
        // Buffers come only for opened channels, in rising order, so the mask tells which channel
        // each belongs to. With 0 to 3 opened and 2 and 3 chosen, the first two buffers are
        // silenced and the listener gets the others as its channels 0 and 1. It never sees the
        // silenced ones, so nobody else would fill them.
        for (int i = 0, channel = -1; i < outputCount; ++i)
        {
            channel = openedOutputs.findNextSetBit (channel + 1);
            if (chosenOutputs[channel])
                heard[(size_t) heardCount++] = outputs[i];
            else
                juce::FloatVectorOperations::clear (outputs[i], length);
        }
        // Drops the input that open may have added: two buffers come, one was chosen, one is
        // passed on.
        listener->audioDeviceIOCallbackWithContext (inputs, std::min (inputCount, chosenInputs.countNumberOfSetBits()),
                                                    heard.data(), heardCount, length, context);
    }

    const std::unique_ptr<juce::AudioIODevice> device;
    juce::AudioIODeviceCallback* listener = nullptr;
    juce::BigInteger chosenInputs, chosenOutputs, openedOutputs;
    int untilLook = 0; ///< samples until the thread's priority is looked after
};
} // namespace

void AlsaDevices::scanForDevices()
{
    found = nullptr; // before the next one: each of them silences ALSA on the terminal for as long as it lives
    found.reset (createAudioIODeviceType_ALSA());
    found->scanForDevices();
}

// JUCE's type knows only devices of its own class, so ours is unwrapped first. Any other device is
// looked up as null.
int AlsaDevices::getIndexOfDevice (juce::AudioIODevice* device, bool asInput) const
{
    auto* const ours = dynamic_cast<AlsaDevice*> (device);
    return found->getIndexOfDevice (ours != nullptr ? &ours->getDevice() : nullptr, asInput);
}

// The caller owns the result, and the wrapper owns JUCE's device. Null is passed on unwrapped.
juce::AudioIODevice* AlsaDevices::createDevice (const juce::String& output, const juce::String& input)
{
    std::unique_ptr<juce::AudioIODevice> device (found->createDevice (output, input));
    return device != nullptr ? new AlsaDevice (std::move (device)) : nullptr;
}
