#pragma once

#include "dsp/biquadcascade.h"

/** Conjugate poles with their zeros, or one real pole, whose second pole and zero are 0. */
struct poleZeroPair
{
    std::complex<double> pole1, pole2, zero1, zero2;
};

/** The poles and zeros of a filter, analog or digital, and the gain that it has at one frequency. */
struct poleZeroLayout
{
    static constexpr int maxOrder = 2 * biquadCascade::capacity;

    int poleCount = 0;
    std::array<poleZeroPair, biquadCascade::capacity> pairs;
    double normalW = 0.0; ///< where the gain is fixed: 0 in a prototype, radians per sample in a digital layout
    double normalGain = 1.0;

    void clear() { poleCount = 0; }
    void addConjugates (std::complex<double> pole, std::complex<double> zero);
    void addSingle (std::complex<double> pole, std::complex<double> zero);
};

/** The bilinear transforms from a prototype with its edge at 1 rad/s to a cutoff of fc cycles per sample. */
poleZeroLayout lowPassTransform (double fc, const poleZeroLayout& analog);
poleZeroLayout highPassTransform (double fc, const poleZeroLayout& analog);

// Prototypes keep their last design: a new sample rate or cutoff costs only the transform.

class butterworthAnalogPrototype
{
public:
    const poleZeroLayout& design (int order);

private:
    poleZeroLayout layout;
    int cachedOrder = -1;
};

class chebyshev1AnalogPrototype
{
public:
    const poleZeroLayout& design (int order, double rippleDb);

private:
    poleZeroLayout layout;
    int cachedOrder = -1;
    double cachedRippleDb = 0.0;
};

/** Low-pass with a rippling passband and zeros in the stopband. A more negative rolloff falls more steeply and
    attenuates less; it counts from -10 to 10. */
class ellipticAnalogPrototype
{
public:
    const poleZeroLayout& design (int order, double rippleDb, double rolloff);

private:
    poleZeroLayout layout;
    int cachedOrder = -1;
    double cachedRippleDb = 0.0, cachedRolloff = 0.0;
};

// The design kinds. Orders run from 1 to 16; a cutoff from half the sample rate up counts as just below it.

struct butterworthLowPass : biquadCascade
{
    void setup (int order, double sampleRate, double cutoffHz);

private:
    butterworthAnalogPrototype prototype;
};

struct chebyshev1LowPass : biquadCascade
{
    void setup (int order, double sampleRate, double cutoffHz, double rippleDb);

private:
    chebyshev1AnalogPrototype prototype;
};

struct chebyshev1HighPass : biquadCascade
{
    void setup (int order, double sampleRate, double cutoffHz, double rippleDb);

private:
    chebyshev1AnalogPrototype prototype;
};

struct ellipticLowPass : biquadCascade
{
    void setup (int order, double sampleRate, double cutoffHz, double rippleDb, double rolloff);

private:
    ellipticAnalogPrototype prototype;
};

/** A design with the memory of its channels: set it up with setup() of the design, then filter in place. */
template <typename Design, int Channels>
struct DesignedFilter : Design
{
    std::array<biquadCascadeState, Channels> states;

    /** float or double samples of one channel. */
    template <typename T>
    void processChannel (int n, T* samples, int channel = 0)
    {
        this->process (n, samples, states[(size_t) channel]);
    }

    template <typename T>
    void processStereo (int n, T* const* channels)
    {
        static_assert (Channels == 2);
        processChannel (n, channels[0], 0);
        processChannel (n, channels[1], 1);
    }

    void clear()
    {
        for (auto& state : states)
            state.clear();
    }
};

using ellipticLowPassFilter = DesignedFilter<ellipticLowPass, 2>;
using monoEllipticLowPassFilter = DesignedFilter<ellipticLowPass, 1>;
using chebyshev1LowPassFilter = DesignedFilter<chebyshev1LowPass, 1>;
