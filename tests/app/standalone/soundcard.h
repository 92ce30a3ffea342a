#pragma once

#include "app/standalone/sounddevices.h"

#include <algorithm>
#include <cmath>

/** A sound card with eight inputs and four outputs, on whose first inputs a tone never ends. It knows what was heard of
    it. Two others of the same type can't be opened, of which one looks as if it could. Another program may hold any. */
class SoundCard : public juce::AudioIODevice, private juce::Thread
{
public:
    static constexpr auto typeName = "Test cards", name = "Eight inputs", brokenName = "Broken",
                          heldName = "Held by another program";
    static constexpr float toneLevel = 0.4f, toneHz = 659.3f; // E 5

    explicit SoundCard (const juce::String& itsName, const juce::String& kind = typeName)
        : AudioIODevice (itsName, kind), Thread ("Sound card")
    {
    }
    ~SoundCard() override { close(); }

    /** The one that is open, or null. */
    inline static SoundCard* opened = nullptr;
    inline static int openedCount = 0;
    /** How often it was looked which ones are connected. */
    inline static int scanCount = 0;

    /** What another program holds: it has no channels then. */
    inline static juce::String heldOutput, heldInput;
    /** What the interface doesn't have in the mode in which it was switched on. */
    inline static juce::BigInteger absentInputs;
    /** What a sound server takes just before this program can. */
    inline static juce::String snatched;

    /** Asks for sound as fast as it can, as ALSA does when the sound server has gone. */
    std::atomic<bool> isInAHurry{ false };

    /** ALSA's devices deny that they play once they had to wait for too long. */
    bool deniesPlaying = false;

    /** The peaks of the loudest and of the most quiet block since the last startListening(). */
    struct Loudness
    {
        float loudest, quietest;
    };
    void startListening()
    {
        const juce::ScopedLock sl (listening);
        heard = { 0.0f, 1000.0f };
    }
    Loudness getHeard()
    {
        const juce::ScopedLock sl (listening);
        return heard;
    }

    juce::StringArray getOutputChannelNames() override
    {
        return hasOutputs ? juce::StringArray{ "Out 1", "Out 2", "Out 3", "Out 4" } : juce::StringArray();
    }
    juce::StringArray getInputChannelNames() override
    {
        return hasInputs ? juce::StringArray{ "In 1", "In 2", "In 3", "In 4", "In 5", "In 6", "In 7", "In 8" }
                         : juce::StringArray();
    }
    juce::Array<double> getAvailableSampleRates() override { return { 44100.0, 48000.0 }; }
    juce::Array<int> getAvailableBufferSizes() override { return { 64, 256 }; }
    int getDefaultBufferSize() override { return 256; }

    juce::String open (const juce::BigInteger& ins, const juce::BigInteger& outs, double newRate, int newSize) override
    {
        if (getName() == snatched)
            heldOutput = std::exchange (snatched, {});
        if (getName() == heldName || getName() == heldOutput)
            return "It is busy.";
        if (!hasOutputs)
            return "no channels";
        inputs = hasInputs ? ins : juce::BigInteger();
        for (int i = absentInputs.getHighestBit(); i >= 0; --i)
            if (absentInputs[i])
                inputs.clearBit (i);
        outputs = outs;
        rate = newRate;
        size = newSize;
        opened = this;
        ++openedCount;
        return {};
    }
    void close() override
    {
        stop();
        if (opened == this)
            opened = nullptr;
    }
    bool isOpen() override { return opened == this; }
    void start (juce::AudioIODeviceCallback* newCallback) override
    {
        callback = newCallback;
        callback->audioDeviceAboutToStart (this);
        startThread();
    }
    void stop() override
    {
        stopThread (5000);
        if (auto* const stopped = std::exchange (callback, nullptr))
            stopped->audioDeviceStopped();
    }
    bool isPlaying() override { return callback != nullptr && !deniesPlaying; }
    juce::String getLastError() override { return {}; }
    int getCurrentBufferSizeSamples() override { return size; }
    double getCurrentSampleRate() override { return rate; }
    int getCurrentBitDepth() override { return 24; }
    juce::BigInteger getActiveOutputChannels() const override { return outputs; }
    juce::BigInteger getActiveInputChannels() const override { return inputs; }
    int getOutputLatencyInSamples() override { return 0; }
    int getInputLatencyInSamples() override { return 0; }

private:
    void run() override
    {
        const int ins = inputs.countNumberOfSetBits(), outs = outputs.countNumberOfSetBits();
        juce::AudioBuffer<float> input (std::max (ins, 1), size), output (std::max (outs, 1), size);
        double phase = 0, next = juce::Time::getMillisecondCounterHiRes();
        while (!threadShouldExit())
        {
            for (int i = 0; i < size; ++i, phase += 2 * juce::MathConstants<double>::pi * toneHz / rate)
                for (int channel = 0; channel < ins; ++channel)
                    input.setSample (channel, i, toneLevel * (float) std::sin (phase));
            output.clear();
            callback->audioDeviceIOCallbackWithContext (input.getArrayOfReadPointers(), ins,
                                                        output.getArrayOfWritePointers(), outs, size, {});
            const float peak = output.getMagnitude (0, size);
            {
                const juce::ScopedLock sl (listening);
                heard = { std::max (heard.loudest, peak), std::min (heard.quietest, peak) };
            }
            next += 1000 * size / rate;
            while (!isInAHurry && juce::Time::getMillisecondCounterHiRes() < next)
                sleep (1);
        }
    }

    const bool hasOutputs = getName() != heldOutput, hasInputs = getName() != heldInput;
    juce::BigInteger inputs, outputs;
    double rate = 0;
    int size = 0;
    juce::AudioIODeviceCallback* callback = nullptr;

    juce::CriticalSection listening;
    Loudness heard{};
};

/** The devices of a machine that has only such cards, or none. */
class TestDevices : public SoundDevices
{
public:
    using SoundDevices::SoundDevices;

    /** Of those that are connected. */
    juce::StringArray names{ SoundCard::name, SoundCard::brokenName };

    void createAudioDeviceTypes (juce::OwnedArray<juce::AudioIODeviceType>& types) override
    {
        types.add (new CardType (names));
    }

protected:
    struct CardType : juce::AudioIODeviceType
    {
        explicit CardType (const juce::StringArray& cardNames, const juce::String& kind = SoundCard::typeName)
            : AudioIODeviceType (kind), names (cardNames)
        {
        }
        void scanForDevices() override { ++SoundCard::scanCount; }
        juce::StringArray getDeviceNames (bool) const override { return names; }
        int getDefaultDeviceIndex (bool) const override { return 0; }
        int getIndexOfDevice (juce::AudioIODevice* device, bool) const override
        {
            return device != nullptr ? names.indexOf (device->getName()) : -1;
        }
        bool hasSeparateInputsAndOutputs() const override { return true; }
        juce::AudioIODevice* createDevice (const juce::String& output, const juce::String& input) override
        {
            if (output == SoundCard::brokenName || input == SoundCard::brokenName)
                return nullptr;
            return new SoundCard (output.isNotEmpty() ? output : input, getTypeName());
        }
        const juce::StringArray& names;
    };
};
