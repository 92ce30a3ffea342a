// A real amplifier and its clone, as a player compares them. The real one is one of ours.

#include "act/clipmarkers.h"
#include "act/cliptools.h"
#include "act/registration.h"
#include "act/testtone.h"
#include "audio/irconvolutionengine.h"
#include "circuit/circuitregistry.h"
#include "clone/clonerig.h"
#include "common/smallrandom.h"
#include "content/signals.h"
#include "dsp/fftreal.h"
#include "dsp/genfilter.h"
#include "engine/jcengine/jcengine.h"
#include "engine/matching/actprofile.h"
#include "engine/matching/frequencyprofile.h"
#include "engine/modules/modulecatalogue.h"
#include "folders.h"
#include "messagecollector.h"
#include "render/player.h"
#include "storage/sharedfolder.h"

#include <complex>
#include <ctime>
#include <gtest/gtest.h>
#include <map>
#include <numeric>
#include <thread>

namespace
{
constexpr double rate = 48000.0;
using Levels = std::vector<double>;

/** Third octaves from 100 Hz to 6.3 kHz, in dB. */
Levels measureTone (const alignedbuffer<float>& sound, int first = -10, int last = 8)
{
    // 524288 samples are about 10.9 s at 48 kHz, and what comes later is not measured. The bins
    // are about 0.09 Hz apart, so that even the lowest bands hold many of them.
    constexpr int size = 1 << 19;
    alignedbuffer<double> signal (size), transform (size);
    std::copy_n (sound.begin(), std::min (size, sound.length()), signal.begin());
    ffft::FFTReal<double> (size).doFft (transform.data(), signal.data());

    Levels levels;
    for (int band = first; band <= last; ++band)
    {
        // The edges are a sixth of an octave to either side of the middle. Band 0 reaches from 891
        // to 1122 Hz, which is about bins 9730 to 12260; band -10 is around 99 Hz and band 8
        // around 6350 Hz.
        const double hz = 1000.0 * std::pow (2.0, band / 3.0), edge = std::pow (2.0, 1.0 / 6.0);
        // Keeps the logarithm finite: a band without any sound comes out at -200 dB.
        double power = 1e-20;
        // FFTReal puts the real parts into the first half of its output and the imaginary parts
        // into the second, so the two parts of bin i are half the size apart.
        for (int i = (int) (hz / edge * size / rate); i < (int) (hz * edge * size / rate); ++i)
            power += std::norm (std::complex<double> (transform[i], transform[size / 2 + i]));
        levels.push_back (10.0 * std::log10 (power));
    }
    return levels;
}

/** Loudness in steps of 100 ms, in dB; what is nearly silent counts as the softest sound. */
Levels measureTouch (const alignedbuffer<float>& sound)
{
    Levels levels;
    constexpr int length = (int) (0.1 * rate);
    // A last step of less than 100 ms is dropped. The sound has to hold at least one whole step,
    // or there is no loudest level to look up below.
    for (int start = 0; start + length <= sound.length(); start += length)
    {
        double power = 1e-20;
        for (int i = 0; i < length; ++i)
            power += (double) sound[start + i] * sound[start + i] / length;
        levels.push_back (10.0 * std::log10 (power));
    }
    // With a loudest step of -12 dB, a pause at -80 dB is raised to -52 dB. Otherwise differences
    // between hiss and silence would outweigh those between the notes.
    const double loudest = *std::max_element (levels.begin(), levels.end());
    for (auto& level : levels)
        level = std::max (level, loudest - 40.0);
    return levels;
}

/** The difference in dB rms, whatever the volumes are. */
double compare (const Levels& a, const Levels& b)
{
    // Both lists need the same bands or steps in the same order, and at least one. If a is {-10,
    // -20} and b is {-16, -28}, the differences are 6 and 8, their mean of 7 is a matter of
    // volume, and the result is 1.
    Levels differences;
    for (size_t i = 0; i < a.size(); ++i)
        differences.push_back (a[i] - b[i]);
    const double mean = std::accumulate (differences.begin(), differences.end(), 0.0) / (double) a.size();
    double squares = 0.0;
    for (const double difference : differences)
        squares += (difference - mean) * (difference - mean);
    return std::sqrt (squares / (double) a.size());
}

// Takes its sound by value, so callers can bring the same playing to several peaks without
// changing it. The peak is a factor, not in dB.
alignedbuffer<float> atLevel (alignedbuffer<float> sound, float peak)
{
    sound.normaliseToPeak (peak);
    return sound;
}

/** Through an amplifier, a cabinet and a microphone. */
alignedbuffer<float> record (const juce::String& amplifier, alignedbuffer<float> sound, bool onBass = false)
{
    // The order matters: the second pass works on the buffer that the amplifier has already
    // changed. Each pass makes a new player, so nothing rings on from an earlier recording.
    for (const auto& name : { amplifier, juce::String ("Cabinet") })
    {
        RenderOptions options;
        options.what = RenderOptions::Source::module;
        options.name = name;
        options.rate = rate;
        const auto player = createModulePlayer (options);
        if (onBass && name == "Cabinet")
            player->change ("CABINET", "8x10 Bass");
        player->prepare();
        // Plays in place, in blocks of 512 samples; the last block may be shorter.
        for (int start = 0; start < sound.length(); start += 512)
        {
            float* const channels[] = { sound.data() + start, nullptr };
            player->play (channels, std::min (512, sound.length() - start));
        }
    }
    return sound;
}

/** Harmonics of a single note, in dB below it. */
double measureDistortion (const alignedbuffer<float>& sound)
{
    // Skips the first half second, in which the note settles, so the sound must last a second or
    // longer. The leading colons pick the function for single tones; without them the one for
    // third octaves in this namespace would hide it.
    const std::span note (sound.begin() + (int) (0.5 * rate), (size_t) (0.5 * rate));
    double power = 0.0;
    for (int harmonic = 2; harmonic <= 10; ++harmonic)
        power += std::pow (::measureTone (note, 440.0 * harmonic, rate), 2.0);
    // The harmonics are summed as power, the note itself is an amplitude, hence 10 here and 20
    // there. Harmonics that together have an amplitude of 0.01 beside a note of 0.1 give -20 dB.
    return 10.0 * std::log10 (power) - 20.0 * std::log10 (::measureTone (note, 440.0, rate));
}

/** In dB, with music that all presets are equally loud with. */
double findLoudness (CloneRig& rig)
{
    auto sound = testtone::loadLevelSong (false, rate);
    rig.play (sound);
    // A sound that the limiter holds down would measure softer than the clone's gain makes it, and
    // the comparisons of loudness would mean little.
    EXPECT_LT (sound.findPeak(), 0.75f) << "the limiter works";
    return measureLoudness (std::span<const float> (sound.begin(), sound.end()), rate);
}
constexpr double usualLoudness = -24.0; // of the presets that come with the system

// What the tests on clones have in common: the data folder, the circuit types and a folder for
// their files. GoogleTest makes a new one for each test, which matters because some tests point
// the shared folder elsewhere; the constructor sets it back for the next one.
class Cloning : public testing::Test
{
protected:
    Cloning()
    {
        setSharedFolder (getBuildFolder().getChildFile ("content"));
        registerEveryCircuitType();
    }

