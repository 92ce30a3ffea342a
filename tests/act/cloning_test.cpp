// What cloning finds out about recordings, and what it makes of it.

#include "act/act_profiler.h"
#include "act/clipmarkers.h"
#include "act/cliptools.h"
#include "act/registration.h"
#include "act/sectionanalysis.h"
#include "act/testtone.h"
#include "circuit/circuitregistry.h"
#include "common/smallrandom.h"
#include "storage/sharedfolder.h"

#include <gtest/gtest.h>
#include <numbers>

namespace
{
// A sine that starts at phase zero, with its length rounded down to whole samples.
alignedbuffer<float> makeTone (double hz, double seconds, float peak)
{
    alignedbuffer<float> tone ((int) (seconds * testtone::sampleRate));
    for (int i = 0; i < tone.length(); ++i)
        tone[i] = peak * (float) std::sin (2.0 * std::numbers::pi * hz * i / testtone::sampleRate);
    return tone;
}

/** Five markers with silence and three passages between them. */
alignedbuffer<float> makeTestRecording (std::initializer_list<double> markers)
{
    // In the order of the sections the search reports: silence for the noise, then the wobble, the
    // response and the longer demonstration.
    const alignedbuffer<float> passages[] = { alignedbuffer<float> (144000), makeTone (200, 4, 0.5f),
                                              makeTone (200, 4, 0.5f), makeTone (200, 6, 0.5f) };
    alignedbuffer<float> clip;
    size_t next = 0;
    for (const double hz : markers)
    {
        cliptools::append (clip, testtone::makeMarkerTone (hz));
        // There is one marker more than there are passages, so nothing follows the fifth.
        if (next < std::size (passages))
            cliptools::append (clip, passages[next++]);
    }
    return clip;
}
} // namespace

// One clean recording is the starting point, and each variation changes one thing about it. The
// variations that should still work must find the passages, mostly at the very same place, and the
// others must give no result at all.
TEST (ClipMarkers, SeparateThePassagesOfATestRecording)
{
    auto clip = makeTestRecording ({ 1100, 1500, 1900, 2700, 2300 });
    const auto found = findClipMarkers (clip, testtone::sampleRate);
    ASSERT_TRUE (found);
    // Both numbers are whole multiples of 4096, 19 and 44 of them.
    EXPECT_EQ (found->noise.start, 77824);
    EXPECT_EQ (found->noise.length, 180224);
    // Each section is expected to be about 48000 samples longer than its tone, with a tolerance of
    // 16384.
    for (const auto& [section, seconds] :
         { std::pair (found->wobble, 4.0), { found->response, 4.0 }, { found->demo, 6.0 } })
        EXPECT_NEAR (section.length, seconds * testtone::sampleRate + 48000, 4 * 4096);

    // A demonstration that holds the tone of a marker for longer than the marker
    auto held = clip;
    const auto note = makeTone (1100, 1.4, 0.06f), bass = makeTone (300, 1.4, 0.5f);
    // The mix replaces the demonstration's own tone from 48000 samples into the section. The 1100
    // Hz of the first marker is in it, but far below the bass.
    for (int i = 0; i < note.length(); ++i)
        held[found->demo.start + 48000 + i] = note[i] + bass[i];
    const auto foundAgain = findClipMarkers (held, testtone::sampleRate);
    ASSERT_TRUE (foundAgain);
    EXPECT_EQ (foundAgain->noise.start, 77824);

    // An amplifier that distorts and has few mids: the octaves are as loud as the markers
    auto scooped = clip;
    // For a sine of height 1, the absolute value holds about 0.42 at the octave, against the 0.4
    // that is left of the tone itself.
    for (auto& x : scooped)
        x = 0.4f * x + std::abs (x);
    const auto foundBelow = findClipMarkers (scooped, testtone::sampleRate);
    ASSERT_TRUE (foundBelow);
    EXPECT_EQ (foundBelow->noise.start, 77824);

    // A recorder that starts late and ends early, within the markers, and two that miss one
    const auto trimmed = cliptools::cut (clip, 36000, clip.length() - 72000);
    EXPECT_TRUE (findClipMarkers (trimmed, testtone::sampleRate));
    for (const auto& incomplete :
         { cliptools::cut (clip, 200000, clip.length()), cliptools::cut (clip, 0, clip.length() - 96000) })
    {
        EXPECT_FALSE (findClipMarkers (incomplete, testtone::sampleRate));
        // The count still reports the four markers that are left, although the search gives
        // nothing.
        EXPECT_EQ (countClipMarkers (incomplete, testtone::sampleRate), 4);
    }

    // The right five tones with the last two exchanged: their order counts as well.
    const auto swapped = makeTestRecording ({ 1100, 1500, 1900, 2300, 2700 });
    EXPECT_FALSE (findClipMarkers (swapped, testtone::sampleRate));
    // Nothing at all, plain silence, and a single tone at the first marker's frequency that never
    // stops.
    for (const auto& other : { alignedbuffer<float>(), alignedbuffer<float> (480000), makeTone (1100, 10, 0.5f) })
        EXPECT_FALSE (findClipMarkers (other, testtone::sampleRate));
}

