/*
 * Four circuits that rectify a signal and smooth the result, with separate state for each channel.
 * processChannel takes one sample, updates the state of its channel and returns the new level.
 * They differ in the smoothing: a steep filter, a filter that peaks can push up, two paces for
 * rise and fall, or a gentle filter. Settings are read before the audio lock is taken, and new
 * coefficients go in while it is held.
 */
#pragma once

#include "circuit/basic/channelcircuit.h"
#include "circuit/numericsetting.h"
#include "dsp/genfilter.h"
#include "effects/settledfilter.h"

#include <array>

// A follower turns a signal into its level, which gates and companders take as their second input. All of them compute
// in double precision: in single precision the slow filters would stop somewhere above silence, and a gate behind them
// would never close.

/** A rectifier behind a steep low-pass: smooth, and late by a few milliseconds. */
template <typename T>
class envelope_follower final : public ChannelCircuit<T, envelope_follower<T>>
{
public:
    explicit envelope_follower (const CircuitSetup& setup)
        : ChannelCircuit<T, envelope_follower<T>> (setup, "In", "Out")
    {
    }

    void declareParameters() override { this->declareParameter ("f4thOrderLowpassHz", 50.0, false); }

    void initFromParameters() override
    {
        const double hz = numericSetting (*this, "f4thOrderLowpassHz", 0.1);
        const auto lock = this->lockAudio();
        lowPass.setup (4, this->sampleRate, hz);
        // Comes after the new design: settleFilter gets the filter together with each channel's
        // last output, the level from which it has to carry on.
        for (int channel : { 0, 1 })
            settleFilter (lowPass, levels[(size_t) channel], channel);
    }

    bool parameterChanged (const juce::String& name, const juce::var&) override
    {
        if (name == "f4thOrderLowpassHz")
            initFromParameters();
        return false;
    }

    void reset() override
    {
        lowPass.clear();
        levels = {};
    }

    T processChannel (T x, int channel)
    {
        // `level` refers to the stored element: the rectified sample goes in, the filter works on
        // it in place, and the result stays there for the next settling.
        auto& level = levels[(size_t) channel] = std::abs (x);
        lowPass.processChannel (1, &level, channel);
        return T (level);
    }

private:
    std::array<double, 2> levels{}; ///< what comes out
    DesignedFilter<butterworthLowPass, 2> lowPass;
};

/** Jumps up with every peak and falls along a low-pass. */
template <typename T>
class envelope_follower2 final : public ChannelCircuit<T, envelope_follower2<T>>
{
public:
    explicit envelope_follower2 (const CircuitSetup& setup)
        : ChannelCircuit<T, envelope_follower2<T>> (setup, "In", "Out")
    {
    }

    void declareParameters() override { this->declareParameter ("fLowpassHz", 50.0, false); }

    void initFromParameters() override
    {
        const double hz = numericSetting (*this, "fLowpassHz");
        const auto lock = this->lockAudio();
        lowPass.setLowPass (this->sampleRate, hz, 0.7);
        // Takes a constant offset out before the signal is rectified, where it would count as
        // level.
        highPass.setHighPass (this->sampleRate, 1.0, 0.5);
    }

    bool parameterChanged (const juce::String& name, const juce::var&) override
    {
        if (name == "fLowpassHz")
            initFromParameters();
        return false;
    }

    void reset() override
    {
        lowPass.clearHistory();
        highPass.clearHistory();
    }

    T processChannel (T x, int channel)
    {
        const double peak = std::abs (highPass.onePoleStep (x, channel));
        const double level = lowPass.processSample (peak, channel);
        if (level >= peak)
            return T (level);
        // Sets the filter to the peak, so that the next fall starts from there and not from the
        // lower value it had reached. With the level at 0.5, a peak of 0.8 comes out as 0.8 at
        // once, and the output is never below the present peak.
        lowPass.settle (peak, channel);
        return T (peak);
    }

private:
    genfilter<double> lowPass, highPass;
};