    // A TemporaryFile deletes a plain file or an empty directory by itself, but not a directory
    // with recordings in it. This runs before the member is destroyed.
    ~Cloning() override { folder.getFile().deleteRecursively(); }

    /** The recorder may be started late, and the amplifier hisses: 60 dB below its peaks, or more. */
    juce::File recordTake (const juce::String& amplifier, double secondsLate = 0.0, float loudestHiss = 0.001f,
                           bool onBass = false)
    {
        // The file is named after the amplifier, and a clone takes its name from there. A second
        // take of the same amplifier overwrites the first.
        const auto file = folder.getFile().getChildFile (amplifier + ".wav");
        auto take = record (amplifier, atLevel (testtone::make (onBass), testtone::guitarPeak), onBass);
        SmallRandom random;
        // The peak is taken once, before any hiss is added. The random numbers are mapped to -1 to
        // 1, so 0.001 puts the loudest hiss 60 dB below the peak and 0.01 puts it 40 dB below.
        for (const float hiss = loudestHiss * take.findPeak(); auto& x : take)
            x += hiss * (float) (random.next() * 2.0 / SmallRandom::largest - 1.0);
        // Starting late means that the beginning is lost: 0.031 s are about 1488 samples. The hiss
        // is already in the take by then, as it would be in a real one.
        take = cliptools::cut (take, (int) (secondsLate * rate), take.length());
        EXPECT_TRUE (cliptools::writeWav (file, take, rate, 24).wasOk());
        return file;
    }

    const juce::TemporaryFile folder;
};

/** Of this thread, however busy the machine is. */
double getCpuSeconds()
{
    timespec time;
    clock_gettime (CLOCK_THREAD_CPUTIME_ID, &time);
    return (double) time.tv_sec + 1e-9 * (double) time.tv_nsec;
}

// The numbers matter, as they are handed to the module as its CHARACTER. Bass is 3, so a new entry
// in between must not move it.
enum Character
{
    clean,
    crunch,
    bass = 3
};
} // namespace

