#pragma once

#include "dsp/breakpoints.h"
#include "fx/fxfilters.h"
#include "fx/fxlookuptable.h"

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

    void setBias (double newBias) { setBias (newBias, clipper.evaluate (T (newBias))); }
    /** The rest is taken off the clipper's output. */
    void setBias (double newBias, double newRest)
    {
        bias = T (newBias);
        rest = T (newRest);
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
        charge = clipper.evaluate (input * x + pole * charge + bias) - rest;
        return ceiling * charge;
    }

    void reset() { charge = 0; }

private:
    FxLookupTable<T> clipper;
    T bias = 0, rest = 0, ceiling = 1, pole = 0, input = 0;
    T charge = 0;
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
        const T base = (x + T (bias.get())) / 3 + T (1.2);
        const T current = base > 1 ? T (0) : base * (T (3.6) - T (1.2) * base * base) - T (1.0 / 3);
        const T y = blocker.process (current);
        bias.process (y);
        return y;
    }

    T getBias() const { return T (bias.get()); }

    void reset()
    {
        blocker.reset();
        bias.reset();
    }

private:
    FxFirstOrderFilter blocker;
    FxOnePoleLowpass bias;
};
