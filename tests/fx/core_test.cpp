// What every digital pedal gets from its frame.

#include "fx/fxcorecircuit.h"
#include "fx/fxtemposync.h"
#include "fx/fxtests.h"

namespace
{
/** Answers what its knobs say. */
template <typename T>
class Probe final : public FxMonoCore<T>
{
public:
    // Every reset is counted and nothing else happens, since the probe keeps no sound between
    // samples.
    void reset() override { ++resets; }

    int designs = 0, resets = 0;
    FxSetting<T> level{ *this, "fLevel", 0.5, fxGlide }, delay{ *this, "fDelay", 300 }, syncOn{ *this, "iSync", 0 },
        noteLength{ *this, "iSyncIndex", 10 }, tempo{ *this, "fTempo", 120 };
    // Works out the delay in milliseconds from the note length and the tempo, kept within 32 and
    // 1520.
    FxTempoSync<T> sync{ *this, delay, { syncOn, noteLength, tempo }, FxTempoSync<T>::milliseconds, 32, 1520 };

private:
    void prepare() override {}
    void design() override { ++designs; }
    T process (T x) override { return x * level.get(); }
};

/** Counts the samples of each side. */
struct Counter
{
    int samples = 0;
};

template <typename T>
class TwinProbe final : public FxTwinCore<T, Counter>
{
public:
    void reset() override { this->sides[0] = this->sides[1] = {}; }

private:
    void prepare() override {}
    void design() override {}
    // Answers how many samples this side has heard, the present one included, so an output shows
    // directly whether a side missed any.
    T process (T, Counter& side) override { return T (++side.samples); }
};

// Hands over the template itself, so the probe can be built in either precision;
// registerFloatProbe below fixes it to float even where the circuit runs in double.
void registerProbe (circuitTypeRegistry& registry) { addFxCircuit<Probe> (registry, "probe", {}); }
void registerFloatProbe (circuitTypeRegistry& registry) { addFxCircuit<Probe<float>> (registry, "probe", {}); }
} // namespace

TEST (FxCore, KnobsArriveSmoothlyButAreThereAfterAPreparation)
{
    Probe<float> core;
    core.setSampleRate (44100);
    // The name is spelled unlike the declared "fLevel" on purpose: upper and lower case must not
    // matter.
    core.setParameter ("FLEVEL", 1);
    EXPECT_EQ (core.processSample (1), 1) << "taken at once after a preparation";

    const int designs = core.designs;
    core.setParameter ("fLevel", 1);
    for (int i = 0; i < 100; ++i)
        core.processSample (1);
    EXPECT_EQ (core.designs, designs) << "the same value changes nothing";

    core.setParameter ("fLevel", 0);
    float last = 1;
    int steps = 0;
    // 1378 samples are about 31 ms at 44100 Hz, so the loop gives the glide roughly 125 ms. By
    // then the level must be exactly 0, not merely close, and it must have got there in more than
    // 1000 small steps.
    for (int i = 0; i < 4 * 1378; ++i)
    {
        const float now = core.processSample (1);
        EXPECT_LE (last - now, 0.006f);
        steps += now != last;
        last = now;
    }
    EXPECT_EQ (last, 0);
    EXPECT_GT (steps, 1000);
}

TEST (FxCore, TempoDecidesWhileSynced)
{
    Probe<double> core;
    core.setSampleRate (44100);
    const auto getDelay = [&] (std::initializer_list<std::pair<const char*, double>> settings)
    {
        for (const auto& [name, value] : settings)
            core.setParameter (name, value);
        // A few samples have to run after the knobs are turned, so that the core can take up the
        // new values before the delay is read.
        for (int i = 0; i < 4; ++i)
            core.processSample (0);
        return core.delay.get();
    };
    // At 120 beats a minute a beat lasts 60000 / 120 = 500 ms, so note length 10 is one beat.
    EXPECT_EQ (getDelay ({ { "iSync", 1 } }), 500);
    // The next two lines reach the limits: the slow tempo ends at 1520 and the fast one at 32,
    // whatever the note would really last.
    EXPECT_EQ (getDelay ({ { "fTempo", 30 }, { "iSyncIndex", 16 } }), 1520);
    EXPECT_EQ (getDelay ({ { "fTempo", 300 }, { "iSyncIndex", 0 } }), 32);
    // Indexes outside 0 to 16 count as four beats: at 300 beats a minute that is 4 * 200 = 800 ms.
    // 1e30 wouldn't even fit into an integer.
    for (const double index : { -1.0, 17.0, 1e30 })
        EXPECT_EQ (getDelay ({ { "iSyncIndex", index } }), 800);
    // A tempo of 0 gives the longest delay instead of an infinite one.
    EXPECT_EQ (getDelay ({ { "fTempo", 0 } }), 1520);
    // While synced, the knob's own value is kept but not heard; it shows once the sync is off.
    EXPECT_EQ (getDelay ({ { "fDelay", 400 } }), 1520);
    EXPECT_EQ (getDelay ({ { "iSync", 0 } }), 400);
}