// Clones each amplifier from a take and then plays other music through both, at three levels. Tone
// and touch are compared apart from the volume, which has a check of its own. The clone is made at
// one level only, so the tolerances are wider at the other two.
TEST_F (Cloning, TheCloneHasTheToneAndTouchOfItsAmplifier)
{
    const auto playing = cliptools::loadTemplate ("test.opus", rate);
    struct Case
    {
        const char* amplifier;
        Character nearest;
        double secondsLate;
    };
    // Keeps the first clone's sound for each amplifier and peak. It has to outlive the single
    // cases, because "Lumen 20" comes twice, the second time with a take that starts 57 ms late.
    std::map<juce::String, alignedbuffer<float>> clones;
    for (const auto& [amplifier, nearest, secondsLate] : { Case{ "Halcyon II", clean, 0.031 },
                                                           { "Bedrock", bass, 0.0 }, // played with a guitar
                                                           { "Lumen 20", crunch, 0.0 },
                                                           { "Lumen 20", crunch, 0.057 },
                                                           { "Dadov", crunch, 0.074 } })
    {
        CloneRig rig (rate);
        rig.clone (recordTake (amplifier, secondsLate), nearest);
        EXPECT_LE (rig.cloner->getPasses().size(), 15u);
        EXPECT_NEAR (findLoudness (rig), usualLoudness, 1.0) << amplifier;

        // As loud as the recording that it was cloned with, 12 dB softer, and 10 dB harder
        struct Playing
        {
            float peak;
            double toneTolerance, touchTolerance;
        };
        for (const auto& [peak, toneTolerance, touchTolerance] :
             { Playing{ testtone::guitarPeak, 1.0, 1.0 }, { 0.031f, 2.5, 1.0 }, { 0.395f, 3.5, 1.5 } })
        {
            // The original is played at each peak anew. An amplifier distorts more when it is
            // played harder, so one recording with its volume changed would not do.
            const auto original = record (amplifier, atLevel (playing, peak));
            auto clone = atLevel (playing, peak);
            rig.play (clone);
            EXPECT_LT (compare (measureTone (original), measureTone (clone)), toneTolerance)
                << amplifier << " at " << peak;
            EXPECT_LT (compare (measureTouch (original), measureTouch (clone)), touchTolerance)
                << amplifier << " at " << peak;

            // try_emplace leaves an entry that exists as it is. The first clone is thus compared
            // with itself, which gives 0, and the second clone of the same amplifier with the
            // first. Two takes may differ far less than a clone and its amplifier.
            const auto& first = clones.try_emplace (amplifier + juce::String (peak), clone).first->second;
            EXPECT_LT (compare (measureTone (first), measureTone (clone)), 0.15) << "from another take";
            EXPECT_LT (compare (measureTouch (first), measureTouch (clone)), 0.15) << "from another take";
        }
    }
}

// The same for a bass: its own test tones, the 8x10 cabinet and a bass song. The take and the
// original must both be made with the bass cabinet, or the comparison would be one of cabinets.
TEST_F (Cloning, ABassCloneIsNoHeavierThanItsAmplifier)
{
    CloneRig rig (rate);
    rig.clone (recordTake ("Bedrock", 0.0, 0.001f, true), bass);
    const auto song = playBassSong (rate);
    alignedbuffer<float> playing ((int) song.size());
    std::copy (song.begin(), song.end(), playing.begin());
    playing.normaliseToPeak (testtone::guitarPeak);
    auto clone = playing;
    rig.play (clone);

    // From the lowest note on; the volumes may differ.
    const auto expected = measureTone (record ("Bedrock", playing, true), -14, 4), heard = measureTone (clone, -14, 4);
    // Nineteen bands, from about 39 Hz to 2.5 kHz. This is an average, in which a single band may
    // be off by some 3.5 dB without being noticed, so the lowest one is checked separately.
    EXPECT_LT (compare (expected, heard), 0.8);
    // Entry 0 is the band at 39 Hz and entry 6 the one at 157 Hz, two octaves higher. Their
    // distance doesn't depend on the volume.
    EXPECT_NEAR (heard[0] - heard[6], expected[0] - expected[6], 2.8);
}

// Plays the test tones in rooms made of decaying noise and looks for the markers in the result.
// The last check is the reverse: a search that finds markers in any music would pass the others
// too.
TEST_F (Cloning, TheTestTonesAreFoundInAnyRoom)
{
    const auto clip = testtone::make (false);
    SmallRandom random;
    for (const double seconds : { 0.4, 0.7, 0.9 }) // until 60 dB are gone
    {
        alignedbuffer<float> tail ((int) (seconds * rate));
        // The exponent runs from 0 to almost -3, so the noise falls to a thousandth, which is 60
        // dB, over the given time.
        for (int i = 0; i < tail.length(); ++i)
            tail[i] = 0.035f * (float) (std::pow (10.0, -3.0 * i / tail.length()) *
                                        (random.next() * 2.0 / SmallRandom::largest - 1.0));
        // The direct sound. The reverberation begins at no more than 0.035 of it, about 29 dB
        // lower.
        tail[0] = 1.0f;
        irConvolutionEngine room;
        room.setImpulse (&tail, nullptr, rate, true, 4096, false, true);
        auto take = clip;
        for (auto& x : take)
            x = room.processSample (x, 0);
        EXPECT_TRUE (findClipMarkers (atLevel (take, 1.0f), rate)) << seconds;
    }
    EXPECT_FALSE (findClipMarkers (atLevel (testtone::loadDemo (false, rate), 1.0f), rate)) << "other music";
}

