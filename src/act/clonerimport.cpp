// Recordings of the real amplifier, until the sequence can begin.

#include "act/amplifiercloner.h"
#include "act/clipmarkers.h"
#include "act/cliptools.h"
#include "act/testtone.h"
#include "common/decibels.h"

namespace
{
constexpr auto tooQuiet = "Difficulties reading audio file. Not enough samples above threshold volume.";
constexpr auto noMarkers = "Could not find required markers in the audio file. Can't continue.";

/** Where a spectrum stands out most above another one. False when that is no peak of its own. */
bool findPeakAbove (const frequencyprofile& profile, const frequencyprofile& other, double fromHz, double toHz,
                    double& hz)
{
    hz = 0.5 * (fromHz + toHz);
    if (!profile.isComplete() || !other.isComplete() || profile.getFftSize() != other.getFftSize())
        return true;

    const auto levels = profile.getSpectrum(), floor = other.getSpectrum();
    const double binHz = profile.getSampleRate() / profile.getFftSize();
    const int first = std::clamp ((int) (fromHz / binHz), 1, levels.length() - 2);
    const int end = std::clamp ((int) (toHz / binHz), first + 1, levels.length() - 1);
    const auto getExcess = [&] (int i) { return std::max (0.0, levels[i] - floor[i]); };
    int peak = first;
    for (int i = first; i < end; ++i)
        if (getExcess (i) > getExcess (peak))
            peak = i;

    hz = peak * binHz;
    return levels[peak] > levels[peak - 1] && levels[peak] > levels[peak + 1];
}

/** How loud the chunks are that count. */
double getMeanLevelDb (const frequencyprofile& profile)
{
    const int chunks = profile.getAcceptedChunks();
    const double total = profile.getLevelTotal();
    return chunks > 0 && total > 0.0 ? decibels::fromGain (total / chunks) : -200.0;
}
} // namespace

juce::String amplifiercloner::importNextClip()
{
    batchProfileName.clear();
    if (clipFiles.isEmpty())
        return {};

    const juce::File file (clipFiles[clipFiles.size() - 1]);
    clipFiles.remove (clipFiles.size() - 1);
    auto clip = cliptools::load (file.getFullPathName(), circuit.sampleRate, false);
    if (clip.length() == 0)
    {
        endSequence();
        return file.getFileName() + " can't be read.";
    }

    clip.normaliseToPeak (1.0f);
    const bool isTestRecording = isThird() && !refining && findClipMarkers (clip, circuit.sampleRate).has_value();
    auto problem = isTestRecording ? importTestRecording (std::move (clip), file.getFileNameWithoutExtension(), false)
                                   : importOtherRecording (std::move (clip), file);
    if (problem.isNotEmpty())
        endSequence();
    return problem;
}

/** The amplifier answers what the test recording plays to it, so the simulation is asked the same. */
juce::String amplifiercloner::importTestRecording (alignedbuffer<float> clip, const juce::String& name, bool isRequired)
{
    const double rate = circuit.sampleRate;
    if (clip.length() == 0)
        return name + " can't be read.";
    clip.normaliseToPeak (1.0f);
    const auto sections = isThird() ? findClipMarkers (clip, rate) : findLoudestMarkers (clip, rate);
    if (!sections)
        return noMarkers;
    if (isRequired)
        circuit.setModuleParameter ("MODULE_FRIENDLY_NAME", name, true, true);

    const auto cut = [&] (const clipsection& s) { return cliptools::cut (clip, s.start, s.length); };
    material played;
    played.needsStreaming = true;
    played.demo = testtone::loadDemo (isThird() && getChannel() == 3, rate);
    if (isThird())
        played.dynamics = played.response = testtone::loadGuitarPart (rate);
    else
        played.dynamics = played.response = played.demo;
    if (const auto problem = startSequence (std::move (played)); problem.isNotEmpty())
        return problem;

    clipHasMarkers = true;
    recordedDemo = cut (sections->demo);
    recordedDynamics = isThird() ? cut (sections->wobble) : recordedDemo;

    const auto noise = player.matcher.getThirdProfile(), target = player.matcher.getLoadedProfile();
    fillProfile (*noise, cut (sections->noise), 0.0);
    target->setThresholdDb (getMeanLevelDb (*noise) + 6.0);
    if (const auto problem = fillProfile (*target, isThird() ? cut (sections->response) : recordedDemo, 1.0);
        problem.isNotEmpty())
    {
        endSequence();
        return problem;
    }
    findSpeakerResonance();
    startRun (phase::dynamics, "Applying amp dynamics...");
    return {};
}

juce::String amplifiercloner::importOtherRecording (alignedbuffer<float> clip, const juce::File& file)
{
    const double rate = circuit.sampleRate;
    const auto testTone = getTestToneFile (false);
    material played;
    if (testTone.existsAsFile())
        played.response = cliptools::load (testTone.getFullPathName(), rate);
    played.response.normaliseToPeak (1.0f);
    played.dynamics = played.response;
    played.demo = cliptools::trimSilence (played.response, (int) (0.2 * rate));
    played.profileName = isThird() && isCleanOrBass() ? "prerecorded_profile_clean" : "prerecorded_profile";
    played.thresholdDb = -25.0;
    if (const auto problem = startSequence (std::move (played)); problem.isNotEmpty())
        return problem;

    const auto name = file.getFileNameWithoutExtension();
    clipHasMarkers = false;
    loadedClip = cliptools::trimSilence (clip, (int) (0.05 * rate));
    if (clipBatchCount == 1)
        iterationClipPath = file.getFullPathName();
    if (!refining)
        circuit.setModuleParameter ("MODULE_FRIENDLY_NAME", name, true, true);

    // A short clip may be quieter than a long one: there is no more of it.
    const auto target = player.matcher.getLoadedProfile();
    if (fillProfile (*target, loadedClip, 1.0).isNotEmpty() && (loadedClip.length() == 0 || clip.length() > 20 * rate))
    {
        iterationClipPath.clear();
        return tooQuiet;
    }

    if (clipBatchCount > 1)
    {
        batchProfileName = name;
        setKnobs ({ 0.5, 0.5, 0.5 }); // every recording of a batch starts from the same point
    }
    if (refining)
        startResponse();
    else
        startRun (phase::dynamics, "Applying amp dynamics...");
    return {};
}

juce::String amplifiercloner::fillProfile (frequencyprofile& profile, const alignedbuffer<float>& clip,
                                           double fallbackLevel)
{
    for (const float x : clip)
        profile.addSample (x);
    const bool isHeard = profile.getAcceptedChunks() > 0;
    profile.loadFromFile (fallbackLevel, true);
    return isHeard ? juce::String() : juce::String (tooQuiet);
}

/** A loudspeaker's own resonance lets a tube amplifier play that note louder. */
void amplifiercloner::findSpeakerResonance()
{
    const auto target = player.matcher.getLoadedProfile(), noise = player.matcher.getThirdProfile();
    double hz = 117.5;
    for (const double highest : { 117.5, 145.0, 200.0 })
        if (findPeakAbove (*target, *noise, 35.0, highest, hz))
            break;
    circuit.declareParameter ("fZpeakHz", hz, true);
    circuit.getModule()->broadcastToCircuits (speakerImpedance, describeSpeaker());
}
