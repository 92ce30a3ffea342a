#pragma once

#include "common/glide.h"
#include "engine/modules/moduleresampler.h"
#include "engine/modules/songclock.h"
#include <atomic>
#include <juce_audio_processors/juce_audio_processors.h>

/** Leads sound through a plug-in of another maker, in pieces of the length that it was prepared for, with a gain on
    either side. */
class PluginPlayer
{
public:
    /** Longer blocks are cut. */
    static constexpr int longestSlice = 256;

    PluginPlayer();

    // Any thread. In decibels; a new gain is reached within 50 ms, without an engine rate at once.
    void setInputDb (double dB, float engineRate) { inputGain.set (dB, engineRate); }
    void setOutputDb (double dB, float engineRate) { outputGain.set (dB, engineRate); }

    // The audio thread, and whoever keeps it from playing
    /** The plug-in is prepared for the rate of the mode, and for blocks of that length. */
    void prepare (ResampleMode mode, int itsSliceLength)
    {
        resampler.setMode (mode);
        sliceLength = itsSliceLength;
    }
    /** In place; the second channel is null in mono. */
    void process (juce::AudioPluginInstance& plugin, const ModuleResampler::Channels& block, int count,
                  const SongClock& song);

private:
    /** A gain that another thread may change at any moment. */
    class Level
    {
    public:
        void set (double dB, float engineRate);
        /** Once a block. */
        void follow();
        float next() { return gain.next(); }

    private:
        std::atomic<float> wanted{ 1.0f };
        std::atomic<int> length{ 0 };
        glide<float> gain{ 1.0f };
    };

    void processSlice (juce::AudioPluginInstance& plugin, const ModuleResampler::Channels& samples, int count);
    void feed (const ModuleResampler::Channels& samples, int inputs, int count);
    void fetch (const ModuleResampler::Channels& samples, int outputs, int count);

    Level inputGain, outputGain;
    ModuleResampler resampler;
    int sliceLength = longestSlice;
    juce::AudioBuffer<float> pluginBuffer{ 2, 16384 };
    juce::MidiBuffer pluginMidiBuffer; ///< stays empty
};