TEST_F (Cloning, WhoeverCutOffATestToneHearsOfIt)
{
    const auto file = recordTake ("Halcyon II");
    const MessageCollector told;
    CloneRig rig (rate);
    // Returns how many messages there have been so far, not how many are new: the expected results
    // 0, 0 and 1 depend on the order of the calls. The analysis is cancelled at once, since the
    // message has to come from the start itself.
    const auto clone = [&] (const alignedbuffer<float>& recording)
    {
        EXPECT_TRUE (cliptools::writeWav (file, recording, rate, 24).wasOk());
        rig.start (file, clean);
        rig.cloner->cancelAnalysis();
        return told.texts.size();
    };
    // Has to be loaded before the first call above, which overwrites this very file.
    const auto take = cliptools::loadClipMono (file.getFullPathName(), rate);
    EXPECT_EQ (clone (take), 0);
    EXPECT_EQ (clone (testtone::loadDemo (false, rate)), 0) << "other music";
    // The last two seconds are gone, but the rest still shows that these are the test tones. That
    // tells a cut take from other music, of which nobody needs to be told.
    EXPECT_EQ (clone (cliptools::cut (take, 0, take.length() - 2 * (int) rate)), 1);
}

// The take has ten times the usual hiss, 40 dB below its peaks. A clone that took this for part of
// the tone would be too bright.
TEST_F (Cloning, HissIsNoTreble)
{
    CloneRig rig (rate);
    rig.clone (recordTake ("Halcyon II", 0.0, 0.01f), clean);
    auto clone = atLevel (cliptools::loadTemplate ("test.opus", rate), testtone::guitarPeak);
    rig.play (clone);
    const auto tone = measureTone (clone);
    // The bands at 8, 10 and 12.7 kHz, each against the loudest band between 100 Hz and 6.3 kHz.
    for (const double treble : measureTone (clone, 9, 11)) // a loudspeaker has next to nothing from 8 kHz
        EXPECT_LT (treble, *std::max_element (tone.begin(), tone.end()) - 45.0);
}

// The name changes when a clone is finished and not when an analysis starts, so that a cancelled
// one leaves no trace. A name that the player has given stays, even if the same recording is
// cloned again.
TEST_F (Cloning, ACloneIsNamedAfterItsRecordingUntilThePlayerNamesIt)
{
    CloneRig rig (rate);
    const auto getName = [&] { return rig.module->getParameter ("MODULE_FRIENDLY_NAME").toString(); };
    const auto before = getName();
    const auto take = recordTake ("Jackdaw 15");
    rig.start (take, crunch);
    rig.cloner->cancelAnalysis();
    EXPECT_EQ (getName(), before) << "there is no clone yet";
    rig.clone (take, crunch);
    EXPECT_EQ (getName(), "Jackdaw 15");
    rig.module->setParameter ("MODULE_FRIENDLY_NAME", "Attic");
    rig.clone (take, crunch);
    EXPECT_EQ (getName(), "Attic") << "the same recording again";
}

// Compares a rig that has been silent with one that has just played 0.7 s of music. What still
// rings in filters or is left in buffers must not reach the first pass.
TEST_F (Cloning, AnAnalysisHearsNothingOfWhatWasPlayedBefore)
{
    const auto take = recordTake ("Jackdaw 15");
    std::vector<double> distances;
    for (const double seconds : { 0.0, 0.7 })
    {
        CloneRig rig (rate);
        auto playing = cliptools::cut (cliptools::loadTemplate ("test.opus", rate), 0, (int) (seconds * rate));
        rig.play (playing);
        rig.start (take, crunch);
        // The analysis goes on while the message loop runs, so the test has to keep it running
        // until the first pass is there.
        while (rig.cloner->getPasses().empty())
            juce::MessageManager::getInstance()->runDispatchLoopUntil (5);
        distances.push_back (rig.cloner->getPasses().front().distanceDb);
    }
    // Exactly equal, without a tolerance: the search goes on from this distance, and a tiny
    // difference could lead it another way.
    EXPECT_EQ (distances[0], distances[1]) << "or each run would end in another clone";
}

TEST_F (Cloning, ACloneCostsHardlyMoreThanTheAmplifierItIsBuiltOn)
{
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "sanitizers make some code dearer than other code";
#endif
    CloneRig rig (rate);
    rig.clone (recordTake ("Jackdaw 15"), crunch);
    const auto measure = [&]
    {
        // The best of three runs, as disturbances only add time. The sound is loaded and cut
        // before the clock is read. For 3 s of sound, 0.06 s of work are 2 per cent.
        double least = 100.0;
        for (int run = 0; run < 3; ++run)
        {
            auto sound = atLevel (cliptools::cut (cliptools::loadTemplate ("test.opus", rate), 0, 3 * (int) rate),
                                  testtone::guitarPeak);
            const double start = getCpuSeconds();
            rig.play (sound);
            least = std::min (least, 100.0 * (getCpuSeconds() - start) / 3.0);
        }
        return least;
    };
    const double clone = measure();
    // measure() captures the rig by reference and uses whatever it holds. The clone has to be
    // measured before this line, and the call below measures the rig with the plain amplifier.
    rig.module =
        rig.processor.getEngine().insertModule (moduleCatalogue::getInstance().findByName ("Jackdaw 15")->uuid, 0, 1);
    EXPECT_LT (clone, measure() + 2.0) << "per cent of a core";
}

