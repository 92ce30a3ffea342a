/*
 * Makes test signals: a sine, noise added to the input, and a low-pass with clipping inside its
 * feedback. The sine adds a fixed increment to its phase for each sample, and the increment is
 * worked out whenever the frequency or the circuit is set up. The noise and the sine take one step
 * per sample for both channels together. The filter test runs two versions of the same low-pass
 * side by side in stereo, each with a history of its own.
 */
#pragma once

#include "circuit/standard_digital.h"
#include "common/glide.h"
#include "common/smallrandom.h"
#include "dsp/genfilter.h"

#include <algorithm>
#include <cmath>

/** A sine for tests and tremolos; the right channel may run ahead of the left one. */
template <typename T>
class sine_generator : public standard_digital<T>
{
public:
    explicit sine_generator (const CircuitSetup& setup) : standard_digital<T> (setup) { this->nameOutputs ({ "Out" }); }

    void declareParameters() override
    {
        this->declareParameter ("m_fAmplitude", 1.0, false);
        this->declareParameter ("m_fChannelPhaseDiff", 0.0, false); // radians
        this->declareParameter ("m_fFrequency", 10.0, false);
        this->declareParameter ("m_fOffset", 0.0, false); // kept for the presets that hold it
    }

    void initFromParameters() override
    {
        amplitude.jumpTo (static_cast<float> (this->getParameter ("m_fAmplitude")));
        phaseDifference = this->getParameter ("m_fChannelPhaseDiff");
        // Starts the wave at its zero crossing. A change of frequency leaves the phase alone, so
        // the wave goes on without a jump.
        phase = 0;
        setFrequency();
    }

    bool parameterChanged (const juce::String& name, const juce::var& value) override
    {
        const auto lock = this->lockAudio();
        if (name == "m_fAmplitude")
            amplitude.glideTo (static_cast<float> (value), static_cast<int> (this->sampleRate / 20)); // 50 ms
        else if (name == "m_fChannelPhaseDiff")
            phaseDifference = value;
        else if (name == "m_fFrequency")
            setFrequency();
        return false;
    }

    void processMono() override
    {
        const double level = amplitude.next();
        this->out (0).set (std::sin (phase) * level);
        phase += increment;
    }

    void processStereo() override
    {
        const double level = amplitude.next();
        // Both sides read the same phase before it moves on; stepping it for each channel would
        // double the frequency.
        this->out (0).set (std::sin (phase) * level, std::sin (phase + phaseDifference) * level);
        phase += increment;
    }

private:
    // The increment contains the sample rate, so it has to be worked out again when the rate
    // changes.
    void setFrequency()
    {
        constexpr double roughTwoPi = 6.283; // stored frequencies were chosen by ear with this value
        // Radians per sample: 10 Hz at 48 kHz give 62.83 / 48000, about 0.00131. The rounded
        // constant makes a setting of 1000 Hz sound at about 999.97 Hz.
        increment = double (this->getParameter ("m_fFrequency")) * roughTwoPi / this->sampleRate;
    }

    glide<float> amplitude{ 1 };
    double phase = 0, increment = 0, phaseDifference = 0;
};

/** Adds white noise to whatever passes. */
template <typename T>
class white_noise : public standard_digital<T>
{
public:
    explicit white_noise (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        this->nameInputs ({ "In" });
        this->nameOutputs ({ "Out" });
    }

    void declareParameters() override { this->declareParameter ("fGain", 0.125, false); }

    void initFromParameters() override
    {
        const double newGain = this->getParameter ("fGain");
        const auto lock = this->lockAudio();
        gain = static_cast<T> (newGain);
    }

    bool parameterChanged (const juce::String& name, const juce::var&) override
    {
        if (name == "fGain")
            initFromParameters();
        return false;
    }

    // A fixed seed makes the noise the same after each reset, so that two runs can be compared.
    void reset() override { random.seed (1); }

    void processMono() override { this->out (0).set (this->in (0).left + nextNoise()); }

    void processStereo() override
    {
        // One draw serves both channels: the noise sits in the middle of the stereo image, and the
        // sequence advances as fast as in mono.
        const double noise = nextNoise();
        this->out (0).set (this->in (0).left + noise, this->in (0).right + noise);
    }

private:
    // A draw of 1250 gives (1250 - 1000) * 0.001 = 0.25, which the default gain of 0.125 turns
    // into 0.03125.
    double nextNoise() { return gain * (random.next() % 2000 - 1000) * 0.001; }

    SmallRandom random;
    T gain = T (0.125);
};

/** A clipped low-pass at 700 Hz, for tests of the framework. */
template <typename T>
class test_5 : public standard_digital<T>
{
public:
    explicit test_5 (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        this->nameInputs ({ "In0" });
        this->nameOutputs ({ "Out" });
    }

    void initFromParameters() override { filter.setLowPass (this->sampleRate, 700, 0.7); }
    void reset() override
    {
        filter.clearHistory();
        // These belong to clippedInside, which doesn't touch the filter's own history. Both must
        // be cleared, or one of the two outputs would start with an old tail.
        x1 = x2 = y1 = y2 = 0;
    }

    void processMono() override { this->out (0).set (clippedInside (this->in (0).left)); }

    void processStereo() override
    {
        // The two outputs share the mean of the inputs to make them comparable: the left one clips
        // within the feedback, the right one after the filter.
        const T x = (this->in (0).left + this->in (0).right) * T (0.5);
        this->out (0).set (clippedInside (x), clip (filter.processSample (x, 1)));
    }

private:
    static T clip (T x) { return std::clamp (x, T (-0.5), T (0.5)); }

    /** Unlike the filter's own step, this one remembers what was clipped. */
    T clippedInside (T x)
    {
        const auto& c = filter.coefficients();
        // Takes the coefficients from the filter but keeps the past here. As y is clipped before
        // it is stored, the feedback works with values between -0.5 and 0.5.
        const T y = clip (c.b0 * x + c.b1 * x1 + c.b2 * x2 - c.a1 * y1 - c.a2 * y2);
        // The older value must be moved first; in the other order, both would hold the newest
        // input.
        x2 = x1;
        x1 = x;
        y2 = y1;
        y1 = y;
        return y;
    }

    genfilter<T> filter;
    T x1 = 0, x2 = 0, y1 = 0, y2 = 0;
};
