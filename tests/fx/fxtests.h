#pragma once

#include "circuit/circuitregistry.h"

#include <cmath>
#include <complex>
#include <gtest/gtest.h>
#include <span>
#include <vector>

/** One circuit without a module, prepared and played as a module does it. */
class FxPlayer
{
public:
    using Register = void (*) (circuitTypeRegistry&);
    enum Precision
    {
        floats,
        doubles
    };

    FxPlayer (Register registerTypes, const juce::String& typeName, double sampleRate, Precision precision = floats)
        : rate (sampleRate)
    {
        circuitTypeRegistry registry;
        registerTypes (registry);
        const auto* type = registry.find (typeName);
        if (type == nullptr)
            throw std::invalid_argument ("no circuit type " + typeName.toStdString());
        circuit = (precision == floats ? type->createFloat : type->createDouble) ({ .typeName = typeName });
        circuit->initModel();
        circuit->declareParameters();
        circuit->getInputPin (0).source = &input;
        prepare (rate);
    }

    void prepare (double newRate)
    {
        circuit->sampleRate = rate = newRate;
        circuit->applyParameters();
        circuit->initFromParameters();
        if (circuit->needsParameterReapply())
            circuit->reapplyStoredParameters();
    }

    /** Turns a knob while the circuit plays. */
    FxPlayer& set (const juce::String& name, double value)
    {
        circuit->declareParameter (name, value, true);
        circuit->parameterChanged (name, value);
        return *this;
    }

    std::vector<float> play (std::span<const float> samples)
    {
        const auto routine = circuit->getProcessRoutine (true);
        std::vector<float> result;
        result.reserve (samples.size());
        for (const float sample : samples)
        {
            input.set (sample);
            routine();
            result.push_back (circuit->getOutputPin (0).sample.left);
        }
        return result;
    }

    struct Stereo
    {
        std::vector<float> left, right;
    };

    Stereo play (std::span<const float> left, std::span<const float> right)
    {
        const auto routine = circuit->getProcessRoutine (false);
        Stereo result;
        for (size_t i = 0; i < left.size(); ++i)
        {
            input.set (left[i], right[i]);
            routine();
            result.left.push_back (circuit->getOutputPin (0).sample.left);
            result.right.push_back (circuit->getOutputPin (0).sample.right);
        }
        return result;
    }

    std::vector<float> playSine (double hz, double seconds, double peak = 0.5)
    {
        std::vector<float> samples ((size_t) (seconds * rate));
        for (auto& sample : samples)
        {
            sample = (float) (peak * std::sin (phase));
            phase += 2 * 3.141592653589793 * hz / rate;
        }
        return play (samples);
    }

    II_circuit& getCircuit() { return *circuit; }
    double rate;

private:
    std::unique_ptr<II_circuit> circuit;
    SamplePair input;
    double phase = 0;
};

/** The last part of a sound, when everything has settled. */
inline std::span<const float> getEnd (const std::vector<float>& samples, double share = 0.5)
{
    return std::span (samples).last ((size_t) (share * (double) samples.size()));
}

inline double measureRms (std::span<const float> samples)
{
    double sum = 0;
    for (const double sample : samples)
        sum += sample * sample;
    return std::sqrt (sum / (double) samples.size());
}

/** How far a sound is from itself some time later: 0 when it is the same. */
inline double measureChange (std::span<const float> samples, size_t later)
{
    std::vector<float> change;
    for (size_t i = later; i < samples.size(); ++i)
        change.push_back (samples[i] - samples[i - later]);
    return measureRms (change) / measureRms (samples);
}

inline double toDecibels (double gain) { return 20 * std::log10 (gain + 1e-20); }

/** The peak of one frequency; the share of others is small when many of its periods fit. */
inline double measurePeakAt (std::span<const float> samples, double hz, double rate)
{
    constexpr double twoPi = 6.283185307179586;
    const auto step = std::polar (1.0, -twoPi * hz / rate), slide = std::polar (1.0, twoPi / (double) samples.size());
    std::complex<double> sum = 0, turn = 1, place = std::sqrt (slide);
    for (const double sample : samples)
    {
        sum += sample * (1 - place.real()) * turn;
        turn *= step;
        place *= slide;
    }
    return 2 * std::abs (sum) / (double) samples.size();
}