// Runs through the life of a clone with both profilers: made from a song without test tones, kept
// in a preset, refined, and analysed again with another gain. The steps build on each other, so
// each needs the state that the one before has left.
TEST_F (Cloning, ARecordingOfOtherMusicWillDo)
{
    const auto file = folder.getFile().getChildFile ("Song.wav");
    const auto playing = atLevel (cliptools::loadTemplate ("test.opus", rate), testtone::guitarPeak);
    alignedbuffer<float> note ((int) rate);
    const auto sine = playSine (440.0, 1.0, rate, 0.05);
    std::copy (sine.begin(), sine.end(), note.begin());
    for (const auto& [module, amplifier] : { std::pair ("Rig Mirror", "Dadov"), { "Amp Profiler", "tq47" } })
    {
        const auto original = record (amplifier, playing);
        ASSERT_TRUE (
            cliptools::writeWav (
                file, record (amplifier, atLevel (testtone::loadDemo (false, rate), testtone::guitarPeak)), rate, 24)
                .wasOk());
        CloneRig rig (rate, module);
        // Loudness is checked before there is a clone as well, so that cloning doesn't make a
        // preset jump in volume.
        EXPECT_NEAR (findLoudness (rig), usualLoudness, 1.0) << module << ", new";
        rig.clone (file, crunch);
        const double loudness = findLoudness (rig);
        EXPECT_NEAR (loudness, usualLoudness, 1.0) << module;
        EXPECT_EQ (rig.module->getParameter ("MODULE_FRIENDLY_NAME").toString(), "Song") << module;
        auto clone = playing;
        rig.play (clone);
        EXPECT_LT (compare (measureTone (original), measureTone (clone)), 1.5) << module;
        EXPECT_LT (compare (measureTouch (original), measureTouch (clone)), 1.5) << module;
        // Third octaves say little about distortion, so a single note is compared too. The
        // tolerance is wide, because the level of the harmonics changes quickly with the gain.
        auto driven = note;
        rig.play (driven);
        EXPECT_NEAR (measureDistortion (driven), measureDistortion (record (amplifier, note)), 10.0) << module;
        EXPECT_TRUE (rig.module->getMetaSubscriptions().isEmpty()) << "the loudspeaker is part of the clone";

        // A preset keeps the clone.
        juce::MemoryBlock preset;
        rig.processor.getEngine().getPresetFromEngine (preset);
        // A second rig that has never heard the recording. What it plays can only come from the
        // preset.
        CloneRig stage (rate, module);
        ASSERT_TRUE (stage.load (preset)) << module;
        auto later = playing;
        stage.play (later);
        EXPECT_LT (compare (measureTone (clone), measureTone (later)), 0.1) << module;
        EXPECT_NEAR (findLoudness (stage), loudness, 0.1) << module;

        // The same again with the gain as it is: only the tone is matched anew.
        EXPECT_EQ ((int) rig.cloner->getCircuit().getParameterRaw ("iCanRefineStatic"), 1);
        rig.cloner->getCircuit().parameterChanged ("iInitiateStaticTestRefine", 1);
        EXPECT_TRUE (rig.cloner->isAnalysing());
        EXPECT_EQ ((double) rig.module->getParameter ("MASTER_COMPENSATOR"), 1.0) << "or the comparison is too soft";
        rig.finish();
        // The passes are those of the search for the gain, so a list that stays empty shows that
        // the gain was left alone.
        EXPECT_TRUE (rig.cloner->getPasses().empty());
        EXPECT_NEAR (findLoudness (rig), loudness, 1.0) << module;

        // Whoever turns the gain and loads the recording again keeps it. Another one starts from the middle, but where
        // the gain is set by ear.
        rig.module->setParameter ("GAIN_PRIMARY", 0.7);
        // The same sound under another name. It counts as another recording, which shows that the
        // contents are not what is compared.
        const auto other = folder.getFile().getChildFile ("Other song.wav");
        ASSERT_TRUE (file.copyFileTo (other));
        // The known recording comes first, while the gain of 0.7 is still the last one set.
        // Starting is enough to see which gain the analysis begins with, so each is cancelled
        // right after.
        for (const auto& [recording, gain] :
             { std::pair (file, 0.7), { other, juce::String (module) == "Rig Mirror" ? 0.5 : 0.7 } })
        {
            rig.start (recording, crunch);
            EXPECT_EQ ((double) rig.module->getParameter ("GAIN_PRIMARY"), gain) << module;
            rig.cloner->cancelAnalysis();
        }
    }
}

