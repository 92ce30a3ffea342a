/*
 * Plays the registered stages one at a time and checks that they sound, measure and react to
 * controls as wanted. StageOnBench creates a circuit by its type name and prepares it; set changes
 * a control, and play resets the circuit, gives each input pin a source and runs it sample by
 * sample between two callbacks. The tests build on that: some measure gain with gainAt, some turn
 * controls from within the source callback, and some compare a turned stage with one that was
 * prepared that way. Several walk through the whole registry and skip the types that have no
 * sheet.
 */
#include "circuit/moduleio.h"
#include "messagecollector.h"
#include "models/stagefamilies.h"
#include "spice/simulator/simulatorentry.h"
#include "spice/spicecircuit.h"

#include <gtest/gtest.h>

#include <cmath>
#include <complex>
#include <ctime>

namespace
{
// Fills the shared registry on the first call and returns it on each one, so a test may start with
// it or create a stage first.
circuitTypeRegistry& registerAllStages()
{
    static const bool once = []
    {
        // The tests that walk through the registry see only the families listed here, so a new
        // family has to be added to be covered.
        for (auto* family :
             { registerIoCircuits, registerTsPedalCircuits, registerToneStackCircuits, registerTubeStageCircuits,
               registerPowerStageCircuits, registerGuvPedalCircuits, registerChorusPedalStageCircuits,
               registerVcl2DriverCircuit, registerWahAndBbdPedalStageCircuits, registerPedalStageCircuits,
               registerNoiseGateAndPhaserCircuits })
            family (circuitTypeRegistry::getInstance());
        return true;
    }();
    juce::ignoreUnused (once);
    return circuitTypeRegistry::getInstance();
}

/** A stage on its own: outside a module, on a supply that holds its voltage. */
struct StageOnBench
{
    std::unique_ptr<II_circuit> circuit;
    // The supply is a ratio, not a voltage: 1 on both sides stands for one that doesn't sag.
    SamplePair signal, silence, supply{ 1, 1 };

    StageOnBench (const juce::String& typeName, bool isDouble)
    {
        registerAllStages();
        circuit = (isDouble ? createCircuitDouble : createCircuitFloat) ({ typeName });
        prepare();
    }

    // May be called again at any time, which is how declared values get worked into the circuit.
    // Without an argument it also puts the rate back to 48 kHz.
    void prepare (double rate = 48000)
    {
        circuit->sampleRate = rate;
        circuit->prepareStage1();
        circuit->prepareStage2();
        circuit->prepareStage3();
        circuit->applyParameters();
        circuit->initFromParameters();
    }

    // Declaring stores the value for the next preparation; parameterChanged tells the circuit that
    // is already prepared. With both, a control can be turned before or during play.
    void set (const juce::String& parameter, const juce::var& value)
    {
        circuit->declareParameter (parameter, value, true);
        circuit->parameterChanged (parameter, value);
    }

    /** Plays into one input and calls back with every sample that goes in and comes out. */
    template <typename Source, typename Callback>
    void play (const juce::String& input, int samples, Source source, Callback callback)
    {
        // Each run starts from a reset circuit, so what rang in an earlier one isn't heard.
        // Parameters that were set stay as they are.
        circuit->reset();
        for (int i = 0; i < II_circuit::numPins; ++i)
        {
            const auto name = circuit->getInputPinName (i);
            const auto isSupply = name.startsWith ("V") || name.startsWith ("HT");
            // The name of the wanted input wins over the test for a supply. If no pin has that
            // name, the signal goes nowhere and the stage plays silence.
            circuit->getInputPin (i).source = name == input ? &signal : isSupply ? &supply : &silence;
        }
        const auto routine = circuit->getProcessRoutine (true);
        for (int i = 0; i < samples; ++i)
        {
            // The source is asked before the sample is processed, so a control that it turns
            // already counts for this sample. The callback gets signal.left, which is what the
            // circuit really saw, rather than the value the source returned.
            signal.set (source (i));
            routine();
            callback (i, double (signal.left), double (circuit->getOutputPin (0).sample.left));
        }
    }

