/*
 * Takes a block through the rig in the path's own buffers and keeps the output continuous where
 * sound breaks off. process() copies the input, processChains() runs trim, tuner, input stages,
 * chains, output stages and output trim on it in place, and then come the gap smoother, the
 * limiter and the audition. prepare() needs settle() after it, once the settings are made. The
 * audio side learns through isOutputNew that its gap smoother and limiter must be renewed, while
 * hasNews gathers what another thread has to look after.
 */
#include "engine/core/signalpath.h"

#include "common/playablesample.h"
#include <limits>

namespace
{
// Catches NaN as well as infinity, since a comparison with NaN is false. One bad sample fails the
// block; an empty block passes.
bool isSound (const float* samples, int count)
{
    bool isFinite = true;
    for (int i = 0; i < count; ++i)
        isFinite &= std::abs (samples[i]) <= std::numeric_limits<float>::max();
    return isFinite;
}

// Goes a tenth of the way with each call: a steady level of 1 shows as 0.1, 0.19, 0.271. Load and
// store are separate steps, so only one thread at a time may feed a meter.
void follow (std::atomic<float>& meter, float level) { meter = 0.9f * meter + 0.1f * level; }
} // namespace

SignalPath::SignalPath (const ModuleChains& rig, juce::CriticalSection& audioLock)
    : instrumentMatching (EngineMatching::Place::instrument, audioLock),
      presetMatching (EngineMatching::Place::preset, audioLock), chains (rig), player (rig, longestBlock)
{
    // All memory for playing is taken here, so a block may not exceed longestBlock. main isn't in
    // the list because it only refers to the memory of input.
    for (auto* buffer : { &input, &chainB, &chainInput, &rigDry, &stageDry })
        buffer->allocate (longestBlock);
    mixer.prepare (44100.0);
}

void SignalPath::prepare (double newSampleRate, const OptoSettings& compression)
{
    sampleRate = newSampleRate;
    // In samples, rounded down: 661 at 44100 Hz.
    fadeLength = (int) (0.015 * sampleRate);
    audition.prepare (sampleRate);
    tuner.prepare (sampleRate);
    noiseGate.reset();
    instrumentMatching.prepare (sampleRate);
    presetMatching.prepare (sampleRate);
    outputFilter.setSampleRate (sampleRate);
    compressor.prepare (sampleRate, true, compression);
    mixer.prepare (sampleRate);
    // After a broken path the gap smoother and the limiter keep their state, so that the new sound
    // can join what was heard last. Otherwise the flag has the next audio call renew them.
    if (!isBroken.exchange (false)) // else the sound goes on in a moment
        isOutputNew = true;
}

// Comes after the settings, because the jumps go to the values that hold now: a later change would
// be heard as a glide.
void SignalPath::settle()
{
    inputTrim.settle();
    outputTrim.settle();
    player.prepare (sampleRate);
    mixer.setUsed (chains.isChainUsed (0), chains.isChainUsed (1));
    mixer.settle();
    instrumentMatching.restart();
    presetMatching.restart();
    outputFilter.restart();
    rigFade.prepare (sampleRate);
    for (auto* stage : { &gateSwitch, &instrumentSwitch, &presetSwitch, &filterSwitch, &compressorSwitch })
        stage->prepare (sampleRate);
    monoShare.jumpTo (monoize ? 1.0f : 0.0f);
    pickupGain.gain.jumpTo (getPickupGain());
}

// While the instrument is recorded the gain is 1, so that the recording doesn't contain the
// correction.
float SignalPath::getPickupGain() const
{
    return pickup.enabled && !instrumentMatching.isRecording() ? (float) (pickup.rms / 0.707) : 1.0f;
}

/** The audio thread does it, since it plays gaps while everything else is being prepared. */
void SignalPath::renewOutput()
{
    // The flag is cleared before the work, so a prepare() that comes in between sets it again and
    // the next call renews once more.
    if (!isOutputNew.exchange (false))
        return;
    gaps.prepare (sampleRate);
    limiter.prepare (sampleRate);
}

void SignalPath::cut()
{
    // Has to come first, or hasBegun() would still speak of the sound before prepare().
    renewOutput();
    if (!gaps.hasBegun()) // the first sound begins at once, also for the modules
        return;
    gaps.cut();
    player.cut();
}

void SignalPath::processGap (float* const* outputs, int count)
{
    renewOutput();
    // Only the first block of a gap cuts; the following ones continue the same ending. process()
    // resets the flag.
    if (!std::exchange (isInGap, true))
        gaps.cut();
    gaps.fillGap (outputs, count);
    finishOutput (outputs[0], outputs[1], count);
}

/** How many channels there are. */
int SignalPath::takeInput (const float* const* inputs, int count)
{
    int channels = 0;
    for (int i = 0; i < 2; ++i)
        if (inputs[i] != nullptr)
        {
            std::transform (inputs[i], inputs[i] + count, i == 0 ? input.left.data() : input.right.data(),
                            playableSample);
            channels = i + 1;
        }
    return channels;
}