/** The first profiler has to be told that a recording holds the test tones. */
TEST_F (Cloning, ARecordingOfTheTestTonesIsUnderstoodByTheFirstProfilerToo)
{
    const auto take = recordTake ("tq47+");
    const auto playing = atLevel (cliptools::loadTemplate ("test.opus", rate), testtone::guitarPeak);
    const auto original = record ("tq47+", playing);
    CloneRig rig (rate, "Amp Profiler");
    // Gives the reason why a recording was refused, or an empty text if the analysis has begun.
    const auto analyse = [&] (const juce::File& file)
    {
        juce::String problem;
        rig.cloner->analyseTestRecording (file, [&] (bool, const juce::String& reason) { problem = reason; });
        return problem;
    };
    ASSERT_EQ (analyse (take), "");
    rig.finish();
    EXPECT_EQ (rig.module->getParameter ("MODULE_FRIENDLY_NAME").toString(), "tq47+");
    auto clone = playing;
    rig.play (clone);
    EXPECT_LT (compare (measureTone (original), measureTone (clone)), 0.7);
    EXPECT_LT (compare (measureTouch (original), measureTouch (clone)), 0.5);

    const auto song = folder.getFile().getChildFile ("Song.wav");
    ASSERT_TRUE (cliptools::writeWav (song, playing, rate, 24).wasOk());
    // Music without the test tones is refused here, although the same module clones from music
    // when it isn't told that there are test tones. A refusal must not leave an analysis running
    // either.
    EXPECT_NE (analyse (song), "");
    EXPECT_FALSE (rig.cloner->isAnalysing());
}

/** Whoever quits, and hosts that save now and then. */
TEST_F (Cloning, APresetSavedDuringAnAnalysisHoldsTheCloneFromBefore)
{
    CloneRig rig (rate);
    // Loads the preset into a new rig and measures there. The rig that is analysing is muted and
    // has trial settings, so its own sound would say nothing about what was saved.
    const auto findLoudnessOfPreset = [&]
    {
        juce::MemoryBlock preset;
        rig.processor.getEngine().getPresetFromEngine (preset);
        CloneRig later (rate);
        EXPECT_TRUE (later.load (preset));
        return findLoudness (later);
    };
    const double unused = findLoudnessOfPreset();
    const auto take = recordTake ("Dadov");
    const auto cloneAndCheck = [&] (Character character, double before)
    {
        rig.module->setParameter ("GAIN_PRIMARY", 0.55);
        rig.start (take, character);
        // Waits for a first pass, so that the preset is saved when the analysis has already
        // changed the rig.
        while (rig.cloner->getPasses().empty())
            juce::MessageManager::getInstance()->runDispatchLoopUntil (5);
        // The preset must sound as it did before the analysis: like the unused module the first
        // time and like the first clone the second time.
        EXPECT_NEAR (findLoudnessOfPreset(), before, 1.0);
        EXPECT_TRUE (rig.cloner->isAnalysing()) << "it goes on";
        EXPECT_NE ((double) rig.module->getParameter ("MASTER_COMPENSATOR"), 3.2);
        rig.finish();
    };
    cloneAndCheck (crunch, unused);
    // The second round needs this finished clone as its state from before. It uses another
    // character, so that a preset with the new settings would be noticed.
    const double clone = findLoudness (rig);
    EXPECT_NEAR (findLoudnessOfPreset(), clone, 0.5);
    cloneAndCheck (clean, clone);
}

TEST_F (Cloning, WhoeverCancelsBeforeTheLoudnessIsKnownHasTheOldCloneBack)
{
    const auto take = recordTake ("Dadov");
    CloneRig rig (rate);
    const double unused = findLoudness (rig);
    // Goes one step on, past the test recording, and cancels where the loudness is asked for. By
    // then more has changed than just after the start, and all of it has to be undone.
    const auto cancel = [&]
    {
        rig.start (take, crunch);
        rig.cloner->getCircuit().parameterChanged ("actprofiler_test_software", "Next");
        EXPECT_TRUE (rig.cloner->isAnalysing());
        rig.cloner->getCircuit().parameterChanged ("actprofiler_loudness_software", "Cancel");
        EXPECT_FALSE (rig.cloner->isAnalysing());
    };
    cancel();
    EXPECT_NEAR (findLoudness (rig), unused, 0.1);
    // The same again with a clone in place. The first round only shows that the rig returns to its
    // unused state.
    rig.clone (take, crunch);
    const double clone = findLoudness (rig);
    cancel();
    EXPECT_NEAR (findLoudness (rig), clone, 0.1);
}

// Saving reads the knobs and the sound in two steps. A second thread saves while this one finishes
// the clone in between, and the lock has to keep the change out until both are read.
TEST_F (Cloning, APresetSavedWhileACloneIsFinishedHoldsKnobsAndSoundOfTheSameOne)
{
    CloneRig rig (rate);
    rig.start (recordTake ("Dadov"), crunch);
    // The clone's sound is computed by now, but it isn't handed over before the last "Next" below.
    while (!rig.cloner->getCircuit().hasState())
        juce::MessageManager::getInstance()->runDispatchLoopUntil (5);

    rig.cloner->getCircuit().parameterChanged ("actprofiler_loudness_software", "Next");

    juce::WaitableEvent hasReadKnobs;
    juce::MemoryBlock sound;
    std::thread host (
        [&]
        {
            const juce::ScopedLock sl (rig.processor.getEngine().getLocks().analysis); // like all who save
            rig.module->getStateTree ({});
            hasReadKnobs.signal();
            juce::Thread::sleep (300); // long enough for a change that doesn't wait
            rig.module->saveCircuitStates (sound);
        });
    // Without this the clone could be finished before the other thread holds the lock, and the
    // test would show nothing.
    hasReadKnobs.wait();
    rig.cloner->getCircuit().parameterChanged ("actprofiler_demo_software", "Next");
    // Only after this may this thread read the sound that the other one has written.
    host.join();
    EXPECT_TRUE (sound.isEmpty()) << "the knobs are from before there was a clone";
    // Saved again to show that the change was only put off: now the clone is there.
    rig.module->saveCircuitStates (sound);
    EXPECT_FALSE (sound.isEmpty());
}