TEST (FxCore, SomeKnobsTakeOverFromTheTempo)
{
    Probe<float> core;
    FxSetting<float> speed{ core, "fSpeed", 4 };
    const FxTempoSync<float> sync{ core,
                                   speed,
                                   { core.syncOn, core.noteLength, core.tempo },
                                   FxTempoSync<float>::hertz,
                                   0.1f,
                                   10,
                                   FxTempoSync<float>::takesOver };
    core.setSampleRate (44100);
    const auto getSpeed = [&] (const char* name, float value)
    {
        core.setParameter (name, value);
        for (int i = 0; i < 4; ++i)
            core.processSample (0);
        return speed.get();
    };
    EXPECT_NEAR (getSpeed ("iSync", 1), 2, 1e-5);
    // With takesOver the knob turned last wins, even though the sync is still on. Other knobs
    // leave that alone, and a new tempo takes the speed back: 60 beats a minute are 1 Hz.
    EXPECT_EQ (getSpeed ("fSpeed", 5), 5);
    EXPECT_EQ (getSpeed ("fLevel", 1), 5);
    EXPECT_NEAR (getSpeed ("fTempo", 60), 1, 1e-5);
    EXPECT_EQ (getSpeed ("iSync", 0), 5);
}

TEST (FxCore, KindsAreTheLowestByte)
{
    // Fractions are cut off before the lowest byte is taken, so -1 becomes 255 and 256 becomes 0.
    // 1e300 fits into no integer and has to give 0.
    const std::pair<double, int> kinds[] = { { 2.9, 2 }, { -0.5, 0 }, { -1, 255 }, { 256, 0 }, { 1e300, 0 } };
    for (const auto& [value, kind] : kinds)
        EXPECT_EQ (fxKind (value), kind) << value;
}

TEST (FxCore, TheRightSideCatchesUpAfterMono)
{
    TwinProbe<float> core;
    core.setSampleRate (44100);
    for (int i = 0; i < 10; ++i)
        core.processSample (0);
    float left = 0, right = 0;
    // Ten mono samples came before, so this is the eleventh for both sides. A right side that had
    // missed them would answer 1.
    core.processStereo (left, right);
    EXPECT_EQ (left, 11);
    EXPECT_EQ (right, 11);
}

TEST (FxCoreCircuit, TakesTransformedValuesAndIgnoresWildOnes)
{
    for (const auto registerIt : { registerProbe, registerFloatProbe })
    {
        FxPlayer player (registerIt, "probe", 48000, FxPlayer::doubles);
        player.getCircuit().setParameterTransformation ("fLevel", "2*x", true);
        const float one = 1;
        // A share of 0.0001 of 10000 samples is just the last one, long after the level has
        // stopped gliding.
        const auto getLevel = [&] { return getEnd (player.play (std::vector<float> (10000, one)), 0.0001)[0]; };
        // The knob's 0.25 is doubled by the transformation to 0.5. A name that is no parameter has
        // to be turned down with false.
        EXPECT_EQ (player.set ("fLevel", 0.25).getCircuit().parameterChanged ("circuitname", 3), false);
        EXPECT_EQ (getLevel(), 0.5f);
        if (registerIt == registerFloatProbe)
        {
            // No float can hold this value, so the float core keeps the level it had.
            player.set ("fLevel", 1e300);
            EXPECT_EQ (getLevel(), 0.5f);
        }
    }
}

TEST (FxCoreCircuit, RecoversFromWhatIsNoNumber)
{
    FxPlayer player (registerProbe, "probe", 48000);
    const float bad = std::numeric_limits<float>::quiet_NaN();
    // Bad input gives silence, and the very next good sample must come out at the default level of
    // 0.5, with nothing left over from before.
    EXPECT_EQ (player.play (std::vector<float> (3, bad)), std::vector<float> (3, 0.0f));
    EXPECT_EQ (player.play (std::vector<float> (3, 1.0f)), std::vector<float> (3, 0.5f));
}