// Trims as process() does, so that meters, tuner and the learning of the trim go on, but the
// result stays in the buffer and nobody hears it.
void SignalPath::listen (const float* const* inputs, int count)
{
    float* const left = input.left.data();
    float* const right = takeInput (inputs, count) == 2 ? input.right.data() : nullptr;
    adjustInput (left, right, count);
    tuner.runTuner (left, right, count);
    if (instrumentMatching.isRecording())
        instrumentMatching.record (left, right, count);
}

void SignalPath::process (const float* const* inputs, float* const* outputs, int count)
{
    renewOutput();
    isInGap = false;
    const int channels = takeInput (inputs, count);
    if (channels == 0)
        return;

    processChains (count, channels);

    float* const played[] = { input.left.data(), channels == 2 ? input.right.data() : nullptr };
    // A cut that the player reports belongs to this block, so the smoother must know of it before
    // it follows the sound.
    if (player.takeCut())
        gaps.cut();
    // The smoother remembers the sound from before the limiter. What it plays in a gap goes
    // through finishOutput() too, and would otherwise be limited twice.
    gaps.followSound (played, count);
    finishOutput (played[0], played[1], count);
    for (size_t i = 0; i < 2; ++i)
        if (outputs[i] != nullptr && played[i] != nullptr)
            std::copy_n (played[i], count, outputs[i]);
}

/** The chains, and all that stands before and behind them. */
void SignalPath::processChains (int count, int channels)
{
    float* const left = input.left.data();
    float* const right = channels == 2 ? input.right.data() : nullptr;

    // main shares its samples with input, so whatever the stages do to main is also seen through
    // left and right.
    main.left.referTo (input.left.data(), count);
    main.right.referTo (input.right.data(), count);
    main.channelsInUse = channels;

    const bool isSolo = soloModule != nullptr;
    // Read once, so that the whole block keeps one mode even if another thread changes it. A solo
    // module counts as normal here, which keeps the chains audible and the output open, but its
    // input stages below run as clean.
    const int mode = isSolo ? normal : routingMode.load();

    adjustInput (left, right, count);
    if (!isSolo)
        tuner.runTuner (left, right, count);
    runInputStages (isSolo ? clean : mode, count);

    // Muting keeps the chains playing and only closes the gain at the end. The other two modes
    // fade over to the sound that went past the chains.
    rigFade.set (mode == normal || mode == mute, delay);
    // Kept for the whole block, so that begin() and end() come in pairs.
    const bool isFading = rigFade.isFading();
    if (isFading)
        rigFade.begin (main, rigDry, count);
    if (!rigFade.isOff())
        playChains (count, channels);
    runOutputStages (!rigFade.isOff(), isSolo, count, channels);
    if (isFading)
        rigFade.end (main, rigDry, count);
    if (player.finishBlock (count))
        areModulesStopped = hasNews = true;

    // Tested before the output trim and its meter, because an infinite level would never leave the
    // average in follow(). Later bad blocks are silenced too, but only the first one cuts; the
    // mark stays until prepare().
    if (!isSound (left, count) || (right != nullptr && !isSound (right, count)))
    {
        input.silence (count);
        if (!isBroken.exchange (true))
            gaps.cut();
        hasNews = true;
    }
    adjustOutput (left, right, count);
    // Stands behind the output meter, which therefore goes on showing the level while the sound is
    // muted.
    outputGain.process (mode == mute ? 0.0f : 1.0f, left, right, count, fadeLength);
}

void SignalPath::adjustInput (float* left, float* right, int count)
{
    // A glide starts only when the target changes; starting it with each block would keep it from
    // arriving in time.
    if (const float share = monoize ? 1.0f : 0.0f; monoShare.getTarget() != share)
        monoShare.glideTo (share, fadeLength);
    if (right != nullptr && (monoShare.isMoving() || monoShare.get() > 0.0f))
        for (int i = 0; i < count; ++i)
        {
            // At a share of 0.5, 0.8 and 0.2 with their mean of 0.5 become 0.65 and 0.35; at 1
            // both are the mean.
            const float share = monoShare.next(), mono = (left[i] + right[i]) * 0.5f;
            left[i] += (mono - left[i]) * share;
            right[i] += (mono - right[i]) * share;
        }

    // A measurement must not teach the trim. The |= keeps news that nobody has fetched yet.
    if (soloModule == nullptr)
        hasNews |= inputTrim.learn (left, right, count, sampleRate);

    const float peak = findBlockPeak (left, right, count);
    // process() returns the gain, which spares a second search for the peak.
    const float adjusted = peak * inputTrim.process (left, right, count);
    follow (meters.rawInput, peak);
    follow (meters.input, adjusted);
    meters.lastInput = adjusted;
}

