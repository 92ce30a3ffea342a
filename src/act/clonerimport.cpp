// Recordings of the real amplifier, until the sequence can begin.

#include "act/amplifiercloner.h"
#include "act/cliptools.h"
#include "act/testtone.h"
#include "common/decibels.h"
#include "common/userdoor.h"

#include <limits>

namespace
{
constexpr auto tooQuiet = "Difficulties reading audio file. Not enough samples above threshold volume.";
constexpr auto tooLoud =
    "The recording is clipped, and so will be the clone. Better record the amplifier again, softer.";
constexpr auto missingMarkers =
    "Some test tones are missing from the recording, so it is cloned like any other music: better record the amplifier "
    "again, from the first beep to the last.";
constexpr auto noMarkers = "Could not find required markers in the audio file. Can't continue.";

/** A recorder that is too loud cuts off all peaks at its limit. Even the hottest amplifier is rarely near its own. */
bool isClipped (const alignedbuffer<float>& recording)
{
    const auto countAbove = [&] (float limit)
    { return std::count_if (recording.begin(), recording.end(), [=] (float x) { return std::abs (x) > limit; }); };
    // Some recordings have no limit, and hardly anything rings that far beyond one.
    return countAbove (0.9f) > recording.length() / 200 && countAbove (1.2f) < recording.length() / 1000;
}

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

/** What an amplifier plays, without the hiss that is heard when it plays nothing. */
frequencymatcher::Profile removeNoise (const frequencyprofile& heard, const frequencyprofile& noise)
{
    auto levels = heard.getSpectrum();
    const auto hiss = noise.getSpectrum();
    // Where both sound all the time, their powers add up, and where one is heard between the other's notes, their
    // levels do. Music is in the middle.
    constexpr double power = 1.5, noticeable = 1.1;
    // What is buried in the hiss is only known to be softer. Behind a loudspeaker, little is left of the treble above
    // the last that was heard.
    constexpr double buried = 0.1;
    const double kilohertz = 2000.0 * levels.length() / heard.getSampleRate();
    const auto getFall = [=] (int i) { return std::pow (std::max (1.0, i / kilohertz), 8.0); };
    double treble = std::numeric_limits<double>::infinity();
    const bool isKnown = heard.isComplete() && noise.isComplete() && hiss.length() == levels.length();
    for (int i = 0; isKnown && i < levels.length(); ++i)
        if (levels[i] > noticeable * hiss[i])
        {
            levels[i] = std::pow (std::pow (levels[i], power) - std::pow (hiss[i], power), 1.0 / power);
            treble = levels[i] * getFall (i);
        }
        else
            levels[i] = std::min (buried * levels[i], treble / getFall (i));
    return std::make_shared<frequencyprofile> (heard.getSampleRate(), std::move (levels));
}

/** False when nothing of the recording counts. */
bool listen (frequencyprofile& profile, const alignedbuffer<float>& recording)
{
    for (const float x : recording)
        profile.addSample (x);
    return profile.getAcceptedChunks() > 0;
}
} // namespace

void AmplifierCloner::forgetClips()
{
    cancelAnalysis();
    iterationClipPath.clear();
}

/** Of several recordings, those that won't do are left out. */
juce::String AmplifierCloner::importNextClip (Request request)
{
    juce::String problem;
    while (!clips.isEmpty() && !isAnalysing())
    {
        if (problem.isNotEmpty())
            notifyUser (problem);
        problem = importClip (clips.takeNext(), request);
    }
    return problem;
}

juce::String AmplifierCloner::importClip (const juce::File& file, Request request)
{
    const double rate = circuit.sampleRate;
    const auto name = file.getFileNameWithoutExtension();
    auto clip = cliptools::loadClipMono (file.getFullPathName(), rate, false);
    const bool isTooLoud = isClipped (clip);
    clip.normaliseToPeak (1.0f);
    if (clip.length() == 0)
        return file.getFileName() + " can't be read.";

    const bool hasToHaveMarkers = request == Request::cloneTestTones, refining = request == Request::refine;
    std::optional<ClipSections> sections;
    if (hasToHaveMarkers || (isThird() && !refining))
        sections = findClipMarkers (clip, rate);
    if (hasToHaveMarkers && !sections)
        return noMarkers;

    if (const auto problem = startSequence (file, refining, sections ? loadTestTones (*sections) : loadOtherMusic());
        problem.isNotEmpty())
        return problem;
    if (!(sections ? learnTestRecording (clip, *sections) : learnOtherRecording (clip)))
    {
        stopSequence();
        return tooQuiet;
    }

    if (sections && isTooLoud)
        notifyUser (tooLoud);
    if (!sections && isThird() && !refining && countClipMarkers (clip, rate) > 1)
        notifyUser (missingMarkers);

    // The player may give the clone a better name, which stays when he tries the same recording again.
    if (file != namesake)
        circuit.setModuleParameter ("MODULE_FRIENDLY_NAME", name, true, true);
    if (!sections && !clips.isBatch())
        iterationClipPath = file.getFullPathName();
    // Every recording starts from the same point, or the clone would depend on the last one. Whoever has set the gain
    // by ear keeps it: the first profiler counts on that, and so does loading a recording again.
    if (clips.isBatch() || (isThird() && !refining && request != Request::cloneAgain))
        setKnobs ({ 0.5, 0.5, 0.5 });

    // What is played in other music decides more about its sound than the drive, so the gain stays where it is.
    if (sections)
        startRun (Phase::dynamics, "Applying amp dynamics...");
    else
        startResponse();
    return {};
}

