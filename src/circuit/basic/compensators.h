/*
 * Holds four circuits that shape each channel with one short formula or filter: two smooth curves,
 * a hard clip and a resonant low-pass. Data takes one path through all of them: declareParameters
 * sets the defaults, initFromParameters turns the parameters into ready-made fields, and
 * processChannel uses those fields for every sample. A change to a parameter runs
 * initFromParameters again, so the derived fields are worked out in one place. The parameters are
 * read before the audio lock is taken, which keeps the locked part short.
 */
#pragma once

#include "circuit/basic/channelcircuit.h"
#include "common/smallrandom.h"
#include "dsp/genfilter.h"

#include <algorithm>
#include <cmath>

/** A compensator that bends the signal by an amount and keeps its gain for small signals. */
template <typename T, class Circuit>
class AmountCompensator : public ChannelCircuit<T, Circuit>
{
public:
    explicit AmountCompensator (const CircuitSetup& setup) : ChannelCircuit<T, Circuit> (setup, "InA", "OutA") {}

    void declareParameters() override { this->declareParameter ("m_fAmount", 1.0, false); }

    void initFromParameters() override
    {
        // The order of the arguments matters: std::max returns its first argument when the second
        // is not a number, so a damaged value ends as 0.001. An amount of 0 becomes 0.001 as well,
        // and its inverse 1000 rather than infinity.
        const double newAmount = std::min (std::max (0.001, double (this->getParameter ("m_fAmount"))), 1000.0);
        const auto lock = this->lockAudio();
        // Both fields change under the same lock because they are only right as a pair.
        amount = static_cast<T> (newAmount);
        inverse = 1 / amount;
    }

    bool parameterChanged (const juce::String& name, const juce::var&) override
    {
        if (name == "m_fAmount")
            initFromParameters();
        return false;
    }

protected:
    // The inverse must stay 1 / amount: the product of the two is the slope at zero, and that is
    // what leaves small signals at their level.
    T amount = 1, inverse = 1;
};

/** Bends towards a ceiling, like a saturating driver. */
template <typename T>
class atan_compensator : public AmountCompensator<T, atan_compensator<T>>
{
public:
    using AmountCompensator<T, atan_compensator<T>>::AmountCompensator;
    // With an amount of 2, an input of 0.01 comes out at almost 0.01, while 10 gives atan (20) /
    // 2, about 0.76. The ceiling is a quarter turn divided by the amount, here 0.785.
    T processChannel (T x, int) const { return std::atan (this->amount * x) * this->inverse; }
};

/** Bends without a ceiling. */
template <typename T>
class log_compensator : public AmountCompensator<T, log_compensator<T>>
{
public:
    using AmountCompensator<T, log_compensator<T>>::AmountCompensator;
    T processChannel (T x, int) const
    {
        // The absolute value keeps the argument of the logarithm at 1 or more; the sign is put
        // back below. With an amount of 1, an input of 1 gives 0.693 and -1 gives -0.693.
        const auto bent = static_cast<T> (std::log (1.0 + std::abs (x) * this->amount)) * this->inverse;
        return x >= 0 ? bent : -bent;
    }
};

/** Clips at the supply of a driver, given in volts peak to peak. */
template <typename T>
class vpp_compensator : public ChannelCircuit<T, vpp_compensator<T>>
{
public:
    explicit vpp_compensator (const CircuitSetup& setup) : ChannelCircuit<T, vpp_compensator<T>> (setup, "InA", "OutA")
    {
    }

    void declareParameters() override { this->declareParameter ("fVPP", 9.0, false); }

    void initFromParameters() override
    {
        // Without std::abs, a negative span would put the lower bound of std::clamp above the
        // upper one, which is undefined. The signal swings to both sides of zero, so each gets
        // half: 9 V peak to peak clip at -4.5 and 4.5.
        const double span = std::min (std::abs (double (this->getParameter ("fVPP"))), 1000.0);
        const auto lock = this->lockAudio();
        limit = static_cast<T> (span * 0.5);
    }

    bool parameterChanged (const juce::String& name, const juce::var&) override
    {
        if (name == "fVPP")
            initFromParameters();
        return false;
    }

    T processChannel (T x, int) const { return std::clamp (x, -limit, limit); }

private:
    T limit = T (4.5);
};

/** The resonance of a pickup with its cable. Every new one is wound a little differently. */
template <typename T>
class pickup_compensator : public ChannelCircuit<T, pickup_compensator<T>>
{
public:
    explicit pickup_compensator (const CircuitSetup& setup)
        : ChannelCircuit<T, pickup_compensator<T>> (setup, "InA", "OutA")
    {
    }

    void declareParameters() override
    {
        // The random values serve as defaults of the parameters. A later change to one parameter
        // therefore reads the drawn values back and doesn't draw new ones.
        auto& random = SmallRandom::ofThisThread();
        this->declareParameter ("up", 5500.0 + random.next() % 3000, false);       // resonance, Hz
        this->declareParameter ("bnd", 0.65 + (random.next() % 10) * 0.01, false); // its Q
        this->declareParameter ("db", 0.0, false);
    }

    void initFromParameters() override
    {
        const double hz = this->getParameter ("up"), q = this->getParameter ("bnd"), dB = this->getParameter ("db");
        const auto lock = this->lockAudio();
        resonance.setLowPass (this->sampleRate, hz, q);
        // The gain is written straight into the field, so updateCoefficients has to follow for it
        // to take part in the filter.
        resonance.outputGainDb = dB;
        resonance.updateCoefficients();
    }

    bool parameterChanged (const juce::String& name, const juce::var&) override
    {
        if (name == "up" || name == "bnd" || name == "db")
            initFromParameters();
        return false;
    }

    void reset() override { resonance.clearHistory(); }

    // Not const, unlike the curves above: each sample moves on the filter's history for that
    // channel.
    T processChannel (T x, int channel) { return resonance.processSample (x, channel); }

private:
    genfilter<T> resonance;
};
