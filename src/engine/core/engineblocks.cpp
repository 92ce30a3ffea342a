/*
 * Cuts the host's block into pieces of bounded length and takes each through input stage, chains,
 * mix and output stage. The work is done in place: `main` refers to the samples of `input`, so
 * what the chains leave in `main` is what gets copied to the host. Each buffer carries its width
 * in channelsInUse, and modules may change it on the way; the right channel only counts while the
 * width is 2. The locks decide whether a piece is played at all or only bridged.
 */
#include "common/playablesample.h"
#include "engine/core/engine.h"
#include <limits>

// The way of a block through the engine, on the audio thread.

namespace
{
void setChannels (stereobuffer& buffer, int channels, int count)
{
    // Going to mono leaves the mix in the left channel; going to stereo overwrites whatever stale
    // samples the right one held. With equal widths the samples stay as they are.
    if (buffer.channelsInUse == 2 && channels == 1)
        mixToMono (buffer.left.data(), buffer.right.data(), buffer.left.data(), count);
    else if (buffer.channelsInUse == 1 && channels == 2)
        duplicateToStereo (buffer.left.data(), buffer.left.data(), buffer.right.data(), count);
    buffer.channelsInUse = channels;
}

void copyBlock (const stereobuffer& source, stereobuffer& destination, int count)
{
    destination.channelsInUse = source.channelsInUse;
    std::copy_n (source.left.data(), count, destination.left.data());
    if (source.channelsInUse == 2)
        std::copy_n (source.right.data(), count, destination.right.data());
}

void silence (stereobuffer& buffer, int count)
{
    buffer.channelsInUse = 2;
    std::fill_n (buffer.left.data(), count, 0.0f);
    std::fill_n (buffer.right.data(), count, 0.0f);
}

bool isSound (const float* samples, int count)
{
    // NaN fails every comparison and infinity exceeds the largest float, so either one turns the
    // result false.
    bool isFinite = true;
    for (int i = 0; i < count; ++i)
        isFinite &= std::abs (samples[i]) <= std::numeric_limits<float>::max();
    return isFinite;
}

// Moves a tenth of the way per call: from 0 towards a steady 1 it shows 0.1, then 0.19. Reading
// and writing are separate steps, so a meter needs a single writer.
void follow (std::atomic<float>& meter, float level) { meter = 0.9f * meter + 0.1f * level; }
} // namespace

void jcEngine::processBlock (const float* const* inputs, float* const* outputs, int count)
{
    audioThread = juce::Thread::getCurrentThreadId();
    cpuLoad.blockBegins();

    // Held for the whole block, while playBlock takes the audio lock anew for each piece. 10000
    // samples make pieces of 4096, 4096 and 1808.
    const juce::ScopedLock busy (locks.busy);
    for (int offset = 0; offset < count; offset += longestBlock)
        playBlock (inputs, outputs, offset, std::min (count - offset, longestBlock));

    cpuLoad.blockEnds();
}

void jcEngine::playBlock (const float* const* inputs, float* const* outputs, int offset, int count)
{
    float* const output[] = { outputs[0] != nullptr ? outputs[0] + offset : nullptr,
                              outputs[1] != nullptr ? outputs[1] + offset : nullptr };
    // Asked before the audio lock is taken, so that a silenced engine doesn't wait for whoever
    // holds that lock.
    if (locks.silenced)
    {
        gaps.fillGap (output, count);
        return audition.mixInto (output[0], output[1], count);
    }

    const juce::ScopedLock audio (locks.audio);
    int channels = 0;
    for (int i = 0; i < 2; ++i)
        if (inputs[i] != nullptr)
        {
            const float* const source = inputs[i] + offset;
            std::transform (source, source + count, i == 0 ? input.left.data() : input.right.data(), playableSample);
            channels = i + 1;
        }
    if (channels == 0)
        return;

    processChains (count, channels);

    float* const played[] = { input.left.data(), channels == 2 ? input.right.data() : nullptr };
    // Hears the rig before the audition is added. The audition goes on by itself during a gap, so
    // it mustn't be part of what is continued.
    gaps.followSound (played, count);
    audition.mixInto (played[0], played[1], count);
    for (size_t i = 0; i < 2; ++i)
        if (output[i] != nullptr && played[i] != nullptr)
            std::copy_n (played[i], count, output[i]);
}

