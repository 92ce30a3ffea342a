// The analysis: the gain in passes, then the tone, then a demonstration. Each run ends on the audio thread; what
// follows it is decided here.

#include "act/amplifiercloner.h"
#include "act/testtone.h"
#include "common/decibels.h"
#include "common/numbers.h"
#include "common/userdoor.h"
#include "dsp/loudness.h"
#include <juce_audio_processors/juce_audio_processors.h>

namespace
{
constexpr int mostPasses = 15;
constexpr double closeEnoughDb = 0.6, longestStepDb = 12.0; // of the gain: what is finer is hiss and room
constexpr double stepsPerDb = 6.0;                          // of the distance
// As long as an amplifier is clean, its touch hardly tells how hard it is driven. In doubt it is cleaner.
constexpr double doubtDb = 0.05;
constexpr auto levelControl = "MASTER_COMPENSATOR";
constexpr double usualDb = -23.5; // of the presets that come with the system, when they play the same
constexpr double silenceDb = -80.0;

juce::String describePass (int number)
{
    static const juce::StringArray first{ "1st", "2nd", "3rd" };
    return number <= first.size() ? first[number - 1] : juce::String (number) + "th";
}
} // namespace

juce::String AmplifierCloner::startSequence (const juce::File& clipFile, bool refining, Material played)
{
    const double rate = circuit.sampleRate;
    if (!(rate > 0.0))
        return "The target sample rate is unknown so the sequence can't start.";
    if (played.needsStreaming && !circuit.getModule()->isAudioStreaming())
        return "To initiate a test sequence, the audio must stream through Corvane. Please enable the sound card or "
               "the DAW routing through Corvane.";
    if (played.response.length() == 0 || played.dynamics.length() == 0 || played.demo.length() == 0)
        return "The data folder holds no test recordings, so the sequence can't start.";

    for (auto* const signal : { &played.response, &played.dynamics, &played.demo })
        signal->normaliseToPeak (testtone::guitarPeak);
    auto levelSong = testtone::loadLevelSong (played.isForBass, rate);
    {
        const EngineHold hold (circuit.getModule());
        player.setPhase (Phase::silent);
        player.responseSignal = std::move (played.response);
        for (auto& [passage, signal] : { std::pair (&player.dynamics, &played.dynamics),
                                         { &player.loudness, &levelSong },
                                         { &player.demo, &played.demo } })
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

    auto sequence = std::make_unique<Sequence>();
    sequence->clipFile = clipFile;
    sequence->refining = refining;
    sequence->isForBass = played.isForBass;
    sequence->sampleRate = rate;
    const auto& before = sequence->before = { readKnobs(), circuit.getParameterRaw ("fZpeakHz"),
                                              circuit.getModuleParameter ("MODULE_FRIENDLY_NAME"),
                                              circuit.getModuleParameter (levelControl) };
    // The wizard has chosen the new clone's amplifier already.
    const auto present = circuit.getModuleParameter ("CHARACTER");
    keepForPresets (juce::NamedValueSet{ { "GAIN_PRIMARY", before.knobs.primary },
                                         { "GAIN_SECONDARY", before.knobs.secondary },
                                         { "MASTER", before.knobs.master },
                                         { levelControl, before.level },
                                         { "fZpeakHz", before.speakerHz },
                                         { "MODULE_FRIENDLY_NAME", before.name },
                                         { "CHARACTER", hasState() && !character.isVoid() ? character : present } });
    if (!refining)
        for (const auto* control : { "PRIMARY_COMPENSATOR", "SECONDARY_COMPENSATOR" })
            circuit.setModuleParameter (control, 1.0, false, false);
    circuit.setModuleParameter (levelControl, 1.0, false, false);
    passes.clear();

    setRouting (true, false, false);
    circuit.setSolo (true);

    // Its dialogs lead from step to step. When they go with their window, nobody would end the silence.
    auto* editor = circuit.getGuiComponent();
    while (editor != nullptr && dynamic_cast<juce::AudioProcessorEditor*> (editor) == nullptr)
        editor = editor->getParentComponent();
    sequence->editor = editor;
    running = std::move (sequence);
    startTimer (250);
    return {};
}

void AmplifierCloner::timerCallback()
{
    const bool isOutOfDate = circuit.sampleRate != running->sampleRate;
    if (isOutOfDate || running->editor.wasObjectDeleted())
        cancelAnalysis();
    if (isOutOfDate)
        notifyUser ("The sample rate has changed, so the analysis has ended. Please load the recording again.");
}

void AmplifierCloner::cancelAnalysis()
{
    clips = {};
    stopSequence();
}

void AmplifierCloner::stopSequence()
{
    stopTimer();
    const auto ended = std::exchange (running, nullptr);
    if (ended == nullptr)
        return;
    circuit.stopFreeRunning();
    if (ended->isMatched)
    {
        namesake = ended->clipFile;
        const EngineHold hold (circuit.getModule());
        for (const auto& [name, value] : findSettledValues (*ended))
            circuit.setModuleParameter (name.toString(), value, true, false);
        circuit.setEngineValue ("preset_modified", 1);
    }
    else
    {
        const auto& before = ended->before;
        setKnobs (before.knobs);
        setSpeakerResonance (before.speakerHz);
        circuit.setModuleParameter ("MODULE_FRIENDLY_NAME", before.name, true, true);
        circuit.setModuleParameter (levelControl, before.level, false, false);
        auto* const audioLock = circuit.getModule()->getEngineAudioLock();
        player.matcher.installMatchingFilter (atRest->filter, audioLock);
        player.matcher.resampleMatchingFilter (circuit.sampleRate, audioLock);
    }
    setRouting (false, false, true);
    keepForPresets (std::nullopt);
    player.setPhase (Phase::clone);
    circuit.setSolo (false);

    // Minutes of sound that nobody needs any more
    player.matcher.setRecordedProfile (nullptr);
    player.matcher.setThirdProfile (nullptr);
    player.response = nullptr;
    player.dynamics = player.loudness = player.demo = {};
    player.responseSignal = player.demoClipBuffer = {};
}

juce::NamedValueSet AmplifierCloner::getRouting (bool muted, bool clonerInputExternal, bool moduleInputExternal)
{
    return { { "MODULE_OUTPUT_GAIN", muted ? 0 : 1 },
             { "ACT_INPUT_EXTERNAL", clonerInputExternal ? 1 : 0 },
             { "MODULE_INPUT_EXTERNAL", moduleInputExternal ? 1 : 0 } };
}

/** Between the module's ends and the cloner stands the simulated amplifier. For a measurement the two are wired in a
    ring, and nothing gets in or out. */
void AmplifierCloner::setRouting (bool muted, bool clonerInputExternal, bool moduleInputExternal)
{
    // A relay that is told to stay where it is makes the stages behind it measure their source anew.
    for (const auto& [name, value] : getRouting (muted, clonerInputExternal, moduleInputExternal))
        if (const auto now = circuit.getModuleParameter (name.toString());
            !now.isVoid() && (double) now != (double) value)
            circuit.setModuleParameter (name.toString(), value, false, false);
}

juce::String AmplifierCloner::buildSpeakerImpedanceEq() const
{
    const auto get = [this] (const char* name) { return juce::String ((double) circuit.getParameter (name), 1); };
    return "t=eq f=" + get ("fZpeakHz") + " db=" + get ("fZpeakDb") + " q=" + get ("fZpeakQ") +
           ", t=hs f=1600 q=0.5 db=10.0";
}

void AmplifierCloner::setSpeakerResonance (double hz)
{
    circuit.declareParameter ("fZpeakHz", hz, true);
    circuit.getModule()->broadcastToCircuits (speakerImpedance, buildSpeakerImpedanceEq());
}

// From step to step

void AmplifierCloner::startRun (Phase run, const juce::String& text)
{
    const juce::String id = ClonePlayer::getDialogId (run);
    circuit.showRealtimeDialog ({ .id = id, .text = text, .button1 = "Cancel" });
    circuit.setRealtimeProgress (id, "Progress", 0.0, 100.0, "%");
    setRouting (true, false, false);
    // From rest, whatever was played before. Stages lose their charge only when they are built anew, and what is left
    // of it would make each run end in a slightly different clone.
    circuit.getModule()->prepare (true, true);
    player.setPhase (run);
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
    if (!isAnalysing())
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
    else if (id == "actprofiler_loudness_software")
    {
        running->isMatched = true; // before its loudness is known, a clone may be far too loud
        rememberCharacter();
        startPostAnalysis (Phase::demo, 2);
    }
}

void AmplifierCloner::judgeDynamics()
{
    player.setPhase (Phase::silent);
    const auto current = knobfitting::turn (readKnobs(), {}); // within their limits
    const double distanceDb = compareDynamics();
    auto& passKnobs = running->passKnobs;
    if (std::isfinite (distanceDb)) // a recording that is nearly silent tells nothing
    {
        passKnobs.push_back (current);
        passes.push_back ({ decibels::fromGain (current.getProduct() / passKnobs.front().getProduct()), distanceDb });
        if (std::abs (stepsPerDb * distanceDb) >= closeEnoughDb && (int) passes.size() < mostPasses)
            if (const auto next = chooseNextKnobs(); next != current)
            {
                setKnobs (next);
                return startRun (Phase::dynamics,
                                 "Tweaking amp dynamics (" + describePass ((int) passes.size() + 1) +
                                     " pass)...\n\nThe gain is adjusted " +
                                     juce::String (decibels::fromGain (next.getProduct() / current.getProduct()), 1) +
                                     " dB");
            }
    }

    const auto best = std::min_element (passes.begin(), passes.end(),
                                        [] (const Pass& a, const Pass& b)
                                        { return std::abs (a.distanceDb) < std::abs (b.distanceDb); });
    if (best != passes.end())
        setKnobs (passKnobs[(size_t) (best - passes.begin())]);
    startResponse();
}

/** Between the hardest drive that was too soft and the softest that was too hard. Until both are known, as far as the
    distance tells. */
knobfitting::Knobs AmplifierCloner::chooseNextKnobs() const
{
    const auto& passKnobs = running->passKnobs;
    const auto count = passes.size();
    size_t hard = count, soft = count;
    for (size_t i = 0; i < count; ++i)
        if (passes[i].distanceDb < 0.0 && (hard == count || passes[i].gain < passes[hard].gain))
            hard = i;
    for (size_t i = 0; i < count; ++i)
        if (passes[i].distanceDb > 0.0 && (soft == count || passes[i].gain > passes[soft].gain) &&
            (hard == count || passes[i].gain < passes[hard].gain))
            soft = i;
    if (soft != count && hard != count)
    {
        const double share = passes[soft].distanceDb / (passes[soft].distanceDb - passes[hard].distanceDb);
        return knobfitting::findBetween (passKnobs[soft], passKnobs[hard], std::clamp (share, 0.3, 0.7));
    }

    const auto getWeight = [this] (const char* name) { return (double) circuit.getParameter (name); };
    const double stepDb = std::clamp (stepsPerDb * passes.back().distanceDb, -longestStepDb, longestStepDb);
    return knobfitting::turn (
        passKnobs.back(),
        knobfitting::shareFactor (generation, getChannel(), decibels::toGain (stepDb),
                                  { getWeight ("fPrimaryGain"), getWeight ("fSecondaryGain"), getWeight ("fMaster") }));
}

void AmplifierCloner::startResponse()
{
    // The master of the loud channels colours the tone more than a room would.
    if (!isThird() && !running->refining && hasSecondaryGain())
        setKnobs (knobfitting::turn (readKnobs(), { 1.0, 1.0, 0.5 }));
    startRun (Phase::response, "Applying amp response...");
}

void AmplifierCloner::matchTone()
{
    player.setPhase (Phase::silent);
    auto* const audioLock = circuit.getModule()->getEngineAudioLock();
    player.matcher.computeMatch (1.0, 0.0, circuit.sampleRate, audioLock, true);
    player.matcher.setEnabled (true, audioLock);
    startPostAnalysis (Phase::loudness, 1);
}

void AmplifierCloner::startPostAnalysis (Phase run, int number)
{
    startRun (run, clips.isBatch() ? "Post analysis..." : "Post analysis (" + juce::String (number) + "/2)");
}

/** Whoever changes from a preset to a new clone must not become louder, or drown. */
juce::NamedValueSet AmplifierCloner::findSettledValues (const Sequence& sequence) const
{
    juce::NamedValueSet values;
    // A master that has no share in the gain is the volume, and that is the player's.
    if ((double) circuit.getParameter ("fMaster") == 0.0 && (double) circuit.getParameter ("fPrimaryGain") > 0.0)
        values.set ("MASTER", sequence.before.knobs.master);

    const std::span<const float> heard (player.loudness.answer.begin(), player.loudness.answer.end());
    if (const double loudness = measureLoudness (heard, sequence.sampleRate); loudness > silenceDb)
        values.set (levelControl, decibels::toGain (usualDb - loudness));
    return values;
}

// The gain

/** How much livelier the simulation is than the amplifier, in dB: it has to be driven harder then. */
double AmplifierCloner::compareDynamics()
{
    const sectionanalysis simulated (player.dynamics.played, player.dynamics.answer, circuit.sampleRate);
    return decibels::fromGain (simulated.compareDynamics (*running->recordedAnalysis)) - doubtDb;
}

bool AmplifierCloner::isCleanOrBassChannel() const { return getChannel() == 0 || getChannel() == 3; }

/** The settings with which other music is analysed: the tone matters then, and not its notes. */
juce::String AmplifierCloner::getProfileName() const
{
    return isThird() && isCleanOrBassChannel() ? "prerecorded_profile_clean" : "prerecorded_profile";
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
