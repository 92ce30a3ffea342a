/*
 * Records playing into one of two matchings on the signal path, one for the preset's output and
 * one for the instrument's input, and computes a match from it at the engine's sample rate. After
 * beginProfiling a caller polls getProfilingProgress, which itself ends the recording and has the
 * match computed once there is enough; the finish methods end a recording without computing. A
 * stored instrument profile can take the place of a recording.
 */
#include "engine/core/engineeditor.h"
#include "engine/core/signalpath.h"
#include "engine/jcengine/jcengine.h"

// Tone matching, as panels and presets use it. No lock is held while a match is computed.

EngineMatching* jcEngine::findMatching (const juce::Uuid& recordId)
{
    // Hands out a pointer into the signal path, which goes on owning the matching; an id that
    // neither has gives null.
    for (auto* matching : { &path->presetMatching, &path->instrumentMatching })
        if (matching->getRecordId() == recordId)
            return matching;
    return nullptr;
}

void jcEngine::beginProfiling (EngineMatching& matching, bool followUp)
{
    if (sampleRate <= 0.0f)
        return;
    matching.startRecording (sampleRate, followUp);
    withEditor ([isInstrument = matching.isInstrument()] (EngineEditor& view)
                { view.showProfilingProgress (isInstrument); });
}

void jcEngine::finishOutputProfiling (bool notify) { finishProfiling (path->presetMatching, notify); }
void jcEngine::finishInputProfiling (bool notify) { finishProfiling (path->instrumentMatching, notify); }

void jcEngine::finishProfiling (EngineMatching& matching, bool notify)
{
    matching.stopRecording();
    // takeFollowUp stands first so that it is called even when notify is false.
    if (matching.takeFollowUp() && notify)
        withEditor ([isInstrument = matching.isInstrument()] (EngineEditor& view)
                    { view.profilingFinished (isInstrument); });
}

void jcEngine::computeMatch (EngineMatching& matching)
{
    matching.stopRecording();
    matching.computeMatch (sampleRate);
    matching.setEnabled (true);
    setPresetModified (true);
}

/** 2 once the recording is long enough; then the match is there too. */
juce::var jcEngine::getProfilingProgress (EngineMatching& matching)
{
    if (sampleRate <= 0.0f)
        return 1.0;
    const double progress = matching.getMatcher().getRecordingProgress();
    if (progress < 1.0)
        return progress;
    // Below 1 the bare progress went back, such as 0.4. From 1 on the answer is 2, while the match
    // is computed only if stopRecording returns true.
    if (matching.stopRecording())
        computeMatch (matching);
    return 2.0;
}

void jcEngine::loadInstrumentProfile (const juce::String& name)
{
    auto& matcher = path->instrumentMatching.getMatcher();
    // When no profile comes back, the name, the match and the preset's modified mark stay as they
    // are.
    if (auto profile = matcher.loadProfileByName (name, true))
    {
        matcher.setRecordedProfile (std::move (profile));
        setInstrumentName (name);
        path->instrumentMatching.computeMatch (sampleRate);
        setPresetModified (true);
    }
}

void jcEngine::setInstrumentName (const juce::String& name)
{
    const juce::ScopedLock sl (textLock);
    instrumentName = name;
}

/** A preset can ask for the profile of whoever plays it, in place of its author's. */
void jcEngine::offerInstrumentProfile()
{
    if ((int) settings.get ("reset_input_act_on_reload") != 1 ||
        !path->instrumentMatching.getMatcher().isMatchingActive())
        return;

    const auto source = path->instrumentMatching.getTargetPath();
    if (frequencymatcher::profileExists (source))
        withEditor ([] (EngineEditor& view) { view.chooseInstrumentProfile(); });
    else if (editor != nullptr)
        showNotification ("This preset requires your instrument to use Input ACT profile:\n" + source +
                          "\nbut it couldn't be found.\nThe original author's guitar profile will be used instead.");
}