    /** Amplitude of the output for a sine of the given amplitude. */
    double gainAt (double hz, double amplitude = 0.001)
    {
        // Counts on 48 kHz, so gainAt is only right after a preparation at the default rate.
        const auto step = juce::MathConstants<double>::twoPi * hz / 48000;
        std::complex<double> sum;
        play (
            "InA", 96000, [&] (int i) { return amplitude * std::sin (i * step); },
            [&] (int i, double, double y)
            {
                // The first second is left out for the circuit to settle.
                if (i >= 48000) // whole periods of any whole frequency
                    sum += y * std::polar (1.0, i * step);
            });
        // Multiplying by a turning pointer and summing keeps only the part at this frequency. A
        // sine of amplitude A adds up to A / 2 for each of the 48000 samples, so 24000 A. With an
        // input of 0.001 and an output of 0.002 the sum is 48, and 48 / 24000 / 0.001 gives a gain
        // of 2.
        return std::abs (sum) / 24000 / amplitude;
    }
};

/** The stage behind the input of a module, which has 25 kOhm. */
struct StageInModule : StageOnBench
{
    std::unique_ptr<II_circuit> moduleInput;

    explicit StageInModule (const juce::String& typeName) : StageOnBench (typeName, true)
    {
        moduleInput = createCircuitDouble ({ "moduleinput" });
        circuit->setPinNetName ("InA", "net");
        // Only the preparation makes use of this connection. The base class has already prepared
        // the stage without it, hence the second call below. When playing, the pin is pointed at
        // the signal and nothing runs the module input.
        circuit->connectInput (moduleInput->getOutputPin (0), "net");
        prepare();
    }
};
} // namespace

TEST (Stages, AllPrepareOnceWithoutAWordAndPlay)
{
    const MessageCollector messages;
    for (const auto& entry : registerAllStages().getEntries())
    {
        const auto* sheet = stageSheets::find (entry.typeName);
        if (sheet == nullptr)
            continue;
        for (const auto isDouble : { false, true })
        {
            SCOPED_TRACE (entry.typeName + (isDouble ? " in double" : " in float"));
            StageOnBench stage (entry.typeName, isDouble);
            const auto runs = getSpiceRunCount();
            stage.prepare();
            EXPECT_EQ (getSpiceRunCount(), runs) << "decks that didn't change ran again";

            // Gathers over all switch positions: an input may be silent in some of them, but has
            // to be heard in at least one.
            std::map<juce::String, bool> heard;
            const auto listen = [&]
            {
                for (const auto* input : { "InA", "InB" })
                    if (stage.circuit->hasInputPin (input))
                    {
                        auto isFinite = true, isCopy = true;
                        double loudest = 0;
                        stage.play (
                            input, 2400, [] (int i) { return std::sin (i * 0.05) + 0.3 * std::sin (i * 0.7); },
                            [&] (int, double x, double y)
                            {
                                isFinite = isFinite && std::isfinite (y);
                                // Stays true only if each sample comes out exactly as it went in,
                                // which is the mark of a stage that acts as a wire.
                                isCopy = isCopy && y == x;
                                loudest = std::max (loudest, std::abs (y));
                            });
                        EXPECT_TRUE (isFinite && !isCopy) << input;
                        heard[input] = heard[input] || loudest > 1e-4;
                    }
            };

            listen();
            for (const auto& control : sheet->definition.switches)
            {
                for (int position = 0; position < 5; ++position) // one more than there are
                {
                    stage.set (control.name, position);
                    listen();
                }
                // Back to the default, so that each switch is tried with the others at rest and
                // not in every combination.
                stage.set (control.name, control.defaultPosition);
            }
            for (const auto& [input, wasHeard] : heard)
                EXPECT_TRUE (wasHeard) << "nothing comes through from " << input;
        }
    }
    EXPECT_EQ (messages.texts.joinIntoString ("\n"), "");
}

TEST (Stages, TheCalifornianToneStackScoopsTheMids)
{
    // A passive network divides against the resistance that drives it, so these levels hold only
    // behind the module input.
    StageInModule stage ("tonestack_passive_californian");
    for (const auto& [hz, dB] : { std::pair{ 100, -14.6 }, { 400, -25.1 }, { 1000, -15.2 }, { 5000, -6.1 } })
        EXPECT_NEAR (20 * std::log10 (stage.gainAt (hz)), dB, 0.1) << hz;
}

TEST (Stages, OnlyTheLeadPotTurnsUpTheTq47OnItsLeadChannel)
{
    StageInModule stage ("amp_tq47_v1b");
    for (const auto& [position, gain] : { std::pair{ 0.25, 10.6 }, { 0.5, 24.7 }, { 1.0, 50.7 } })
    {
        stage.set ("POSITION_RPOT_LEAD", position);
        EXPECT_NEAR (stage.gainAt (1000), gain, 0.1) << position;
    }
    // The lead pot is still at 1.0 from the last pass, so the gain has to stay at its 50.7.
    stage.set ("POSITION_RPOT_RYTHM", 0.1);
    EXPECT_NEAR (stage.gainAt (1000), 50.7, 0.1);
}