// Every knob starts at 0.5, and the gain factor is split into one factor per knob according to the
// weights.
TEST (KnobFitting, SharesTheGainAmongTheKnobs)
{
    using namespace knobfitting;
    const Knobs middle{ 0.5, 0.5, 0.5 };
    struct Case
    {
        Rules rule;
        int channel;
        double factor;
        Knobs weights, expected;
    };
    // In the first row the weights 1 and 0.5 split the factor 2 into 2^(2/3) and 2^(1/3), which
    // gives 0.794 and 0.630. In the fourth, 8 is 2 * 2 * 2, so each knob goes from 0.5 to 1.0. In
    // the fifth the primary knob ends at 1.0 and the other two move although their weight is 0. In
    // the last, a plain product would be 0.0005, but the knob stops at 0.005.
    const Case cases[] = {
        { Rules::first, 1, 2.0, { 1.0, 0.0, 0.5 }, { 0.794, 0.5, 0.630 } },
        { Rules::third, 1, 2.0, { 1.0, 0.0, 0.5 }, { 0.794, 0.5, 0.515 } },
        { Rules::first, 0, 2.0, { 0.0, 0.0, 0.0 }, { 0.707, 0.5, 0.707 } }, // no weights: all take part
        { Rules::first, 2, 8.0, { 1.0, 1.0, 1.0 }, { 1.0, 1.0, 1.0 } },
        { Rules::third, 3, 8.0, { 1.0, 0.0, 0.0 }, { 1.0, 0.841, 0.545 } },
        { Rules::first, 4, 8.0, { 1.0, 1.0, 1.0 }, { 0.5, 0.5, 0.5 } }, // a channel without a rule
        { Rules::third, 5, 0.001, { 1.0, 0.0, 0.0 }, { 0.005, 0.5, 0.5 } },
    };
    for (const auto& c : cases)
    {
        const auto turned = turn (middle, shareFactor (c.rule, c.channel, c.factor, c.weights));
        EXPECT_NEAR (turned.primary, c.expected.primary, 0.001) << c.channel;
        EXPECT_NEAR (turned.secondary, c.expected.secondary, 0.001) << c.channel;
        EXPECT_NEAR (turned.master, c.expected.master, 0.001) << c.channel;
    }

    // Halfway is meant in ratios: the root of 0.2 * 0.8 is 0.4 and the root of 0.5 * 0.125 is
    // 0.25. A plain average would give 0.5 and 0.3125.
    const auto between = findBetween ({ 0.2, 0.5, 0.5 }, { 0.8, 0.5, 0.125 }, 0.5);
    EXPECT_NEAR (between.primary, 0.4, 0.001);
    EXPECT_NEAR (between.secondary, 0.5, 0.001);
    EXPECT_NEAR (between.master, 0.25, 0.001);
}