// Clones three files in one go. One name is taken, one has a character that is replaced in the
// file name, and one file has no sound; none of them may stop the others.
TEST_F (Cloning, EveryRecordingOfABatchBecomesAPresetOfItsModule)
{
    const auto data = folder.getFile().getChildFile ("data");
    ASSERT_TRUE (data.createDirectory().wasOk());
    // Links the entries of the real data folder, one level deep, instead of copying them. It has
    // to come before setSharedFolder, after which getSharedFolder would give the new folder.
    for (const auto& entry :
         juce::RangedDirectoryIterator (getSharedFolder(), false, "*", juce::File::findFilesAndDirectories))
        entry.getFile().createSymbolicLink (data.getChildFile (entry.getFile().getFileName()), true);
    setSharedFolder (data);

    juce::StringArray recordings;
    for (const auto* name : { "Attic", "No sound", "C:Cellar" })
    {
        const auto file = folder.getFile().getChildFile (name + juce::String (".wav"));
        ASSERT_TRUE (juce::String (name) == "No sound"
                         ? file.replaceWithText ("?")
                         : cliptools::writeWav (file, cliptools::loadTemplate ("test.opus", rate), rate, 24).wasOk());
        recordings.add (file.getFullPathName());
    }
    const auto presets = data.getChildFile ("module presets/Rig Mirror");
    // An empty preset that stands for one of the player's own. The clone has to move aside to
    // "Attic(2)", and the size of 0 shows later that nothing was written here.
    ASSERT_TRUE (presets.getChildFile ("Attic.k4module").create().wasOk());

    const MessageCollector told;
    CloneRig rig (rate);
    const auto cloneAll = [&]
    {
        rig.module->setParameter ("CHARACTER", clean);
        // The callback must not report a failure, even though one of the recordings is unusable:
        // that one is told by message, and the batch goes on.
        rig.cloner->analyseClips (recordings, [] (bool isRunning, const juce::String&) { EXPECT_TRUE (isRunning); });
        rig.finish();
    };
    cloneAll();
    // The size tells a preset with a clone in it from one that holds just a few settings.
    for (const auto* name : { "Attic(2)", "C-Cellar" })
        EXPECT_GT (presets.getChildFile (name).withFileExtension ("k4module").getSize(), 10000) << name;
    EXPECT_EQ (presets.getChildFile ("Attic.k4module").getSize(), 0) << "the player's own";
    EXPECT_EQ (told.texts.size(), 2) << "of the one without a sound, and where the others are";

    // Where nothing can be saved, the player hears of each clone that is lost.
    ASSERT_TRUE (presets.deleteRecursively() && presets.create().wasOk());
    // There is now a plain file where the folder for the presets would be, so none can be created
    // inside. The messages are searched in all that have come, the two from the first run
    // included.
    cloneAll();
    for (const auto* name : { "Attic.wav", "C:Cellar.wav" })
        EXPECT_TRUE (told.texts.joinIntoString ("\n").contains (juce::String ("The clone of ") + name)) << name;
}

// Makes the profile of a bright instrument from the test recording itself, with its treble raised.
// The circuit has to arrive at the same sound from the plain recording and the profile alone.
TEST_F (Cloning, TheTestRecordingSoundsLikeThePlayersInstrument)
{
    // A data folder with the profile of an instrument that is brighter than ours
    const auto data = folder.getFile().getChildFile ("data");
    // These files are copied, so the profile and the filtered recording end up in a folder that is
    // deleted after the test.
    for (const auto* path : { "K5_act.xml", "profiles/coract_templates/test.opus" })
    {
        ASSERT_TRUE (data.getChildFile (path).getParentDirectory().createDirectory().wasOk());
        ASSERT_TRUE (getSharedFile (path).copyFileTo (data.getChildFile (path)));
    }
    setSharedFolder (data);
    const auto plain = cliptools::loadTemplate ("test.opus", rate);
    auto bright = plain;
    genfilter<float> shelf;
    shelf.applySpec (rate, "t=hs f=1200 q=0.5 db=9", 1.0);
    for (auto& x : bright)
        x = shelf.processSample (x, 0);
    frequencyprofile profile ("input_options", rate, 10.0, -100.0);
    for (const float x : atLevel (bright, 1.0f))
        profile.addSample (x);
    profile.loadFromFile (1.0, true);
    const auto saved = data.getChildFile ("profiles/input_options/Bright.actprofile");
    ASSERT_TRUE (saved.getParentDirectory().createDirectory().wasOk());
    ASSERT_TRUE (writeActProfile (saved, rate, profile.getSpectrum()).wasOk());

    CircuitSetup setup;
    setup.typeName = "act_profiler_v3";
    const auto circuit = createCircuitFloat (setup);
    // Sets the name first and then switches the profile on, as the circuit may act on either
    // change.
    const auto choose = [&] (const char* name)
    {
        for (const auto& [parameter, value] :
             { std::pair ("cGuitarProfile", juce::var (name)), { "bUsesGuitarProfile", juce::var (1) } })
        {
            circuit->declareParameter (parameter, value, true);
            circuit->parameterChanged (parameter, value);
        }
    };
    choose ("Bright");
    // The circuit leaves the filtered recording next to the template, with the name of the profile
    // as part of the file name.
    const auto filtered =
        cliptools::loadClipMono (cliptools::getTemplateFile ("test.opus.Bright.wav").getFullPathName(), rate);
    EXPECT_LT (compare (measureTone (bright), measureTone (filtered)), 1.0);
    // Without this a circuit that does nothing would only have to be near enough to the bright
    // version. The result has to be clearly away from the plain one too.
    EXPECT_GT (compare (measureTone (plain), measureTone (filtered)), 2.0);
    EXPECT_TRUE (readOptionFlag ("ActComboPersistentProfileUse", false)) << "for the next profiler";

    // The first would lead to the existing profile if it were just joined to the folder, and still
    // it is refused: a name may not contain a path. There is no profile called "Sold". Each choice
    // ends as an empty name.
    for (const auto* unusable : { "../input_options/Bright", "Sold", "<none>" })
    {
        choose (unusable);
        EXPECT_EQ (circuit->getParameterRaw ("cGuitarProfile").toString(), "") << unusable;
    }
}