TEST (Stages, EveryVolumePotTurnsAllTheWayDown)
{
    for (const auto* typeName : { "amp_h_ltp", "amp_h_ltp_v2", "amp_kmqii_ltp", "amp_rz28_ltp" })
    {
        StageOnBench stage (typeName, true);
        const auto* pot = juce::String (typeName).contains ("_h_") ? "POSITION_RPOT_VOLUME1" : "POSITION_RPOT_VOLUME";
        stage.set (pot, 0.0);
        EXPECT_LT (stage.gainAt (1000), 0.001) << typeName;
    }
}

/** To sweep them again takes so long that the sound would follow the knob in jumps. */
TEST (Stages, NoPotBendsTheCurvesOfTubes)
{
    int pots = 0;
    for (const auto& entry : registerAllStages().getEntries())
    {
        const auto* sheet = stageSheets::find (entry.typeName);
        if (sheet == nullptr ||
            !juce::Array<int> (tubeStage, followerStage, powerStage).contains (sheet->definition.kind))
            continue;
        // Only pots that occur in the DC netlist could move the curve, so the others aren't tried.
        for (const auto& [pot, start, text, taper] : sheet->definition.values)
            if (pot.startsWith ("POSITION_") && sheet->definition.dcNetlist.contains (pot))
            {
                StageOnBench stage (entry.typeName, true);
                // The model is a reference and follows the stage, while sweep and curve are copies
                // from before the pot is turned.
                const auto& model = dynamic_cast<spicecircuit<double>&> (*stage.circuit).nominalModel;
                const auto sweep = model.dcDeckHash;
                const auto curve = model.transferTableA;
                // Goes to the far side of where the pot starts, so that it really moves: from 0.5
                // to 0.9, from 0.7 to 0.1.
                stage.set (pot, start > 0.5 ? 0.1 : 0.9);
                EXPECT_EQ (model.dcDeckHash, sweep) << entry.typeName << " " << pot;
                stage.prepare();
                for (double volts = -100; volts <= 100; ++volts)
                    ASSERT_NEAR (model.transferTableA.evaluate (volts), curve.evaluate (volts), 1e-6)
                        << entry.typeName << " " << pot;
                ++pots;
            }
    }
    // Guards the filters above: if they let nothing through, the loop would pass without a check.
    EXPECT_GT (pots, 8);
}

TEST (Stages, NoPresetKeepsTheSimulatorBusy)
{
    for (const auto& [typeName, parameter, value] :
         { std::tuple{ "ts_clipping", "R8", 0.0 }, { "tubecircuit_standard_16", "VHT", 1e300 } })
    {
        StageOnBench stage (typeName, true);
        // Only declared and not announced, so that the work falls into the preparation that is
        // timed below.
        stage.circuit->declareParameter (parameter, value, true);
        const auto start = std::clock(); // counts the work, not the time
        stage.prepare();
        EXPECT_LT (std::clock() - start, 5 * CLOCKS_PER_SEC) << typeName; // it took minutes
    }
}

TEST (TubeTremolo, SwellsWithItsOscillator)
{
    StageOnBench stage ("tube_tremolo", true);
    // A failed ASSERT in a callback leaves only the callback, and the run goes on.
    stage.play (
        "InA", 20000, [] (int) { return 0.0; },
        [] (int, double, double y) { ASSERT_EQ (y, 0) << "the oscillator alone must not be heard"; });

    // The loudness of each period of a 1 kHz tone. The oscillator began with the preparation.
    stage.prepare();
    // One entry for each period of 48 samples, 1000 of them in the second that is played.
    std::vector<double> loudness (1000);
    stage.play (
        "InA", 48000, [] (int i) { return std::sin (juce::MathConstants<double>::twoPi * i / 48); },
        [&] (int i, double, double y)
        { loudness[size_t (i / 48)] = std::max (loudness[size_t (i / 48)], std::abs (y)); });

    const auto quietest = std::min_element (loudness.begin(), loudness.begin() + 333);
    EXPECT_NEAR (*quietest, 0.36, 0.02);
    EXPECT_NEAR (*std::max_element (loudness.begin(), loudness.end()), 0.86, 0.01);
    const auto nextQuiet = std::min_element (loudness.begin() + 400, loudness.begin() + 666);
    // The distance is counted in periods of 48 samples. A third of a second is 16000 samples or
    // 333.3 periods, so only 333 (15984) and 334 (16032) pass; 332 and 335 are 72 samples off.
    EXPECT_NEAR (double (nextQuiet - quietest) * 48, 16008, 48) << "three times a second";
}

