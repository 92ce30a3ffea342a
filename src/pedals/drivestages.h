#pragma once

#include "dsp/breakpoints.h"
#include "fx/fxfilters.h"
#include "fx/fxmeancurve.h"

#include <utility>

// The stages that the drive pedals are made of, and the curves that their drive knobs share.

inline constexpr Breakpoint clipperBias[] = { { 0, 0.56 }, { 0.2, 0.6 }, { 0.5, 0.6 }, { 0.8, 0.68 }, { 1, 0.82 } };
inline constexpr Breakpoint firstStageHz[] = { { 0, 2400 }, { 0.2, 2800 }, { 0.5, 2950 }, { 0.8, 3200 }, { 1, 4500 } };
inline constexpr Breakpoint secondStageHz[] = { { 0, 2800 }, { 1, 3200 } };

/** What most clipping stages amplify by, at 0 dB drive. */
inline constexpr double firstStageGain = 5.956621435290105;

/** A low-pass whose capacitor charges through a clipper. The bias makes it clip one half of the wave earlier. */
template <typename T>
class ClippingLowpass
{
public:
    /** The kind of FxShaperSettings. What comes out reaches the ceiling. */
    void prepare (int kind, double newCeiling = 1)
    {
        clipper.update ({ .kind = kind });
        ceiling = T (newCeiling);
    }
    void prepare (const FxLookupTable<T>& curve) { clipper.setCurve (curve); }

    void setBias (double newBias) { setBias (newBias, clipper.evaluate (T (newBias))); }
    /** The rest is taken off the clipper's output. */
    void setBias (double newBias, double newRest)
    {
        bias = T (newBias);
        rest = T (newRest);
        clipper.reset (lastInput + bias); // its last sample moves along, or the step would click
    }

    /** The gain of quiet sounds below the cutoff; negative where the stage inverts. */
    void design (double sampleRate, double hz, double gain)
    {
        FxOnePoleLowpass lowpass;
        lowpass.design (sampleRate, hz, gain);
        pole = T (-lowpass.a1);
        input = T (lowpass.b0) / ceiling;
    }

    T process (T x)
    {
        // The clipper is half a sample late, so the charge is taken where it will be by then.
        const T before = std::exchange (lastCharge, charge);
        lastInput = input * x + pole * (charge + (charge - before) / 2);
        charge = clipper.process (lastInput + bias) - rest;
        return ceiling * charge;
    }

    void reset()
    {
        clipper.reset (bias);
        charge = lastCharge = lastInput = 0;
    }

    /** Charges it as a long silence does, and returns what comes out then: not zero where the rest isn't its own. */
    T settle()
    {
        T y = 0;
        for (int i = 0; i < 200; ++i)
            y = process (0);
        return y;
    }

private:
    FxMeanCurve<T> clipper;
    T bias = 0, rest = 0, ceiling = 1, pole = 0, input = 0;
    T charge = 0, lastCharge = 0, lastInput = 0;
};

/** What rises above a threshold charges a capacitor, which pulls the signal down: loud notes go off centre. */
class SaggingInput
{
public:
    void design (double sampleRate, double gain = 1.4) { charge.design (sampleRate, 4, gain); }

    template <typename T>
    T process (T x)
    {
        return x - charge.process (x > T (0.1) ? x - T (0.1) : T (0));
    }

    void reset() { charge.reset(); }

private:
    FxOnePoleLowpass charge;
};

/** A transistor that conducts only while its input is pulled low, in pulses that move its own bias. */
template <typename T>
class PulsingTransistor
{
public:
    void design (double sampleRate)
    {
        blocker.design ({ sampleRate, FxFirstOrderFilter::highPass, 2 });
        bias.design (sampleRate, 6, 3.981071705534973);
    }

    T process (T x)
    {
        const T last = std::exchange (base, (x + T (bias.get())) / 3 + T (1.2));
        const T y = blocker.process (getMeanCurrent (std::min (last, base), std::max (last, base)));
        bias.process (y);
        return y;
    }

    T getBias() const { return T (bias.get()); }

    void reset()
    {
        blocker.reset();
        bias.reset();
        base = T (1.2);
    }

private:
    /** While the base goes from one voltage to another: 3.6 v - 1.2 v^3 - 1/3 up to 1, then nothing. */
    static T getMeanCurrent (T low, T high)
    {
        if (low >= 1)
            return 0;
        const T top = std::min (high, T (1)), share = high > 1 ? (1 - low) / (high - low) : T (1);
        return share * ((low + top) * (T (1.8) - T (0.3) * (low * low + top * top)) - T (1.0 / 3));
    }

    FxFirstOrderFilter blocker;
    FxOnePoleLowpass bias;
    T base = T (1.2);
};
