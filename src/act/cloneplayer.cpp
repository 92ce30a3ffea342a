/*
 * Runs one phase at a time, sample by sample: it plays a signal and records the answer, plays back
 * a clip, or shapes the sound as the clone. The message thread fills the buffers while the player
 * is silent and then starts a run with setPhase. The run reports its progress, falls silent by
 * itself at its end and sends "Next" to its dialog.
 */
#include "act/cloneplayer.h"

#include "act/cliptools.h"
#include "circuit/circuitinterface.h"

ClonePlayer::ClonePlayer (II_circuit& owner) : circuit (owner) {}

const char* ClonePlayer::getDialogId (Phase run)
{
    switch (run)
    {
        case Phase::dynamics:
            return "actprofiler_warble_software";
        case Phase::response:
            return "actprofiler_test_software";
        case Phase::loudness:
            return "actprofiler_loudness_software";
        case Phase::demo:
            return "actprofiler_demo_software";
        case Phase::playback:
            return "act_profiler_demo_playback";
        case Phase::clone:
        case Phase::silent:
            break;
    }
    return "";
}

void ClonePlayer::setPhase (Phase newPhase)
{
    // process() also moves the position. Under the engine's lock no sample is handled between the
    // two assignments, so no phase starts in the middle of its buffer.
    const OptionalLock audio (circuit.getModule()->getEngineAudioLock());
    position = 0;
    phase = newPhase;
}

void ClonePlayer::prepare (double newSampleRate)
{
    sampleRate = newSampleRate;
    // 50 ms between reports: 2205 samples at 44100 Hz.
    progressInterval = (int) (sampleRate * 0.05);
    bandLimit.setup (6, sampleRate, 17000.0, 0.01, 0.0);
    cabinet.reset();
}

void ClonePlayer::loadCabinet (double newSampleRate)
{
    const auto file = cliptools::getTemplateFile ("generic_cab.opus");
    if (file.existsAsFile())
        cabinet.loadFile (file.getFullPathName(), newSampleRate, true, 0, 1024, true);
}

float ClonePlayer::process (float x)
{
    switch (phase.load (std::memory_order_relaxed))
    {
        case Phase::clone:
            return playClone (x);
        case Phase::silent:
            return 0.0f;
        case Phase::dynamics:
            return record (dynamics, x, 0.0, 100.0);
        case Phase::loudness:
            // The input goes through the clone first, so the answer holds the clone's sound and
            // not that of the bare amplifier. This run reports 0 to 50 and the demo 50 to 100.
            return record (loudness, playClone (x), 0.0, 50.0);
        case Phase::demo:
            return record (demo, playClone (x), 50.0, 100.0);

        case Phase::response:
        {
            // The profile decides when this run ends, not the signal, which starts over as often
            // as needed. The signal must not be empty, since its sample is read before the
            // position is checked.
            if (response->getProgress() >= 1.0)
            {
                finish();
                return x;
            }
            response->addSample (x);
            report (100.0 * response->getProgress());
            const float y = responseSignal[position];
            position = position + 1 < responseSignal.length() ? position + 1 : 0;
            return y;
        }

        case Phase::playback:
        {
            if (position >= demoClipBuffer.length())
            {
                finish();
                return 0.0f;
            }
            report (position / sampleRate);
            return demoClipBuffer[position++];
        }
    }
    return x;
}

float ClonePlayer::playClone (float x)
{
    if (!matcher.isMatchingActive())
        return cabinet.processSample (x, 0);
    float y = matcher.processSample (x, 0);
    bandLimit.processChannel (1, &y);
    return y;
}

float ClonePlayer::record (Passage& run, float x, double progressFrom, double progressTo)
{
    const int length = run.played.length();
    if (position >= length)
    {
        finish();
        return 0.0f;
    }
    // The answer must be at least as long as what is played. It lags behind, because x arrived
    // before the sample that this call returns.
    run.answer[position] = x;
    const float y = run.played[position++];
    report (progressFrom + (progressTo - progressFrom) * position / length);
    return y;
}

/** Only now and then: the message for the dialog takes memory. */
void ClonePlayer::report (double progress)
{
    if (++sinceReport < progressInterval)
        return;
    sinceReport = 0;
    circuit.updateRealtimeProgress (getDialogId (phase), progress, 1);
}

void ClonePlayer::finish()
{
    // Silent before the message goes out: a phase that the message thread starts in reply must not
    // be overwritten here. The old phase is still needed to name the dialog.
    const auto ended = phase.exchange (Phase::silent);
    circuit.showRealtimeMessage (getDialogId (ended), "Next");
}
