// The analysis: the gain in passes, then the tone, then a demonstration. Each run ends on the audio thread; what
// follows it is decided here.

#include "act/amplifiercloner.h"
#include "act/peakiness.h"
#include "common/decibels.h"
#include "common/numbers.h"
#include "common/userdoor.h"
#include "dsp/loudness.h"
#include <juce_audio_processors/juce_audio_processors.h>

namespace
{
constexpr int mostPasses = 15;
constexpr double closeEnoughDb = 0.5;
constexpr auto levelControl = "MASTER_COMPENSATOR";
constexpr double chordDb = -17.5; // as loud as the presets that come with the system
constexpr double silenceDb = -40.0;

juce::String describePass (int number)
{
    static const juce::StringArray first{ "1st", "2nd", "3rd" };
    return number <= first.size() ? first[number - 1] : juce::String (number) + "th";
}
} // namespace

juce::String AmplifierCloner::startSequence (Material played)
{
    endSequence();
    const double rate = circuit.sampleRate;
    if (!(rate > 0.0))
        return "The target sample rate is unknown so the sequence can't start.";
    if (played.needsStreaming && !circuit.getModule()->isAudioStreaming())
        return "To initiate a test sequence, the audio must stream through Corvane. Please enable the sound card or "
               "the DAW routing through Corvane.";
    if (played.response.length() == 0 || played.dynamics.length() == 0 || played.demo.length() == 0)
        return "The data folder holds no test recordings, so the sequence can't start.";

    {
        const EngineHold hold (circuit.getModule());
        player.start (Phase::silent);
        player.responseSignal = std::move (played.response);
        for (auto& [passage, signal] :
             { std::pair (&player.dynamics, &played.dynamics), { &player.demo, &played.demo } })
        {
            passage->played = std::move (*signal);
            passage->answer.allocate (passage->played.length());
        }
    }
    const double seconds = std::max (10.0, player.responseSignal.length() / rate); // the whole passage, at least once
    player.matcher.beginRecordedProfile (rate, seconds, -120.0, played.profileName);
    player.response = player.matcher.getRecordedProfile();
    const auto& name = played.profileName.isNotEmpty() ? played.profileName : player.matcher.getName();
    player.matcher.setLoadedProfile (std::make_shared<frequencyprofile> (name, rate, 10.0, played.thresholdDb));
    player.matcher.setThirdProfile (std::make_shared<frequencyprofile> (player.matcher.getName(), rate, 3.0, -200.0));

    before = { readKnobs(), circuit.getParameterRaw ("fZpeakHz"), circuit.getModuleParameter ("MODULE_FRIENDLY_NAME"),
               circuit.getModuleParameter (levelControl) };
    isMatched = false;
    if (!refining)
        for (const auto* control : { "PRIMARY_COMPENSATOR", "SECONDARY_COMPENSATOR", levelControl })
            circuit.setModuleParameter (control, 1.0, false, false);
    recordedAnalysis.reset();
    coarseGainSteps = true;
    previousGainStep = -1.0;
    passes.clear();
    passKnobs.clear();

    setRouting (true, false, false);
    circuit.setSolo (true);
    running = true;
    analysedRate = rate;

    // Its dialogs lead from step to step. When they go with their window, nobody would end the silence.
    editor = circuit.getGuiComponent();
    while (editor != nullptr && dynamic_cast<juce::AudioProcessorEditor*> (editor.getComponent()) == nullptr)
        editor = editor->getParentComponent();
    hasEditor = editor != nullptr;
    startTimer (250);
    return {};
}

void AmplifierCloner::timerCallback()
{
    const bool isOutOfDate = circuit.sampleRate != analysedRate;
    if (isOutOfDate || (hasEditor && editor == nullptr))
        cancelAnalysis();
    if (isOutOfDate)
        notifyUser ("The sample rate has changed, so the analysis has ended. Please load the recording again.");
}

void AmplifierCloner::cancelAnalysis()
{
    clipFiles.clear();
    endSequence();
}

void AmplifierCloner::endSequence()
{
    stopTimer();
    if (!std::exchange (running, false))
        return;
    circuit.stopFreeRunning();
    if (isMatched)
        settleLevel();
    else
    {
        setKnobs (before.knobs);
        setSpeakerResonance (before.speakerHz);
        circuit.setModuleParameter ("MODULE_FRIENDLY_NAME", before.name, true, true);
        circuit.setModuleParameter (levelControl, before.level, false, false);
    }
    setRouting (false, false, true);
    player.start (Phase::clone);
    circuit.setSolo (false);

    // Minutes of sound that nobody needs any more
    player.matcher.setRecordedProfile (nullptr);
    player.matcher.setThirdProfile (nullptr);
    player.response = nullptr;
    player.dynamics = player.demo = {};
    for (auto* const unused :
         { &player.responseSignal, &player.comparison, &loadedClip, &recordedDynamics, &recordedDemo })
        *unused = {};
}

/** Between the module's ends and the cloner stands the simulated amplifier. For a measurement the two are wired in a
    ring, and nothing gets in or out. */