void jcEngine::processChains (int count, int channels)
{
    float* const left = input.left.data();
    float* const right = channels == 2 ? input.right.data() : nullptr;

    main.left.referTo (input.left.data(), count);
    main.right.referTo (input.right.data(), count);
    main.channelsInUse = channels;

    // A measurement plays one module alone, past everything that colours the sound.
    const bool isSolo = soloModule != nullptr;
    // Solo overrides the routing, so a measurement also works while the engine is muted or
    // bypassed.
    const int mode = isSolo ? normal : routing.load();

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

        // The gain comes after runInputAct(), so the instrument's matching gets the sound without
        // it.
        if (mode == pickupProfiling)
            for (float* channel : { left, right })
                for (int i = 0; channel != nullptr && i < count; ++i)
                    channel[i] *= audition.getGain();
        else
            playChains (count, channels);
    }

    // The chains may have left another width than the rig's; from here on `left` and `right` must
    // both be valid again.
    setChannels (main, channels, count);
    // Has to precede the output stage: a single NaN in a meter would stay there, since follow()
    // builds on the old value.
    if (!isSound (left, count) || (right != nullptr && !isSound (right, count)))
    {
        silence (input, count);
        isSoundBroken = true;
        paramThread.notify();
    }
    adjustOutput (left, right, count);
    // Muting comes last, so the output meter still shows what would be heard.
    if (mode == mute)
        silence (input, count);
}

void jcEngine::adjustInput (float* left, float* right, int count)
{
    if (monoize && right != nullptr)
    {
        mixToMono (left, right, left, count);
        std::copy_n (left, count, right);
    }

    if (soloModule == nullptr && inputTrim.learn (left, right, count, sampleRate))
        paramThread.notify();

    // The peak is searched once, before the trim, and scaled by the gain that process() returns:
    // 0.2 at a gain of 2 reads 0.4.
    const float peak = findBlockPeak (left, right, count);
    const float adjusted = peak * inputTrim.process (left, right, count);
    follow (meters.rawInput, peak);
    follow (meters.input, adjusted);
    meters.lastInput = adjusted;
}

void jcEngine::runInputAct (float* left, float* right, int count)
{
    // A recording of the instrument needs its own level, so the scaling pauses meanwhile.
    if (pickup.enabled && !instrumentMatching.isRecording())
    {
        const float scale = pickup.getScale();
        for (float* channel : { left, right })
            for (int i = 0; channel != nullptr && i < count; ++i)
                channel[i] *= scale;
    }
    instrumentMatching.process (left, right, count);
}

void jcEngine::playChains (int count, int channels)
{
    // Both this copy and the one for chain B must be taken before chain A runs, because it
    // overwrites `main`.
    if (anyModuleTakesChainInput)
    {
        dryInput.channelsInUse = channels;
        if (channels == 2)
            mixToMono (main.left.data(), main.right.data(), dryInput.left.data(), count);
        else
            std::copy_n (main.left.data(), count, dryInput.left.data());
        std::copy_n (dryInput.left.data(), count, dryInput.right.data());
    }
    if (!runLists[1].empty())
        copyBlock (main, chainB, count);

    runChain (0, main, count, channels);
    runChain (1, chainB, count, channels);
    mixChains (count);

    // A measurement ends here, without matching, equaliser and compressor.
    if (soloModule != nullptr)
        return;

    float* const left = main.left.data();
    float* const right = main.channelsInUse == 2 ? main.right.data() : nullptr;
    presetMatching.process (left, right, count);
    outputFilter.process (left, count, 0);
    outputFilter.process (right, count, 1);
    compressor.processBlock (left, right, count, main.channelsInUse);
    compressionDb = compressor.getGainReductionDb();
}

