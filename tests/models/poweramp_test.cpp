/*
 * Runs a power stage and its supply as a closed loop and checks voltages, sag, hum, recovery and
 * loudness. PowerAmp puts both into one module, feeds the supply's two voltages to the stage and
 * the stage's output back to the supply, then prepares them. Its play method steps stage and
 * supply sample by sample, while drain loads a supply whose stage doesn't play. Sag carries over
 * from one run to the next until prepareStages is called, and a newly declared parameter needs
 * that call too.
 */
#include "models/poweramp/powersupply.h"
#include "models/stagefamilies.h"
#include "spice/simulator/simulatorentry.h"
#include "spice/stages.h"

#include <cmath>

namespace
{
/** The types' sheets, which circuits take their definition from. */
void addSheets()
{
    // The registry is a local and gone after the first call; what counts is what registration
    // leaves outside it. The static lets each PowerAmp call this while the sheets are added once.
    static const bool once = []
    {
        circuitTypeRegistry registry;
        registerPowerStageCircuits (registry);
        registerPowerSupplyCircuits (registry);
        return true;
    }();
    juce::ignoreUnused (once);
}

/** A power stage and its supply, wired as in an amplifier. */
template <typename T>
struct PowerAmp : StageModule
{
    standard_powersupply<T>* supply = nullptr;
    spicecircuit<T>* stage = nullptr;
    // The stage's pins point at these two members, so a PowerAmp has to stay where it was built.
    SamplePair phase, inverse; // what the phase splitter sends

    PowerAmp (const juce::String& supplyType, const juce::String& stageType, bool supplyFirst = true)
    {
        addSheets();
        // Just one of the two conditions holds, so the supply is added once, before or after the
        // stage.
        if (supplyFirst)
            supply = &add<standard_powersupply<T>> (supplyType);
        stage = &add<spicecircuit<T>> (stageType);
        if (!supplyFirst)
            supply = &add<standard_powersupply<T>> (supplyType);

        connect (*supply, "VHT", *stage, "HT");
        connect (*supply, "VHT2", *stage, "HT2");
        connect (*stage, "OutA", *supply, "Drain");
        stage->getInputPin (0).source = &phase;
        stage->getInputPin (3).source = &inverse;
        prepareStages();
    }

    // What is left of the voltage, not what is lost: 0.88 means that 12 % goes under load, and 1
    // that nothing does.
    double getDrop() { return supply->getOutputProperty (0, "Vdrop"); }
    const SamplePair& plates() { return supply->getOutputPin (0).sample; }

    /** Plays a sine and returns the peak of the last tenth. */
    double play (double amplitude, double seconds, double hz = 110, double oppositePhase = -1)
    {
        const auto playStage = stage->getProcessRoutine (true), playSupply = supply->getProcessRoutine (true);
        const int samples = int (seconds * 48000);
        double peak = 0;
        // The sine restarts with each call, but the circuits keep their state. The stage goes
        // first, so the supply answers the output of the same sample.
        for (int i = 0; i < samples; ++i)
        {
            const double x = amplitude * std::sin (juce::MathConstants<double>::twoPi * hz * i / 48000);
            phase.set (x);
            inverse.set (oppositePhase * x);
            playStage();
            playSupply();
            // In 0.1 s there are 4800 samples, and the peak is taken from 4320 on. These 480
            // samples are just over one period of 110 Hz (436), so they include a crest.
            if (i >= samples * 9 / 10)
                peak = std::max (peak, std::abs (double (stage->getOutputPin (0).sample.left)));
        }
        return peak;
    }
};

/** Draws an even load from a supply alone. */
template <typename T>
void drain (standard_powersupply<T>& supply, float load, int samples)
{
    const SamplePair signal{ load, load };
    supply.getInputPin (0).source = &signal;
    for (int i = 0; i < samples; ++i)
        supply.processMono();
}
} // namespace