void SignalPath::runInputStages (int mode, int count)
{
    const auto [left, right] = main.getChannels();
    const bool isRecording = instrumentMatching.isRecording();

    // The switches share stageDry, which works because they run one after the other. A fade around
    // several of them needs its own buffer, as rigFade has rigDry.
    gateSwitch.process (noiseGate.isEnabled() && (mode == normal || mode == mute), main, stageDry, count,
                        [&] (stereobuffer& block)
                        {
                            noiseGate.process (block.left.data(), count, 0);
                            noiseGate.process (block.getChannels()[1], count, 1);
                        });
    pickupGain.process (mode != clean ? getPickupGain() : 1.0f, left, right, count, fadeLength);
    if (isRecording && mode != clean)
        instrumentMatching.record (left, right, count);
    // Off during a recording, which has to hold the instrument without its correction.
    instrumentSwitch.process (instrumentMatching.getMatcher().isMatchingActive() && !isRecording && mode != clean, main,
                              stageDry, count,
                              [&] (stereobuffer& block) { instrumentMatching.process (block, count); });
    profilingGain.process (mode == pickupProfiling ? audition.getGain() : 1.0f, left, right, count, fadeLength);
}

void SignalPath::playChains (int count, int channels)
{
    // Copied before the modules overwrite main, and only if one of them asks for it.
    if (chains.takesAnyChainInput())
    {
        chainInput.copyFrom (main, count);
        chainInput.setChannels (1, count);
        chainInput.setChannels (2, count);
    }

    const ChainPlayer::Rules rules{ soloModule,
                                    presetMatching.isRecording() || presetMatching.getMatcher().isMatchingActive(),
                                    &chainInput };
    mixer.setUsed (chains.isChainUsed (0), chains.isChainUsed (1));
    // Chain B goes first: it starts from the sound in main, which chain A then replaces. Unheard,
    // it costs nothing.
    if (mixer.hearsB())
    {
        chainB.copyFrom (main, count);
        player.play (1, chainB, count, channels, rules);
    }
    player.play (0, main, count, channels, rules);
    mixer.process (main, chainB, count);
}

/** What isn't heard rings out. */
void SignalPath::runOutputStages (bool isHeard, bool isSolo, int count, int channels)
{
    if (!isHeard)
        for (auto* stage : { &presetSwitch, &filterSwitch, &compressorSwitch })
            stage->hide();

    const bool plays = isHeard && !isSolo, isRecording = presetMatching.isRecording();
    // Recorded ahead of matching, equaliser and compressor, so it holds the sound of the chains
    // alone.
    if (plays && isRecording)
        presetMatching.record (main.left.data(), main.getChannels()[1], count);

    // Whatever the chains made of it, the sound goes on with as many channels as came in.
    main.setChannels (channels, count);
    presetSwitch.process (plays && !isRecording && presetMatching.getMatcher().isMatchingActive(), main, stageDry,
                          count, [&] (stereobuffer& block) { presetMatching.process (block, count); });
    filterSwitch.process (plays && outputFilter.isEnabled(), main, stageDry, count,
                          [&] (stereobuffer& block) { outputFilter.runOutputFilter (block, count); });
    compressorSwitch.process (plays && isCompressorOn, main, stageDry, count,
                              [&] (stereobuffer& block)
                              {
                                  const auto [left, right] = block.getChannels();
                                  compressor.processBlock (left, right, count, block.channelsInUse);
                              });
    // Zero when the compressor is out, or its last value would remain on show.
    compressionDb = plays && isCompressorOn ? compressor.getGainReductionDb() : 0.0;
}

void SignalPath::adjustOutput (float* left, float* right, int count)
{
    // Learns from the sound before the trim, whereas the meter below shows it after the trim.
    if (soloModule == nullptr)
        hasNews |= outputTrim.learn (left, right, count, sampleRate);

    outputTrim.process (left, right, count);
    follow (meters.output, findBlockPeak (left, right, count));
}

/** What rings on in a gap may swing further than what was heard before it, so the limiter comes last. */
void SignalPath::finishOutput (float* left, float* right, int count)
{
    // The factor depends on the block's length: 0.99 below 64 samples, 0.99 to the 9th, about
    // 0.914, at 512. A solo module is only clipped, so that a measurement within -1 and 1 stays
    // unchanged.
    if (soloModule == nullptr)
        limiter.runLimiter (left, right, count, 0.75f, findBlockPeak (left, right, count),
                            std::pow (0.99f, (float) (count / 64 + 1)));
    else
        for (float* const channel : { left, right }) // which may play somebody's recording
            if (channel != nullptr)
                juce::FloatVectorOperations::clip (channel, channel, -1.0f, 1.0f, count);
    // Added behind the limiter, which therefore doesn't react to it.
    audition.mixInto (left, right, count);
}

void SignalPath::SmoothGain::process (float target, float* left, float* right, int count, int fadeLength)
{
    if (gain.getTarget() != target)
        gain.glideTo (target, fadeLength);
    // Only a resting gain of 1 can be skipped; a resting 0 must still silence each block.
    if (!gain.isMoving() && target == 1.0f)
        return;
    for (int i = 0; i < count; ++i)
    {
        // One step per sample for both channels, which keeps their balance during a glide.
        const float g = gain.next();
        left[i] *= g;
        if (right != nullptr)
            right[i] *= g;
    }
}