void AmplifierCloner::setRouting (bool muted, bool clonerInputExternal, bool moduleInputExternal)
{
    const std::pair<const char*, int> switches[] = { { "MODULE_OUTPUT_GAIN", muted ? 0 : 1 },
                                                     { "ACT_INPUT_EXTERNAL", clonerInputExternal ? 1 : 0 },
                                                     { "MODULE_INPUT_EXTERNAL", moduleInputExternal ? 1 : 0 } };
    // A relay that is told to stay where it is makes the stages behind it measure their source anew.
    for (const auto& [name, value] : switches)
        if (const auto now = circuit.getModuleParameter (name); !now.isVoid() && (double) now != value)
            circuit.setModuleParameter (name, value, false, false);
}

juce::String AmplifierCloner::describeSpeaker() const
{
    const auto get = [this] (const char* name) { return juce::String ((double) circuit.getParameter (name), 1); };
    return "t=eq f=" + get ("fZpeakHz") + " db=" + get ("fZpeakDb") + " q=" + get ("fZpeakQ") +
           ", t=hs f=1600 q=0.5 db=10.0";
}

void AmplifierCloner::setSpeakerResonance (double hz)
{
    circuit.declareParameter ("fZpeakHz", hz, true);
    circuit.getModule()->broadcastToCircuits (speakerImpedance, describeSpeaker());
}

// From step to step

void AmplifierCloner::startRun (Phase run, const juce::String& text)
{
    const juce::String id = ClonePlayer::getDialogId (run);
    circuit.showRealtimeDialog ({ .id = id, .text = text, .button1 = "Cancel" });
    circuit.setRealtimeProgress (id, "Progress", 0.0, 100.0, "%");
    setRouting (true, false, false);
    player.start (run);
    circuit.startFreeRunning();
}

/** The result of a run's dialog, or the answer to a question. What comes after the end of a sequence is out of date. */
void AmplifierCloner::finishStep (const juce::String& id, const juce::String& result)
{
    if (id == "iInitiateStaticTest_2")
    {
        if (result.isNotEmpty() && !result.equalsIgnoreCase ("Cancel") && !result.equalsIgnoreCase ("Done"))
            chooseRecordedClips (tellWhyNot);
        return;
    }
    if (!running)
        return;

    circuit.stopFreeRunning();
    const bool isNext = result.equalsIgnoreCase ("Next");
    if (id == "actprofiler_demo_software")
        finishDemo();
    else if (id == "actprofiler_play_demo")
        answerAboutComparison (result);
    else if (id == "act_profiler_demo_playback")
        askAboutComparison (true);
    else if (!isNext)
        cancelAnalysis();
    else if (id == "actprofiler_warble_software")
        judgeDynamics();
    else if (id == "actprofiler_test_software")
        matchTone();
}

void AmplifierCloner::judgeDynamics()
{
    player.start (Phase::silent);
    const auto current = readKnobs();
    const auto measured = measureGain();
    const auto finish = [this]
    {
        const auto best = std::min_element (passes.begin(), passes.end(),
                                            [] (const Pass& a, const Pass& b)
                                            { return std::abs (a.distanceDb) < std::abs (b.distanceDb); });
        if (best != passes.end())
            setKnobs (passKnobs[(size_t) (best - passes.begin())]);
        startResponse();
    };
    if (!measured)
        return finish();

    passKnobs.push_back (current);
    passes.push_back (
        { decibels::fromGain (current.getProduct() / passKnobs.front().getProduct()), measured->distanceDb });
    if (std::abs (decibels::fromGain (measured->factor)) < closeEnoughDb || (int) passes.size() >= mostPasses)
        return finish();

    const auto getWeight = [this] (const char* name) { return (double) circuit.getParameter (name); };
    const auto factors =
        knobfitting::shareFactor (generation, getChannel(), measured->factor,
                                  { getWeight ("fPrimaryGain"), getWeight ("fSecondaryGain"), getWeight ("fMaster") });
    const auto next = knobfitting::turn (current, factors);
    if (next == current || knobfitting::areAtLimit (current, factors))
        return finish();

    setKnobs (next);
    startRun (Phase::dynamics, "Tweaking amp dynamics (" + describePass ((int) passes.size() + 1) +
                                   " pass)...\n\nThe gain is adjusted " +
                                   juce::String (decibels::fromGain (next.getProduct() / current.getProduct()), 1) +
                                   " dB");
}

void AmplifierCloner::startResponse()
{
    // The master of the loud channels colours the tone more than a room would.
    if (!isThird() && !refining && hasSecondaryGain())
        setKnobs (knobfitting::turn (readKnobs(), { 1.0, 1.0, 0.5 }));
    startRun (Phase::response, "Applying amp response...");
}

void AmplifierCloner::matchTone()
{
    player.start (Phase::silent);
    auto* const audioLock = circuit.getModule()->getEngineAudioLock();
    player.matcher.computeMatch (1.0, 0.0, circuit.sampleRate, audioLock, true);
    player.matcher.setEnabled (true, audioLock);
    isMatched = true;
    // A preset reads the parameters first, and the filter after them.
    if (const auto filter = player.matcher.getMatchingFilter())
        circuit.declareParameter ("StoredIRSR", filter->getStoredRate(), true);
    startRun (Phase::demo, clipBatchCount < 2 ? "Post analysis (2/2)" : "Post analysis...");
}

