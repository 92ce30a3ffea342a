/*
 * Takes a block to the plug-in's rate, runs it through the plug-in slice by slice and brings it
 * back into the same block. Each slice is copied into a buffer of the plug-in's own channel count
 * with the input gain, and copied back with the output gain. Other threads set gains through
 * atomics, which process() picks up once a block.
 */
#include "engine/hosting/pluginplayer.h"

#include "common/decibels.h"

PluginPlayer::PluginPlayer() { pluginMidiBuffer.ensureSize (4096); } // some plug-ins write notes of their own

void PluginPlayer::Level::set (double dB, float engineRate)
{
    // A twentieth of a second: 2400 steps at 48000. Stored before the gain, so whoever sees the
    // new gain finds its length too.
    length = engineRate > 0.0f ? (int) (engineRate / 20.0f) : 0;
    wanted = (float) decibels::toGain (std::min (dB, 64.0));
}

void PluginPlayer::Level::follow()
{
    // Compared with the target, not the present gain, so a glide under way isn't begun anew each
    // block.
    if (const float target = wanted; gain.getTarget() != target)
        gain.glideTo (target, length);
}

void PluginPlayer::process (juce::AudioPluginInstance& plugin, const ModuleResampler::Channels& block, int count,
                            const SongClock& song)
{
    inputGain.follow();
    outputGain.follow();

    const int channelCount = block[1] == nullptr ? 1 : 2;
    auto internal = block;
    const int internalCount = resampler.resampleBlockIn (internal, count, channelCount);
    auto clock = song.resampled (resampler.getFactor());
    plugin.setPlayHead (&clock);
    // With slices of 256, 600 samples go as 256, 256 and 88; the clock moves along, so each slice
    // gets its own song position.
    for (int start = 0; start < internalCount; start += sliceLength)
    {
        const int length = std::min (sliceLength, internalCount - start);
        processSlice (plugin, { internal[0] + start, internal[1] == nullptr ? nullptr : internal[1] + start }, length);
        clock.advance (length);
    }
    // The clock lives on this stack, so the plug-in mustn't keep a pointer to it.
    plugin.setPlayHead (nullptr);
    resampler.resampleBlockOut (internal, block, internalCount, count, channelCount);
}

void PluginPlayer::processSlice (juce::AudioPluginInstance& plugin, const ModuleResampler::Channels& samples, int count)
{
    // Inputs and outputs share the channels, hence the larger count. The last argument keeps the
    // memory when it suffices, so usual sizes don't allocate on the audio thread.
    pluginBuffer.setSize (std::max (plugin.getTotalNumInputChannels(), plugin.getTotalNumOutputChannels()), count,
                          false, false, true);
    pluginBuffer.clear(); // a side chain that nothing feeds hears silence

    feed (samples, plugin.getMainBusNumInputChannels(), count);
    plugin.processBlock (pluginBuffer, pluginMidiBuffer);
    // Otherwise the plug-in would get its own notes back as input with the next slice.
    pluginMidiBuffer.clear();
    fetch (samples, plugin.getMainBusNumOutputChannels(), count);
}

void PluginPlayer::feed (const ModuleResampler::Channels& samples, int inputs, int count)
{
    const float* const left = samples[0];
    const float* const right = samples[1] != nullptr ? samples[1] : left;
    float* const first = inputs > 0 ? pluginBuffer.getWritePointer (0) : nullptr;
    float* const second = inputs > 1 ? pluginBuffer.getWritePointer (1) : nullptr;
    for (int i = 0; i < count; ++i)
    {
        // Taken even without inputs, so that a glide still runs its course.
        const float gain = inputGain.next();
        if (first != nullptr)
            first[i] = gain * left[i];
        if (second != nullptr)
            second[i] = gain * right[i];
    }
}

void PluginPlayer::fetch (const ModuleResampler::Channels& samples, int outputs, int count)
{
    float* const left = samples[0];
    float* const right = samples[1];
    const float* const first = outputs > 0 ? pluginBuffer.getReadPointer (0) : nullptr;
    const float* const second = outputs > 1 ? pluginBuffer.getReadPointer (1) : first;
    for (int i = 0; i < count; ++i)
    {
        const float gain = outputGain.next();
        // Without outputs the samples stay as they were before the plug-in, without gain.
        if (first == nullptr)
            continue;

        float a = gain * first[i], b = gain * second[i];
        // Mono gets the mean: 0.6 and 0.2 give 0.4.
        if (right == nullptr)
            a = b = (a + b) * 0.5f;
        // One broken side silences both for this sample, before it can reach the resampler.
        if (!std::isfinite (a) || !std::isfinite (b))
            a = b = 0.0f;
        left[i] = a;
        if (right != nullptr)
            right[i] = b;
    }
}
