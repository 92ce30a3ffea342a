#include "engine/core/signalpath.h"

#include "common/playablesample.h"
#include <limits>

namespace
{
bool isSound (const float* samples, int count)
{
    bool isFinite = true;
    for (int i = 0; i < count; ++i)
        isFinite &= std::abs (samples[i]) <= std::numeric_limits<float>::max();
    return isFinite;
}

void follow (std::atomic<float>& meter, float level) { meter = 0.9f * meter + 0.1f * level; }
} // namespace

signalpath::signalpath (const modulechains& rig, juce::CriticalSection& audioLock)
    : instrumentMatching (enginematching::place::instrument, audioLock),
      presetMatching (enginematching::place::preset, audioLock), chains (rig)
{
    for (auto* buffer : { &input, &chainB, &dryInput })
        buffer->allocate (longestBlock);
    mixer.prepare (44100.0);
}

void signalpath::prepare (double newSampleRate)
{
    sampleRate = newSampleRate;
    audition.stop();
    tuner.prepare (sampleRate);
    noiseGate.reset();
    instrumentMatching.prepare (sampleRate);
    presetMatching.prepare (sampleRate);
    outputFilter.setSampleRate (sampleRate);
    mixer.prepare (sampleRate);
    limiter.reset();
}

void signalpath::settle()
{
    inputTrim.settle();
    outputTrim.settle();
}

void signalpath::processGap (float* const* outputs, int count)
{
    gaps.fillGap (outputs, count);
    audition.mixInto (outputs[0], outputs[1], count);
}

void signalpath::process (const float* const* inputs, float* const* outputs, int count)
{
    int channels = 0;
    for (int i = 0; i < 2; ++i)
        if (inputs[i] != nullptr)
        {
            std::transform (inputs[i], inputs[i] + count, i == 0 ? input.left.data() : input.right.data(),
                            playableSample);
            channels = i + 1;
        }
    if (channels == 0)
        return;

    processRig (count, channels);

    float* const played[] = { input.left.data(), channels == 2 ? input.right.data() : nullptr };
    gaps.followSound (played, count);
    audition.mixInto (played[0], played[1], count);
    for (size_t i = 0; i < 2; ++i)
        if (outputs[i] != nullptr && played[i] != nullptr)
            std::copy_n (played[i], count, outputs[i]);
}

void signalpath::processRig (int count, int channels)
{
    float* const left = input.left.data();
    float* const right = channels == 2 ? input.right.data() : nullptr;

    main.left.referTo (input.left.data(), count);
    main.right.referTo (input.right.data(), count);
    main.channelsInUse = channels;

    const bool isSolo = soloModule != nullptr;
    const int mode = isSolo ? normal : routingMode.load();

    adjustInput (left, right, count);
    if (!isSolo)
        tuner.process (left, right, count);

    if (mode != clean)
    {
        if (!isSolo && mode != pickupProfiling)
        {
            noiseGate.process (left, count, 0);
            noiseGate.process (right, count, 1);
        }
        if (!isSolo)
            runInputAct (left, right, count);

        if (mode == pickupProfiling)
            for (float* channel : { left, right })
                for (int i = 0; channel != nullptr && i < count; ++i)
                    channel[i] *= audition.getGain();
        else
            playChains (count, channels);
    }

    main.setChannels (channels, count);
    if (!isSound (left, count) || (right != nullptr && !isSound (right, count)))
    {
        input.silence (count);
        isBroken = true;
        hasNews = true;
    }
    adjustOutput (left, right, count);
    if (mode == mute)
        input.silence (count);
}

void signalpath::adjustInput (float* left, float* right, int count)
{
    if (monoize && right != nullptr)
    {
        mixToMono (left, right, left, count);
        std::copy_n (left, count, right);
    }

    if (soloModule == nullptr)
        hasNews |= inputTrim.learn (left, right, count, sampleRate);

    const float peak = findBlockPeak (left, right, count);
    const float adjusted = peak * inputTrim.process (left, right, count);
    follow (meters.rawInput, peak);
    follow (meters.input, adjusted);
    meters.lastInput = adjusted;
}

void signalpath::runInputAct (float* left, float* right, int count)
{
    if (pickup.enabled && !instrumentMatching.isRecording())
    {
        const float scale = pickup.getScale();
        for (float* channel : { left, right })
            for (int i = 0; channel != nullptr && i < count; ++i)
                channel[i] *= scale;
    }
    instrumentMatching.process (left, right, count);
}

void signalpath::playChains (int count, int channels)
{
    if (chains.takesAnyChainInput())
    {
        dryInput.copyFrom (main, count);
        dryInput.setChannels (1, count);
        dryInput.setChannels (2, count);
    }

    const auto &listA = chains.getRunList (0), &listB = chains.getRunList (1);
    const chainplayer::rules rules{ soloModule,
                                    presetMatching.isRecording() || presetMatching.getMatcher().isMatchingActive(),
                                    &dryInput };
    if (!listB.empty())
        chainB.copyFrom (main, count);
    player.play (listA, main, count, channels, rules);
    player.play (listB, chainB, count, channels, rules);
    if (listA.empty() && !listB.empty())
        main.copyFrom (chainB, count);
    else if (!listB.empty())
        mixer.process (main, chainB, count);

    if (soloModule != nullptr)
        return;

    const auto [left, right] = main.getChannels();
    presetMatching.process (left, right, count);
    outputFilter.process (left, count, 0);
    outputFilter.process (right, count, 1);
    compressor.processBlock (left, right, count, main.channelsInUse);
    compressionDb = compressor.getGainReductionDb();
}

void signalpath::adjustOutput (float* left, float* right, int count)
{
    const bool isSolo = soloModule != nullptr;
    if (!isSolo)
        hasNews |= outputTrim.learn (left, right, count, sampleRate);

    outputTrim.process (left, right, count);
    const float peak = findBlockPeak (left, right, count);
    follow (meters.output, peak);
    if (!isSolo)
        limiter.process (left, right, count, 0.75f, peak, std::pow (0.99f, (float) (count / 64 + 1)));
}