TEST (TubeTremolo, FollowsTheTempoAndIgnoresWhatIsNoNumber)
{
    StageOnBench stage ("tube_tremolo", false);
    // NaN fails every comparison and, once inside a filter, would stay there. The tempo gets a
    // proper value further down, so a bad one must not stick either.
    for (const auto* name : { "tremolo_hz", "tremolo_fixed_offset", "tremolo_sine_amplitude", "tremolo_highpass",
                              "tremolo_pregain", "fTempo" })
        stage.set (name, std::numeric_limits<double>::quiet_NaN());
    stage.set ("tremolo_noisereduction", 0);
    stage.set ("iSync", 1);
    stage.set ("fTempo", 120.0);
    stage.set ("iSyncIndex", 99);
    stage.play (
        "InA", 4800, [] (int i) { return std::sin (i * 0.1); },
        [] (int, double, double y) { ASSERT_TRUE (std::isfinite (y)); });
}

/** A player turns a knob or a switch to its other end while a tone rings. Nothing clicks, and nothing gets louder than
    the tone is before and after. */
TEST (Stages, JumpsOfControlsStaySmooth)
{
    const struct
    {
        const char *stage, *control;
        double from, to, rate, hz;
    } jumps[] = {
        { "tonestack_kmqii", "POSITION_RPOT_CRUNCH_VOLUME", 0.1, 0.9, 192000, 3000 },
        { "amp_tarvik_hg18_tonestack", "POSITION_RPOT_BASS", 0.7, 0.3, 192000, 440 },
        { "amp_h_tonestack", "POSITION_RPOT_TREBLE_CH1", 0.7, 0.3, 48000, 60 },
        { "passive_tremchan_volume", "POSITION_RPOT_VOLUME", 1, 0, 48000, 440 },
        { "passive_tremchan_volume", "POSITION_RPOT_VOLUME", 0, 1, 48000, 440 },
        { "diodenoisegate_b", "POSITION_RPOT_AMOUNT", 0, 1, 48000, 440 },
        { "diodenoisegate_b", "POSITION_RPOT_AMOUNT", 1, 0, 48000, 440 },
        { "m30_g", "SWITCH_BOOST", 0, 1, 48000, 440 },
        { "ridgeford_boost", "SWITCH_BOOST", 1, 0, 48000, 440 },
        { "amp_tarvik_k20_v2", "SWITCH_CHANNEL_IS_DRIVE", 0, 1, 48000, 440 },
    };
    for (const auto& jump : jumps)
    {
        SCOPED_TRACE (juce::String (jump.stage) + " " + jump.control + " to " + juce::String (jump.to));
        StageOnBench stage (jump.stage, true);
        const auto turnTo = [&] (double position)
        {
            // Switches are sent as whole numbers and pots as fractions.
            const auto isSwitch = juce::String (jump.control).startsWith ("SWITCH");
            stage.set (jump.control, isSwitch ? juce::var (int (position)) : juce::var (position));
        };
        turnTo (jump.from);
        stage.prepare (jump.rate);

        const auto tenth = int (jump.rate / 10);
        const auto step = juce::MathConstants<double>::twoPi * jump.hz / jump.rate;
        std::array<double, 8> peaks{}, steps{}; // of each tenth of a second
        double last = 0;
        stage.play (
            "InA", 8 * tenth,
            [&] (int i)
            {
                // The first two tenths show the old setting. At 0.2 s each of these tones has
                // completed whole periods, 88 of them at 440 Hz, so without the 100 samples the
                // jump would fall on a zero of the input, where it shows least.
                if (i == 2 * tenth + 100)
                    turnTo (jump.to);
                return 0.01 * std::sin (i * step);
            },
            [&] (int i, double, double y)
            {
                auto &peak = peaks[size_t (i / tenth)], &largest = steps[size_t (i / tenth)];
                peak = std::max (peak, std::abs (y));
                largest = std::max (largest, std::abs (y - last));
                last = y;
            });
        // Leaves out tenth 0, where the stage starts up, and tenth 1, which is the measure for
        // before. Tenth 7 is the one for after.
        const auto worst = [] (const auto& list) { return *std::max_element (list.begin() + 2, list.end()); };
        EXPECT_LT (worst (peaks), 1.3 * std::max (peaks[1], peaks[7]));
        // A click is a large step between neighbouring samples and may hide below the peak, so
        // steps are judged on their own.
        EXPECT_LT (worst (steps), 2 * std::max (steps[1], steps[7]));
        EXPECT_GT (std::abs (peaks[7] / peaks[1] - 1), 0.01) << "the jump does something";
    }
}