/** The pitch of one steady note in Hz, 0 for silence: the strongest frequency, to a fraction of a cent. */
inline double measurePitch (std::span<const float> samples, double rate, double lowest = 30, double highest = 3000)
{
    if (measureRms (samples) < 1e-6)
        return 0;
    const double bin = rate / (double) samples.size();
    double best = lowest, peak = 0;
    const auto search = [&] (double from, double to, double step)
    {
        for (double hz = from; hz <= to; hz += step)
            if (const double found = measurePeakAt (samples, hz, rate); found > peak)
            {
                peak = found;
                best = hz;
            }
    };
    search (lowest, highest, bin);
    for (double step = bin / 4; step > best * 1e-5; step /= 4)
        search (best - 4 * step, best + 4 * step, step);
    return best;
}

inline double getCents (double hz, double reference) { return 1200 * std::log2 (hz / reference); }

/** The sharpest kink of a sound. A clean sine of peak A has A * (2 * pi * hz / rate)^2; a click stands out. */
inline double measureKink (std::span<const float> samples)
{
    double sharpest = 0;
    for (size_t i = 2; i < samples.size(); ++i)
        sharpest = std::max (sharpest, std::abs ((double) samples[i] - 2.0 * samples[i - 1] + samples[i - 2]));
    return sharpest;
}

/** Plays every type that a function registers, in both precisions and at all rates that modules run at, and turns every
    knob to both ends and far beyond. No sample may stop being a number, and afterwards the pedal has to be as loud as
   at 48 kHz, within the given decibels. */
inline void expectSoundEverywhere (FxPlayer::Register registerTypes, double tolerance = 6)
{
    circuitTypeRegistry registry;
    registerTypes (registry);
    for (const auto& type : registry.getEntries())
    {
        double expected = 0;
        for (const double rate : { 48000.0, 22050.0, 24000.0, 32000.0, 44100.0, 96000.0, 192000.0, 384000.0 })
            for (const auto precision : { FxPlayer::floats, FxPlayer::doubles })
            {
                SCOPED_TRACE (type.typeName + (precision == FxPlayer::floats ? " (float), " : " (double), ") +
                              juce::String (rate) + " Hz");
                FxPlayer player (registerTypes, type.typeName, rate, precision);
                const auto allAreNumbers = [] (const std::vector<float>& samples)
                { return std::all_of (samples.begin(), samples.end(), [] (float x) { return std::isfinite (x); }); };

                const auto tree = player.getCircuit().getParameterTree().createCopy();
                for (int i = 0; i < tree.getNumProperties(); ++i)
                {
                    const auto name = tree.getPropertyName (i).toString();
                    for (const double value : { 0.0, 1.0, -1.0, 127.0, 20000.0, 1e5, -1e5, 1e300 })
                        ASSERT_TRUE (allAreNumbers (player.set (name, value).playSine (220, 0.002))) << name << value;
                    if (tree[name].isString())
                        player.getCircuit().declareParameter (name, tree[name], true);
                    else
                        player.set (name, tree[name]);
                }

                player.prepare (rate);
                const auto samples = player.playSine (220, 0.5);
                ASSERT_TRUE (allAreNumbers (samples));
                const double level = toDecibels (measureRms (getEnd (samples)));
                if (expected == 0)
                    expected = level;
                if (expected > -80)
                {
                    EXPECT_NEAR (level, expected, tolerance);
                }
            }
    }
}

inline std::vector<float> makeNoise (size_t length)
{
    juce::Random random (7);
    std::vector<float> noise (length);
    for (auto& sample : noise)
        sample = 0.4f * random.nextFloat() - 0.2f;
    return noise;
}

/** Turns each knob of a pedal far beyond its ends and back while noise plays. Afterwards the pedal has to be as loud as
    before. */
inline void expectRecovery (FxPlayer::Register registerTypes)
{
    circuitTypeRegistry registry;
    registerTypes (registry);
    const auto type = registry.getEntries().front().typeName;
    const auto noise = makeNoise (44100);
    FxPlayer player (registerTypes, type, 44100);
    const double expected = toDecibels (measureRms (player.play (noise)));
    const auto tree = player.getCircuit().getParameterTree().createCopy();
    for (const double wild : { 1e5, -1e5, 1e30 })
    {
        for (int i = 0; i < tree.getNumProperties(); ++i)
        {
            const auto name = tree.getPropertyName (i).toString();
            if (tree[name].isString())
                continue;
            player.set (name, wild).play (noise);
            player.set (name, tree[name]).play (noise);
        }
        player.getCircuit().reset();
        player.play (noise);
        EXPECT_NEAR (toDecibels (measureRms (player.play (noise))), expected, 4) << type << " " << wild;
    }
}