TEST (PowerSupply, FeedsItsNodes)
{
    addSheets();
    StageModule module;
    auto& supply = module.add<standard_powersupply<double>> ("powersupply_tq47");
    int output = 0;
    // The list follows the numbers of the outputs. The macro evaluates output++ once, so each
    // voltage meets its own node.
    for (const double volts : { 507.57, 495.37, 453.87, 319.63, 290.57 })
        EXPECT_NEAR (double (supply.getOutputProperty (output++, "V")), volts, 0.01);
}

TEST (PowerSupply, KnowsWhatItsStageLeavesOfTheVoltage)
{
    const struct
    {
        const char *supply, *stage;
        double drop;
    } pairs[] = { { "powersupply_dustline", "standard_powerstage_dustline", 0.9302 },
                  { "powersupply_tq47", "standard_powerstage_tq47", 0.9804 },
                  { "powersupply_f", "standard_powerstage_f", 0.880 } };
    for (const auto& pair : pairs)
        for (const bool supplyFirst : { true, false })
        {
            SCOPED_TRACE (pair.supply);
            PowerAmp<double> amp (pair.supply, pair.stage, supplyFirst);
            EXPECT_NEAR (amp.getDrop(), pair.drop, 0.0001);

            // 0.9302 and 0.880 lie below the limit and have to sag; 0.9804 counts as stiff.
            const bool sags = pair.drop < 0.97;
            EXPECT_EQ (amp.stage->sagActive, sags);
            EXPECT_EQ (amp.supply->getProcessRoutine (true).object != nullptr, sags) << "a stiff supply costs nothing";
            amp.supply->saggy = false;
            EXPECT_EQ (amp.supply->getProcessRoutine (true).object, nullptr);
            EXPECT_EQ (amp.getDrop(), 1);
        }
}

TEST (PowerSupply, PreparingAgainGivesTheSameAmplifier)
{
    PowerAmp<double> amp ("powersupply_f", "standard_powerstage_f");
    // A ValueTree is only a handle to shared data, so without createCopy each tree would be
    // compared with itself.
    const auto supply = amp.supply->getParameterTree().createCopy(), stage = amp.stage->getParameterTree().createCopy();
    const int runs = getSpiceRunCount();
    amp.prepareStages();
    EXPECT_TRUE (amp.supply->getParameterTree().isEquivalentTo (supply));
    EXPECT_TRUE (amp.stage->getParameterTree().isEquivalentTo (stage));
    EXPECT_EQ (getSpiceRunCount(), runs) << "what was analysed once isn't analysed again";
}

template <typename T>
struct PowerSupplyOf : testing::Test
{
};
using Precisions = testing::Types<float, double>;
TYPED_TEST_SUITE (PowerSupplyOf, Precisions);

TYPED_TEST (PowerSupplyOf, SagsAndHumsUnderLoadAndRecovers)
{
    PowerAmp<TypeParam> amp ("powersupply_f", "standard_powerstage_f", false);
    // A reference, so each check reads what the last drain left: volts on the left, and on the
    // right a value that is 1 at rest and falls under load.
    const auto& plates = amp.plates();
    const auto& preamp = amp.supply->getOutputPin (2).sample;
    const double rest = amp.supply->getOutputProperty (0, "V");

    drain (*amp.supply, 0, 4800);
    EXPECT_NEAR (plates.left, rest, 0.1) << "nothing draws from it";
    EXPECT_NEAR (plates.right, 1, 0.001);

    drain (*amp.supply, 1e4f, 96000);
    EXPECT_LT (plates.left, rest * (amp.getDrop() + 0.01));
    EXPECT_LT (plates.right, 0.1f);
    EXPECT_LT (preamp.right, 0.5f) << "the preamplifier follows";

    std::vector<float> hum;
    for (int i = 0; i < 800; ++i)
    {
        drain (*amp.supply, 1e4f, 1);
        hum.push_back (plates.left);
    }
    // At 48 kHz a period of 120 Hz has 400 samples, so the extremes come from one whole period,
    // and samples 100 and 500 lie one period apart.
    const auto [lowest, highest] = std::minmax_element (hum.begin(), hum.begin() + 400);
    EXPECT_GT (*highest - *lowest, 1) << "the mains is heard in a loaded supply";
    EXPECT_NEAR (hum[100], hum[500], 0.1) << "120 times a second";

    drain (*amp.supply, 0, 480000);
    EXPECT_GT (plates.right, 0.8f);
}