// Compares recordings of the same playing through a simulated amplifier. Only the drive may change
// the result, not the delay, tone, level, polarity or a little hiss.
TEST (Dynamics, TellHowHardAnAmplifierIsDriven)
{
    // Notes that die away, some harder than others
    alignedbuffer<float> played (6 * 48000);
    SmallRandom random;
    for (int i = 0; i < played.length(); ++i)
    {
        // Each note lasts 48000 samples, and every second one has 0.3 of the force. Within a note
        // the level falls to e^-3, about 0.05.
        const float force = i / 48000 % 2 == 0 ? 1.0f : 0.3f;
        played[i] = force * std::exp (-3.0f * (float) (i % 48000) / 48000.0f) *
                    (float) (random.next() * 2.0 / SmallRandom::largest - 1.0);
    }
    // All hiss continues the one random sequence, so the hiss in a recording and the sample of it
    // given to the analysis are not the same samples.
    const auto makeHiss = [&] (int length, float level)
    {
        alignedbuffer<float> hiss (length);
        for (auto& x : hiss)
            x = level * (float) (random.next() * 2.0 / SmallRandom::largest - 1.0);
        return hiss;
    };
    /** A recorder was started that much earlier, the microphone may be dull or turned over, and the amplifier may hiss.
     */
    const auto record = [&] (float drive, int early, float dullness = 0.0f, float level = 1.0f, float hiss = 0.0f)
    {
        // The extra 24000 samples leave room for the shift, so "early" must not exceed that. The
        // largest used below is 20000.
        auto sound = makeHiss (played.length() + 24000, hiss);
        float last = 0.0f;
        // A simple low-pass: with a dullness of 0 "last" follows the signal at once, with 0.7 it
        // covers only 0.3 of the distance per sample. A negative level turns the signal over.
        for (int i = 0; i < played.length(); ++i)
            sound[early + i] += last += (1.0f - dullness) * (level * std::tanh (drive * played[i]) - last);
        return sectionanalysis (played, sound, testtone::sampleRate, makeHiss (48000, hiss));
    };
    // At a drive of 0.5 peaks of 1 and 0.3 become about 0.46 and 0.15, still three to one. At 5
    // they become about 1.0 and 0.91, so the difference between notes is almost gone.
    const auto soft = record (0.5f, 0), hard = record (5.0f, 100);
    EXPECT_GT (soft.compareDynamics (hard), 1.3);
    EXPECT_LT (hard.compareDynamics (soft), 1 / 1.3);
    // Shifted, dull, turned over and at a fifth of the level, the recording must still match the
    // reference, which has a shift of 100 itself.
    for (const int early : { 1, 1500, 3553, 20000 })
        EXPECT_NEAR (record (5.0f, early, 0.7f, -0.2f).compareDynamics (hard), 1.0, 0.03) << early;
    EXPECT_NEAR (record (0.5f, 0, 0.0f, 1.0f, 0.02f).compareDynamics (soft), 1.0, 0.01) << "with hiss";

    // A silent or empty recording has no dynamics to compare. The answer is NaN, which is false in
    // every ordering comparison, so callers have to ask for it.
    EXPECT_TRUE (std::isnan (soft.compareDynamics (record (5.0f, 0, 0.0f, 0.0f))));
    const alignedbuffer<float> nothing;
    EXPECT_TRUE (std::isnan (soft.compareDynamics (sectionanalysis (played, nothing, testtone::sampleRate))));
}

// Runs for both profiler types: a good state must survive loading and saving unchanged and be
// audible, while states with a bad rate or size must leave the circuit without one.
TEST (Profiler, KeepsACloneButNoDamagedOne)
{
    // The circuits below are created from nothing but their type's name, so the types have to be
    // registered first.
    registerEveryCircuitType();
    const juce::TemporaryFile folder;
    // juce::TemporaryFile only chooses a path, so the folder has to be created.
    folder.getFile().createDirectory();
    setSharedFolder (folder.getFile());
    for (const auto* type : { "act_profiler", "act_profiler_v3" })
    {
        const auto restore = [type] (const juce::MemoryBlock& state, const juce::var& rate)
        {
            CircuitSetup setup;
            setup.typeName = type;
            setup.parameters = juce::ValueTree ("circuit");
            auto circuit = createCircuitFloat (setup);
            // The rate belongs to the stored state but travels beside it as a parameter, so each
            // call can pair good bytes with a bad rate.
            circuit->declareParameter ("StoredIRSR", rate, true);
            circuit->setState (state);
            circuit->sampleRate = 48000.0;
            circuit->applyParameters();
            circuit->initFromParameters();
            return circuit;
        };

        // Four floats make 16 bytes, so the 15 bytes used further down end in the middle of the
        // last one.
        const float impulse[] = { 0.5f, 0.25f, 0.0f, 0.125f };
        const juce::MemoryBlock good (impulse, sizeof (impulse));
        const auto restored = restore (good, 48000.0);
        ASSERT_TRUE (restored->hasState()) << type;
        EXPECT_EQ ((int) restored->getParameterRaw ("ACT_IS_ENABLED_AND_RUNNING"), 1);
        juce::MemoryBlock saved;
        restored->getState (saved);
        EXPECT_EQ (saved, good) << type;

        // The left side of the input is silent, so what comes out on the left must stem from the
        // right. The pin keeps a pointer, so the pair has to live as long as the circuit plays.
        const SamplePair onTheRight{ 0, 0.5f };
        restored->getInputPin (0).source = &onTheRight;
        const auto play = restored->getProcessRoutine (false);
        // A tenth of a second at 48000, with a steady input, before the output is looked at.
        for (int i = 0; i < 4800; ++i)
            play();
        EXPECT_GT (std::abs (restored->getOutputPin (0).sample.left), 0.1f) << type << " loses one side";

        // Refused are a rate of zero, no rate, a size that isn't whole floats, and 480001 floats,
        // one more than ten seconds at 48000.
        EXPECT_FALSE (restore (good, 0)->hasState());
        EXPECT_FALSE (restore (good, juce::var())->hasState());
        EXPECT_FALSE (restore (juce::MemoryBlock (impulse, 15), 48000.0)->hasState());
        EXPECT_FALSE (restore (juce::MemoryBlock (4 * 480001, true), 48000.0)->hasState());
    }
}