/** A sheet may say that a control moves only some of the ways through its stage. The others must sound, to a hundredth
    of a decibel, as if all had been worked out anew. */
TEST (Stages, ControlsMoveNoOtherWaysThanTheirSheetsSay)
{
    for (const auto& entry : registerAllStages().getEntries())
    {
        const auto* sheet = stageSheets::find (entry.typeName);
        if (sheet == nullptr)
            continue;
        for (const auto& [control, paths] : sheet->definition.pathsByParameter)
            for (const double position : { 0.0, 1.0 })
            {
                // One stage is prepared at the opposite end and then turned, the other is prepared
                // at the position itself. Both have to sound alike.
                StageOnBench turned (entry.typeName, true), loaded (entry.typeName, true);
                turned.set (control, 1 - position);
                turned.prepare();
                turned.set (control, position);
                loaded.set (control, position);
                loaded.prepare();
                for (const auto* input : { "InA", "InB" })
                {
                    const auto listen = [&] (StageOnBench& stage)
                    {
                        std::vector<double> heard;
                        stage.play (
                            input, 9600, [] (int i) { return 0.1 * (std::sin (i * 0.01) + std::sin (i * 0.5)); },
                            [&] (int, double, double y) { heard.push_back (y); });
                        heard.erase (heard.begin(), heard.begin() + 4800); // the knob glides
                        return heard;
                    };
                    const auto wanted = listen (loaded), heard = listen (turned);
                    const double loudest = *std::max_element (wanted.begin(), wanted.end());
                    // A thousandth of the loudest sample is 20 log10 (1.001) = 0.0087 dB.
                    for (size_t i = 0; i < wanted.size(); ++i)
                        ASSERT_NEAR (heard[i], wanted[i], 0.001 * loudest)
                            << entry.typeName << ' ' << control << ' ' << input;
                }
            }
    }
}

/** The channel switch of this amplifier moves two relays in one stage, one after the other. */
TEST (Stages, RelaysOfOneSwitchAreHeardTogether)
{
    StageOnBench stage ("amp_tq47_v1b", true);
    stage.set ("SWITCH_CHANNEL", 0);
    stage.set ("SWITCH_K1A", 0);
    stage.prepare();

    // The second relay follows 200 samples, about 4 ms, after the first.
    constexpr int period = 100, change = 24000, second = change + 200;
    std::vector<double> heard;
    stage.play (
        "InA", 48000,
        [&] (int i)
        {
            if (i == change)
                stage.set ("SWITCH_CHANNEL", 1);
            if (i == second)
                stage.set ("SWITCH_K1A", 1);
            return 0.01 * std::sin (juce::MathConstants<double>::twoPi * i / period);
        },
        [&] (int, double, double y) { heard.push_back (y); });

    // Compares one period from each of two places. The starts have to lie a multiple of 100
    // samples apart, or the phase would count as a difference. Two silent periods give 0 / 0, and
    // NaN fails each check below.
    const auto differs = [&] (int from, int other) // by how much of the loudest sample
    {
        double peak = 0, difference = 0;
        for (int i = 0; i < period; ++i)
        {
            const double a = heard[size_t (from + i)], b = heard[size_t (other + i)];
            peak = std::max ({ peak, std::abs (a), std::abs (b) });
            difference = std::max (difference, std::abs (a - b));
        }
        return difference / peak;
    };
    // Makes sure that the old and the new sound differ at all, or the next two checks would prove
    // little.
    EXPECT_GT (differs (change - period, 48000 - period), 0.1);
    // From 24400 on, after both relays have moved, the old sound still has to play. If the first
    // relay were heard alone, it would show here.
    EXPECT_LT (differs (change - period, second + 200), 0.01) << "the old sound while the new filters settle";
    EXPECT_LT (differs (second + 800, 48000 - period), 0.05) << "17 ms later";
}