/** Rises and falls at paces of their own: in each attack or release time the distance to the signal halves. */
template <typename T>
class envelope_follower_3 final : public ChannelCircuit<T, envelope_follower_3<T>>
{
public:
    explicit envelope_follower_3 (const CircuitSetup& setup)
        : ChannelCircuit<T, envelope_follower_3<T>> (setup, "In", "Out")
    {
    }

    void declareParameters() override
    {
        this->declareParameter ("fAttackMs", 5.0, false);
        this->declareParameter ("fReleaseMs", 100.0, false);
        this->declareParameter ("fHighpassHz", 1.0, false);
        this->declareParameter ("fSpeedCoeff", 1.0, false);
    }

    // Clears the state as well. parameterChanged leaves that out, so the level goes on while a
    // knob turns.
    void initFromParameters() override
    {
        takeSettings();
        reset();
    }

    bool parameterChanged (const juce::String&, const juce::var&) override
    {
        takeSettings();
        return false;
    }

    void reset() override
    {
        highPass.clearHistory();
        envelopes = {};
    }

    T processChannel (T x, int channel)
    {
        auto& envelope = envelopes[(size_t) channel];
        const double level = std::abs (highPass.onePoleStep (x, channel));
        // The share is at most 1, so the envelope can't overshoot the level. An equal level takes
        // the release branch and changes nothing.
        envelope += (level - envelope) * (level > envelope ? attack : release);
        return T (envelope);
    }

private:
    void takeSettings()
    {
        const double speed = numericSetting (*this, "fSpeedCoeff", 0.01, 100.0);
        const double hz = numericSetting (*this, "fHighpassHz", 1.0, 10000.0);
        // fSpeedCoeff multiplies the times, so a larger value makes the follower slower: 2 turns 5
        // ms into 10. The lower limits keep the division below away from zero.
        const double attackMs = withinLimits (numericSetting (*this, "fAttackMs") * speed, 0.001, 1000.0);
        const double releaseMs = withinLimits (numericSetting (*this, "fReleaseMs") * speed, 0.1, 10000.0);
        // 5 ms at 48000 Hz are 240 samples. Each closes 1 - 2^(-1/240), about 0.0029, of the
        // distance, and after 240 of them half is left.
        const auto shareOfSample = [this] (double ms) { return 1.0 - std::exp2 (-1000.0 / (ms * this->sampleRate)); };

        const auto lock = this->lockAudio();
        highPass.setHighPass (this->sampleRate, hz, 0.5);
        attack = shareOfSample (attackMs);
        release = shareOfSample (releaseMs);
    }

    genfilter<double> highPass;
    std::array<double, 2> envelopes{};
    double attack = 0, release = 0; ///< share of the distance that one sample closes
};

/** A rectifier behind a gentle low-pass. */
template <typename T>
class envelope_follower4 final : public ChannelCircuit<T, envelope_follower4<T>>
{
public:
    explicit envelope_follower4 (const CircuitSetup& setup)
        : ChannelCircuit<T, envelope_follower4<T>> (setup, "In", "Out")
    {
    }

    void declareParameters() override { this->declareParameter ("fLowpassHz", 33.0, false); }

    void initFromParameters() override
    {
        const double hz = numericSetting (*this, "fLowpassHz");
        const auto lock = this->lockAudio();
        lowPass.setLowPass (this->sampleRate, hz, 0.5);
        // A new cutoff comes through here too, so the level starts again from zero with it.
        lowPass.clearHistory();
    }

    bool parameterChanged (const juce::String& name, const juce::var&) override
    {
        if (name == "fLowpassHz")
            initFromParameters();
        return false;
    }

    // No high-pass comes first, so a constant offset counts as level here.
    T processChannel (T x, int channel) { return T (lowPass.processSample (std::abs (x), channel)); }

private:
    genfilter<double> lowPass;
};