// Takes an analysis through its possible ends: a file without sound, a cancellation, another
// sample rate, no sound card and no templates. After each, the player must be able to play on.
TEST_F (Cloning, TheRigSoundsAgainHoweverAnAnalysisEnds)
{
    CloneRig rig (rate);
    // An analysis mutes the output and takes its input from the test recording instead of the
    // player. All three settings have to be back, not just the analysis over.
    const auto isLive = [&]
    {
        return !rig.cloner->isAnalysing() && (double) rig.module->getParameter ("MODULE_OUTPUT_GAIN") == 1.0 &&
               (int) rig.module->getParameter ("MODULE_INPUT_EXTERNAL") == 1 &&
               (int) rig.module->getParameter ("ACT_INPUT_EXTERNAL") == 0;
    };
    EXPECT_TRUE (isLive());

    const auto noSound = folder.getFile().getChildFile ("noise.wav");
    ASSERT_TRUE (noSound.create().wasOk());
    EXPECT_THROW (rig.start (noSound, crunch), CloneError);
    EXPECT_TRUE (isLive());

    const auto take = recordTake ("Jackdaw 15");
    rig.module->setParameter ("GAIN_PRIMARY", 0.9);
    const auto level = rig.module->getParameter ("MASTER_COMPENSATOR");
    rig.start (take, crunch);
    EXPECT_TRUE (rig.cloner->isAnalysing());
    EXPECT_EQ ((double) rig.module->getParameter ("MODULE_OUTPUT_GAIN"), 0.0);
    // A pass has to be done before the cancellation, since the gain is moved for it. Otherwise
    // there would be nothing to restore and the checks below would pass by themselves.
    while (rig.cloner->getPasses().empty())
        juce::MessageManager::getInstance()->runDispatchLoopUntil (5);
    EXPECT_NE ((double) rig.module->getParameter ("GAIN_PRIMARY"), 0.9);
    rig.cloner->cancelAnalysis();
    EXPECT_TRUE (isLive());
    EXPECT_EQ ((double) rig.module->getParameter ("GAIN_PRIMARY"), 0.9) << "an older clone sounds as it did";
    EXPECT_EQ (rig.module->getParameter ("MASTER_COMPENSATOR"), level);
    EXPECT_EQ ((double) rig.cloner->getCircuit().getParameterRaw ("fZpeakHz"), 115.0);

    // What was recorded so far is of no use at another sample rate.
    rig.start (take, crunch);
    rig.processor.prepareToPlay (44100.0, 512);
    // Nobody cancels here: the analysis has to notice the new sample rate and end by itself,
    // without leaving half a clone behind.
    while (rig.cloner->isAnalysing())
        juce::MessageManager::getInstance()->runDispatchLoopUntil (5);
    EXPECT_TRUE (isLive());
    EXPECT_FALSE (rig.cloner->getCircuit().hasState());
    // Back to the usual rate, so that the cases below fail for their own reasons.
    rig.processor.prepareToPlay (rate, 512);

    // Without a sound card nobody could play the test recording, and without templates there is none.
    rig.processor.releaseResources();
    EXPECT_THROW (rig.start (take, crunch), CloneError);
    EXPECT_TRUE (isLive());
    rig.processor.prepareToPlay (rate, 512);
    // This folder holds the recordings but no templates. It comes last, because no analysis can
    // start from here on.
    setSharedFolder (folder.getFile());
    EXPECT_THROW (rig.start (take, crunch), CloneError);
    EXPECT_TRUE (isLive());
}