/** The amplifier answers what the test recording plays to it, so the simulation is asked the same. */
AmplifierCloner::Material AmplifierCloner::loadTestTones (const ClipSections& sections) const
{
    const double rate = circuit.sampleRate;
    Material played;
    played.needsStreaming = true;
    played.isForBass = testtone::isDemoForBass (sections.demo.length, rate);
    played.demo = testtone::loadDemo (played.isForBass, rate);
    played.dynamics = played.response = isThird() ? testtone::loadGuitarPart (rate) : played.demo;
    if (isThird() && played.isForBass) // whose lowest notes no guitar has
        cliptools::append (played.response, played.demo);
    return played;
}

AmplifierCloner::Material AmplifierCloner::loadOtherMusic()
{
    const double rate = circuit.sampleRate;
    const auto testTone = getTestTonePath (false);
    Material played;
    if (testTone.existsAsFile())
        played.response = cliptools::loadClipMono (testTone.getFullPathName(), rate);
    played.response.normaliseToPeak (1.0f);
    played.dynamics = played.response;
    played.demo = cliptools::trimSilence (played.response, (int) (0.2 * rate));
    played.profileName = getProfileName();
    played.isForBass = isBassAmplifier();
    played.thresholdDb = -25.0;
    return played;
}

bool AmplifierCloner::learnTestRecording (const alignedbuffer<float>& clip, const ClipSections& sections)
{
    const auto cut = [&] (const ClipSection& s) { return cliptools::cut (clip, s.start, s.length); };
    // Exactly as long as it was played, so that the tone is heard in the same moments as that of the simulation
    const auto cutAnswer = [&] (const ClipSection& s, const alignedbuffer<float>& part)
    {
        const auto section = cut (s);
        return cliptools::cut (section, cliptools::findPlaying (part, section), part.length());
    };
    running->recordedDemo = cut (sections.demo);
    const auto hiss = cut (sections.noise);
    running->recordedAnalysis = std::make_unique<sectionanalysis> (
        player.dynamics.played, isThird() ? cut (sections.wobble) : running->recordedDemo, running->sampleRate, hiss);

    const auto noise = player.matcher.getThirdProfile(), target = player.matcher.getLoadedProfile();
    listen (*noise, hiss);
    noise->loadFromFile (0.0, true);
    target->setThresholdDb (getMeanLevelDb (*noise) + 6.0);
    // As often as in the simulation: what is short sounds twice there.
    const auto &part = player.dynamics.played, &demo = player.demo.played;
    auto answer = isThird() ? cutAnswer (sections.wobble, part) : cutAnswer (sections.demo, demo);
    if (isThird())
        cliptools::append (answer,
                           running->isForBass ? cutAnswer (sections.demo, demo) : cutAnswer (sections.response, part));
    if (!listen (*target, answer))
        return false;
    target->loadFromFile (1.0, true);
    findSpeakerResonance();
    player.matcher.setLoadedProfile (removeNoise (*target, *noise));
    return true;
}

bool AmplifierCloner::learnOtherRecording (const alignedbuffer<float>& clip)
{
    const double rate = running->sampleRate;
    const auto& loadedClip = running->loadedClip = cliptools::trimSilence (clip, (int) (0.05 * rate));
    const auto target = player.matcher.getLoadedProfile();
    bool isHeard = listen (*target, loadedClip);
    if (!isHeard && clip.length() <= 20.0 * rate)
    {
        // There is no more of it, so all of it counts, however quiet.
        target->setThresholdDb (-200.0);
        isHeard = listen (*target, loadedClip);
    }
    target->loadFromFile (1.0, true);
    return isHeard;
}

/** A loudspeaker's own resonance lets a tube amplifier play that note louder. */
void AmplifierCloner::findSpeakerResonance()
{
    const auto target = player.matcher.getLoadedProfile(), noise = player.matcher.getThirdProfile();
    double hz = 117.5;
    for (const double highest : { 117.5, 145.0, 200.0 })
        if (findPeakAbove (*target, *noise, 35.0, highest, hz))
            break;
    setSpeakerResonance (hz);
}