/** Whoever changes from a preset to a new clone must not become louder, or drown. */
void AmplifierCloner::settleLevel()
{
    // A master that has no share in the gain is the volume, and that is the player's.
    if ((double) circuit.getParameter ("fMaster") == 0.0 && (double) circuit.getParameter ("fPrimaryGain") > 0.0)
    {
        auto knobs = readKnobs();
        knobs.master = before.knobs.master;
        setKnobs (knobs);
    }

    // The hardest chord tells most: how much is softer, or silent, depends on the demonstration.
    const std::span heard (player.demo.answer.begin(), player.demo.answer.end());
    const auto length = (size_t) (0.1 * analysedRate);
    double loudestDb = silenceDb;
    for (size_t start = 0; start + length <= heard.size(); start += length)
        loudestDb = std::max (loudestDb, measureLoudness (heard.subspan (start, length), analysedRate));
    if (loudestDb > silenceDb)
        circuit.setModuleParameter (levelControl, decibels::toGain (chordDb - loudestDb), false, false);
}

// The gain

/** Other music says nothing about the gain of an amplifier that hardly distorts. */
bool AmplifierCloner::canFitGain() const
{
    return !refining && (clipHasMarkers || (isThird() ? !isCleanOrBass() : getChannel() != 0));
}

std::optional<AmplifierCloner::Measurement> AmplifierCloner::measureGain()
{
    const auto measured = clipHasMarkers ? compareWithTestRecording() : compareWithOtherRecording();
    // A recording that is nearly silent tells nothing.
    if (std::isfinite (measured.factor) && measured.factor > 0.0 && std::isfinite (measured.distanceDb))
        return measured;
    return {};
}

/** Both played the same, so the simulation has more dips when it is driven less. */
AmplifierCloner::Measurement AmplifierCloner::compareWithTestRecording()
{
    if (recordedAnalysis == nullptr)
        recordedAnalysis = std::make_unique<sectionanalysis> (recordedDynamics, circuit.sampleRate);
    const sectionanalysis software (player.dynamics.answer, circuit.sampleRate);
    const double ratio = software.getMeanDipRatio() / recordedAnalysis->getMeanDipRatio();

    double step = std::pow (ratio, coarseGainSteps ? 6.0 : 3.0);
    if (coarseGainSteps && previousGainStep >= 0.0 && (step > 1.0) != (previousGainStep > 1.0))
    {
        coarseGainSteps = false;
        step = std::pow (ratio, 3.0);
    }
    previousGainStep = step;
    return { step, decibels::fromGain (ratio) };
}

/** What is played differs, so only the shape of the waveform tells; and that depends on the tone, too. */
AmplifierCloner::Measurement AmplifierCloner::compareWithOtherRecording()
{
    const double rate = circuit.sampleRate;
    const auto target = player.matcher.getLoadedProfile();
    frequencyprofile software (getProfileName(), rate, 10.0, -120.0);
    auto answer = player.dynamics.answer;
    for (const float x : answer)
        software.addSample (x);
    software.loadFromFile (1.0, true);
    matchingfilter tone (software, *target, 1.0, 0.0, player.matcher.getName());
    for (auto& x : answer)
        x = tone.processSample (x, 0);
    const double ratio = findPeakiness (answer, rate) / findPeakiness (loadedClip, rate);
    const int lastPass = !isThird() ? 3 : getChannel() == 1 ? 4 : mostPasses;
    return { (int) passes.size() + 1 < lastPass ? ratio : 1.0, decibels::fromGain (ratio) };
}

bool AmplifierCloner::isCleanOrBass() const { return getChannel() == 0 || getChannel() == 3; }

/** The settings with which other music is analysed: the tone matters then, and not its notes. */
juce::String AmplifierCloner::getProfileName() const
{
    return isThird() && isCleanOrBass() ? "prerecorded_profile_clean" : "prerecorded_profile";
}

knobfitting::Knobs AmplifierCloner::readKnobs() const
{
    const auto read = [this] (const char* name)
    {
        const auto value = circuit.getModuleParameter (name);
        const bool isNumber = value.isDouble() || value.isInt() || value.isInt64();
        return isNumber && !becomesNonFinite (value) ? (double) value : 0.5;
    };
    return { read ("GAIN_PRIMARY"), read ("GAIN_SECONDARY"), read ("MASTER") };
}

void AmplifierCloner::setKnobs (const knobfitting::Knobs& positions)
{
    const auto current = readKnobs();
    const EngineHold hold (circuit.getModule());
    const auto set = [this] (const char* name, double now, double wanted)
    {
        if (now != wanted)
            circuit.setModuleParameter (name, wanted, true, false);
    };
    set ("GAIN_PRIMARY", current.primary, positions.primary);
    set ("GAIN_SECONDARY", current.secondary, positions.secondary);
    set ("MASTER", current.master, positions.master);
}
