/*
 * Turns a signal down by its own envelope, kept for each channel. processChannel moves the
 * envelope, then derives a gain from its distance to the threshold in nepers, which fits the
 * natural logarithm without conversion. takeSettings puts new values in under the audio lock; only
 * the threshold glides, the others change at once.
 */
#pragma once

#include "circuit/basic/channelcircuit.h"
#include "circuit/numericsetting.h"
#include "common/decibels.h"
#include "common/glide.h"

#include <array>

/** Holds peaks near a threshold. The envelope jumps up with a peak and falls at its own pace. */
template <typename T>
class limiter final : public ChannelCircuit<T, limiter<T>>
{
public:
    explicit limiter (const CircuitSetup& setup) : ChannelCircuit<T, limiter<T>> (setup, "In", "Out") {}

    void declareParameters() override
    {
        this->declareParameter ("fThresholdDb", -20.0, false);
        this->declareParameter ("fAttackHz", 5000.0, false);
        this->declareParameter ("fReleaseHz", 1.0, false);
        this->declareParameter ("fRatio", 100.0, false);
        this->declareParameter ("iEnable", 1, false);
    }

    void initFromParameters() override
    {
        takeSettings (0);
        envelopes = {};
    }

    bool parameterChanged (const juce::String&, const juce::var&) override
    {
        takeSettings (1024);
        return false;
    }

    juce::var getParameterRaw (const juce::String& name) override
    {
        return name.equalsIgnoreCase ("iIsLimiting") ? juce::var (envelopes[0] > threshold ? 1 : 0)
                                                     : II_circuit::getParameterRaw (name);
    }

    T processChannel (T x, int channel)
    {
        if (!enabled)
            return x;
        // Only channel 0 takes a step, otherwise two channels would run the glide at double pace.
        // Channel 1 uses the threshold that channel 0 left.
        if (channel == 0 && thresholdNeper.isMoving())
            threshold = std::exp (thresholdNeper.next());

        auto& envelope = envelopes[(size_t) channel];
        const double peak = std::abs (x);
        if (peak > envelope)
            envelope = peak + attack * (envelope - peak);
        // Falls toward zero, not toward the signal, and also right after a rise.
        envelope *= release;
        if (!(envelope > threshold))
            return x;

        constexpr double most = 200.0 / decibels::perNeper; // a tiny ratio turns the limiter into an expander
        // With a threshold of -20 dB, a ratio of 100 and an envelope at -10 dB, the 10 dB above
        // times -0.99 make a change of -9.9 dB.
        return T (x * std::exp (std::clamp ((std::log (envelope) - thresholdNeper.get()) * slope, -most, most)));
    }

private:
    void takeSettings (int glideLength)
    {
        const double dB = numericSetting (*this, "fThresholdDb", -128.0, 128.0);
        const double ratio = numericSetting (*this, "fRatio", 0.01, 1000.0);
        // A negative rate would let the envelope grow by itself.
        const auto keptBySample = [this] (double hz) { return std::exp2 (-hz / this->sampleRate); };
        // 5000 Hz at a sample rate of 48000 keeps 2^(-5000/48000), about 0.93, of the distance per
        // sample; a release of 1 Hz halves the envelope each second. A rate of 0 keeps everything:
        // the envelope doesn't rise, or doesn't fall.
        const double newAttack = keptBySample (numericSetting (*this, "fAttackHz", 0.0));
        const double newRelease = keptBySample (numericSetting (*this, "fReleaseHz", 0.0));
        const bool shouldBeEnabled = isSwitchedOn (*this, "iEnable");

        const auto lock = this->lockAudio();
        thresholdNeper.glideTo (dB / decibels::perNeper, glideLength);
        threshold = std::exp (thresholdNeper.get());
        slope = 1.0 / ratio - 1.0;
        attack = newAttack;
        release = newRelease;
        enabled = shouldBeEnabled;
        // Switching on again then starts from silence, not from an old peak.
        if (!enabled)
            envelopes = {};
    }

    glide<double> thresholdNeper;
    double threshold = 1, slope = 0;
    double attack = 1, release = 1; ///< share of the distance that one sample keeps
    std::array<double, 2> envelopes{};
    bool enabled = true;
};
