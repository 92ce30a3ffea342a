// What holds for every effect circuit, whatever it does to the sound.

#include "circuit/testmodule.h"
#include "effects/effectfamilies.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

namespace
{
// The registry is built on the first call and shared by the tests after it. Its entries stand in
// the order in which the families below register them, and the first test depends on that order.
const circuitTypeRegistry& getEffects()
{
    static const auto registry = []
    {
        circuitTypeRegistry all;
        for (auto* family : { registerPitchShifterCircuits, registerAmbienceCircuits, registerModulationCircuits,
                              registerOptoCompressionCircuit, registerDynamicsCircuits })
            family (all);
        return all;
    }();
    return registry;
}

/** One effect with the same guitar on all inputs. */
class Bench
{
public:
    // The circuit exists in the chosen precision with its parameters declared, but is not yet
    // prepared, so a test can still change parameters first. The input pins keep the address of a
    // member, so a bench must stay where it was built.
    Bench (const circuitTypeEntry& type, double sampleRate, bool isDouble) : rate (sampleRate)
    {
        module.circuits.push_back (
            (isDouble ? type.createDouble : type.createFloat) ({ .typeName = type.typeName, .module = &module }));
        module.circuits.back()->declareParameters();
        for (int i = 0; i < II_circuit::numPins; ++i)
            get().getInputPin (i).source = &input;
    }

    II_circuit& get() { return *module.circuits.back(); }
    void prepare() { module.prepareAll (rate); }

    /** RMS of what comes out of all outputs. */
    double play (double seconds, bool stereo)
    {
        const int count = int (seconds * rate);
        double power = 0;
        // The time runs on from call to call, so a second play() continues the sine without a jump
        // that could sound like a click.
        for (int i = 0; i < count; ++i, ++time)
        {
            const double x = 0.3 * std::sin (2 * std::numbers::pi * 440 * time / rate);
            input.set (x, 0.5 * x);
            (stereo ? get().stereoRoutine : get().monoRoutine)();
            // The first pin without a name ends the outputs.
            for (int pin = 0; get().getOutputPinName (pin).isNotEmpty(); ++pin)
            {
                const auto& out = get().getOutputPin (pin).sample;
                // Both sides of the named outputs add up without being averaged, so levels compare
                // only between runs of the same circuit.
                power += double (out.left) * out.left + double (out.right) * out.right;
            }
        }
        return std::sqrt (power / count);
    }

private:
    TestModule module;
    SamplePair input;
    double rate;
    int time = 0;
};
} // namespace

TEST (Effects, StandInTheOrderOfTheLists)
{
    const auto order = juce::StringArray::fromTokens (
        "stft_pitchshifter envelopematcher envelopematcher_stereo anti_aliasing reverb_ambience_a "
        "exciter_circuit chorus_circuit wah_circuit true_bypass delay_circuit super_pan "
        "opto_compression_circuit simplified_optical_compressor simplified_optical_compressor2 "
        "simplified_optical_compressor3 simplified_optical_compressor4 envelope_follower envelope_follower2 "
        "envelope_follower_3 envelope_follower4 noisegate_1 noisegate_lp frequencymodulator noisegate_nine "
        "compander limiter",
        false);
    juce::StringArray names; // of those, whatever stands between them
    for (const auto& type : getEffects().getEntries())
        if (order.contains (type.typeName))
            names.add (type.typeName);
    // A missing, doubled or displaced name makes the lists differ.
    EXPECT_EQ (names, order);
}

TEST (Effects, SoundAlikeAtEveryRateAndPrecision)
{
    for (const auto& type : getEffects().getEntries())
        for (const bool stereo : { false, true })
        {
            // Each measurement gets a fresh circuit, and the level in decibels comes from the last
            // 0.3 seconds only.
            const auto measure = [&] (double rate, bool isDouble)
            {
                Bench bench (type, rate, isDouble);
                bench.get().declareParameter ("bEnable", 1, true);
                bench.prepare();
                bench.play (0.7, stereo); // the longest delay of them all
                return 20 * std::log10 (bench.play (0.3, stereo));
            };
            const double expected = measure (48000, false);
            // Without this floor, a circuit that is silent at 48 kHz could not be compared, as the
            // logarithm of zero is minus infinity.
            EXPECT_GT (expected, -60) << type.typeName;
            EXPECT_NEAR (measure (48000, true), expected, 0.5) << type.typeName;
            // Two decibels allow a factor of about 1.26 in amplitude between rates, while the
            // precisions must agree within about 6 %.
            for (const double rate : { 22050.0, 32000.0, 384000.0 })
                EXPECT_NEAR (measure (rate, false), expected, 2) << type.typeName << " at " << rate;
        }
}

TEST (Effects, StayFiniteWhateverAPresetHolds)
{
    for (const auto& type : getEffects().getEntries())
        for (const double rate : { 22050.0, 384000.0 })
            for (const bool isDouble : { false, true })
            {
                Bench bench (type, rate, isDouble);
                auto& circuit = bench.get();
                // The defaults come from a copy, since the loop keeps changing the parameters of
                // the live circuit.
                const auto defaults = circuit.getParameterTree().createCopy();
                for (int i = 0; i < defaults.getNumProperties(); ++i)
                {
                    const auto name = defaults.getPropertyName (i).toString();
                    // 1e300 lies far beyond the range of a float, which ends near 3.4e38.
                    for (const double value : { -1e300, -1e4, -1.0, 0.0, 1.0, 1e4, 1e300 })
                    {
                        SCOPED_TRACE (type.typeName + " " + name + " " + juce::String (value));
                        // First the value is there before the preparation, as when a preset loads.
                        circuit.declareParameter (name, value, true);
                        bench.prepare();
                        ASSERT_TRUE (std::isfinite (bench.play (0.002, true)));

                        circuit.declareParameter (name, defaults[name], true);
                        bench.prepare();
                        // Then it arrives in a prepared circuit. Going back to the default and
                        // playing again shows whether it left something behind that is not finite.
                        circuit.setParameter (name, value, true);
                        ASSERT_TRUE (std::isfinite (bench.play (0.002, false)));
                        circuit.setParameter (name, defaults[name], true);
                        ASSERT_TRUE (std::isfinite (bench.play (0.002, true)));
                    }
                }
            }
}