void jcEngine::runChain (int chain, stereobuffer& ownBuffer, int count, int channels)
{
    const jcModule* const solo = soloModule;
    stereobuffer* current = &ownBuffer;
    bool isSplit = false;
    const bool isMatched = presetMatching.isRecording() || presetMatching.getMatcher().isMatchingActive();

    for (auto* module : runLists[(size_t) chain])
    {
        const bool plays = solo != nullptr ? module == solo : module->isActive (isMatched);
        // Roles 2 to 6 open branches 0 to 4, so role 4 leads to branches[2]; role 7 merges. In
        // solo all count as 0, so the module gets the chain's input wherever it stands.
        const int role = solo != nullptr ? 0 : module->getSplitRole();

        // The markers of a split lead the sound on its way even while they are switched off.
        if (role == 7)
        {
            // A merge without an open split gets one here, so that branches[0] holds the sound. If
            // the merge is switched off, that first branch alone goes on.
            if (!isSplit)
                openSplit (*current, count);
            mergeBranches (*module, plays, count, channels);
            copyBlock (branches[0], ownBuffer, count);
            current = &ownBuffer;
            isSplit = false;
            continue;
        }
        if (role >= 2)
        {
            // Role 2 starts a new split even inside an open one, from the sound of the current
            // branch. The other roles join the open split and start from its stored source.
            if (role == 2 || !isSplit)
                openSplit (*current, count);
            isSplit = true;
            current = &branches[(size_t) role - 2];
            copyBlock (splitSource, *current, count);
        }
        if (!plays)
            continue;

        // In a stereo rig a mono module narrows the sound to one channel, and it stays mono until
        // a wider module doubles it.
        const int width = std::min (module->getChannelsInUse(), channels);
        setChannels (*current, width, count);
        module->processBlock (*current, module->takesChainInput() ? &dryInput : nullptr, nullptr, nullptr, nullptr,
                              count, width, false);
    }
}

/** Every branch starts from what plays here. Those that no module opens stay silent, but for the first. */
void jcEngine::openSplit (const stereobuffer& source, int count)
{
    // The source may itself be a branch, so it is stored before the branches are overwritten.
    copyBlock (source, splitSource, count);
    copyBlock (source, branches[0], count);
    for (size_t i = 1; i < branches.size(); ++i)
        silence (branches[i], count);
}

void jcEngine::mergeBranches (jcModule& merge, bool plays, int count, int channels)
{
    // Modules may have left the branches at different widths, but the merge is told only one.
    for (auto& branch : branches)
        setChannels (branch, channels, count);
    if (plays)
        merge.processBlock (branches[0], &branches[1], &branches[2], &branches[3], &branches[4], count, channels,
                            false);
}

void jcEngine::mixChains (int count)
{
    // With just one chain in use, level, pan and delay don't apply. If both are empty, `main`
    // passes on unchanged.
    if (runLists[1].empty())
        return;
    if (runLists[0].empty())
        return copyBlock (chainB, main, count);

    const auto isPanned = [] (const chainmix& m) { return std::abs (m.pan - 0.5f) > 0.01f; };
    const bool isStereo =
        main.channelsInUse == 2 || chainB.channelsInUse == 2 || isPanned (mix[0]) || isPanned (mix[1]);
    setChannels (main, isStereo ? 2 : 1, count);
    setChannels (chainB, isStereo ? 2 : 1, count);

    for (int channel = 0; channel < main.channelsInUse; ++channel)
    {
        float* const a = channel == 0 ? main.left.data() : main.right.data();
        float* const b = channel == 0 ? chainB.left.data() : chainB.right.data();
        delays[0].process (a, count, channel);
        delays[1].process (b, count, channel);

        // A new gain is reached at the end of the block.
        float &gainA = mix[0].applied[(size_t) channel], &gainB = mix[1].applied[(size_t) channel];
        // Level 0.5 with pan 0.75 gives 0.25 on the left and 0.75 on the right. Inverting B only
        // flips the sign of its target, so the gain glides through zero instead of jumping.
        const float targetA = mix[0].getGain (channel);
        const float targetB = (invertB ? -1.0f : 1.0f) * mix[1].getGain (channel);
        // The count is never 0 here, as processBlock() starts no empty piece. From 0.5 to 0.25 in
        // 4 samples the step is -0.0625, and the last sample gets exactly 0.25.
        const float stepA = (targetA - gainA) / (float) count, stepB = (targetB - gainB) / (float) count;
        for (int i = 0; i < count; ++i)
            a[i] = a[i] * (gainA + stepA * (float) (i + 1)) + b[i] * (gainB + stepB * (float) (i + 1));
        // Takes the target itself, so rounding in the steps doesn't add up over the blocks.
        gainA = targetA;
        gainB = targetB;
    }
}

void jcEngine::adjustOutput (float* left, float* right, int count)
{
    const bool isSolo = soloModule != nullptr;
    if (!isSolo && outputTrim.learn (left, right, count, sampleRate))
        paramThread.notify();

    outputTrim.process (left, right, count);
    const float peak = findBlockPeak (left, right, count);
    follow (meters.output, peak);
    // The peak was taken after the trim and before limiting. The power falls with the block's
    // length: 256 samples give 0.99 to the 5th, about 0.95.
    if (!isSolo)
        limiter.process (left, right, count, 0.75f, peak, std::pow (0.99f, (float) (count / 64 + 1)));
}