TEST (PowerSupply, SagsUnderEitherSide)
{
    const auto volts = [] (float left, float right)
    {
        PowerAmp<double> amp ("powersupply_f", "standard_powerstage_f");
        const SamplePair signal{ left, right };
        amp.supply->getInputPin (0).source = &signal;
        const auto play = amp.supply->getProcessRoutine (false);
        for (int i = 0; i < 48000; ++i)
            play();
        return amp.plates().left;
    };
    EXPECT_LT (volts (1e4f, 0), 0.95 * volts (0, 0));
    // Equal to the last bit: swapping the sides changes nothing, and loading both sags no deeper
    // than loading one.
    EXPECT_EQ (volts (0, 1e4f), volts (1e4f, 0)) << "or the same note is louder on the right";
    EXPECT_EQ (volts (1e4f, 1e4f), volts (1e4f, 0));
}

TEST (PowerSupply, IsNotShortedByTubesInCutOff)
{
    PowerAmp<double> amp ("powersupply_tq47", "standard_powerstage_tq47");
    amp.stage->declareParameter ("BIAS_VOLT", -300.0, true);
    amp.prepareStages();
    EXPECT_NEAR (double (amp.supply->getOutputProperty (1, "V")), 510, 1) << "nothing draws from it";
}

TEST (PowerSupply, WithoutVoltageStaysFinite)
{
    PowerAmp<double> amp ("powersupply_f", "standard_powerstage_f");
    amp.supply->declareParameter ("fReferenceVolt", 0.0, true);
    amp.prepareStages();
    EXPECT_TRUE (std::isfinite (amp.play (10, 0.1)));
    EXPECT_TRUE (std::isfinite (amp.plates().left));
}

TEST (PowerStage, LosesPowerWhileItsSupplySags)
{
    for (const auto* model : { "f", "flathill_dual" })
        for (const bool supplyFirst : { true, false })
        {
            SCOPED_TRACE (model);
            PowerAmp<double> amp (juce::String ("powersupply_") + model, juce::String ("standard_powerstage_") + model,
                                  supplyFirst);
            for (int preparation = 0; preparation < 3; ++preparation)
            {
                // The order matters: the 480 samples of the attack end before the supply has given
                // way, and the sustain goes on from there for a second.
                const double attack = amp.play (100, 0.01), sustain = amp.play (100, 1);
                EXPECT_NEAR (sustain / attack, 0.89, 0.015) << preparation;
                // Brings the supply back to full voltage, or the next attack would start with the
                // sag of this sustain.
                amp.prepareStages();
            }
        }
}

TEST (PowerStage, PushesAndPulls)
{
    PowerAmp<double> amp ("powersupply_tq47", "standard_powerstage_tq47");
    EXPECT_GT (amp.play (1, 0.1), 1);
    // Without this, what is left of the first run would count against the limit of 1e-6.
    amp.prepareStages();
    EXPECT_LT (amp.play (1, 0.1, 110, 1), 1e-6) << "equal phases cancel in the transformer";
}

TEST (PowerStage, FollowsASpeakerThatIsChangedWhileItPlays)
{
    PowerAmp<double> amp ("powersupply_tq47", "standard_powerstage_tq47");
    const double before = amp.play (0.01, 0.5);
    amp.stage->parameterChanged ("SpeakerImpedanceGen2", "t=eq f=110 q=1 db=6");
    // 6 dB is a factor of 10^(6/20) = 1.995, and 110 Hz is the pitch that play uses by default.
    // The change has to arrive without prepareStages.
    EXPECT_NEAR (amp.play (0.01, 0.5) / before, 2, 0.02);
    amp.stage->parameterChanged ("SpeakerImpedanceGen2", {});
    EXPECT_NEAR (amp.play (0.01, 0.5) / before, 1, 0.01);
}
