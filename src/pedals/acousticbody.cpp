/*
 * Computes two impulse responses for an instrument body, a plain and a wooden one, from loudness
 * curves in decibels. makeAcousticBody picks the instrument and calls makeResponse once per curve;
 * that adds the instrument's resonances, derives the matching phases through the logarithm of the
 * spectrum, and cuts the result to a short faded response. Nothing is kept between calls except
 * the constant table of instruments.
 */
#include "pedals/acousticbody.h"

#include "dsp/fftreal.h"
#include "dsp/monotonecurve.h"
#include "fx/fxratescale.h"

#include <cmath>
#include <span>
#include <vector>

// Decibels by frequency in Hz.
static constexpr Breakpoint plainSound[] = { { 0, 21.969 },     { 700, 21.266 },   { 1000, 21.765 },  { 1500, 21.353 },
                                             { 2000, 13.899 },  { 2500, 14.706 },  { 3000, 19.025 },  { 4000, 24.902 },
                                             { 5000, 27.438 },  { 6000, 26.781 },  { 7000, 29.352 },  { 8000, 35.256 },
                                             { 9000, 40.407 },  { 10000, 40.940 }, { 11000, 36.620 }, { 12000, 32.595 },
                                             { 13000, 32.772 }, { 14000, 35.905 }, { 15000, 35.834 }, { 16000, 26.829 },
                                             { 17000, 11.284 }, { 18000, -1.407 }, { 19000, -2.051 }, { 20000, 10.772 },
                                             { 21000, 27.315 }, { 22050, 34.608 }, { 24000, 0.001 } };
static constexpr Breakpoint woodenSound[] = {
    { 0, 38.496 },     { 80, 41.647 },    { 200, 44.323 },    { 400, 40.035 },    { 700, 35.127 },    { 1000, 38.395 },
    { 1500, 29.249 },  { 2000, 26.363 },  { 2500, 25.650 },   { 3000, 25.845 },   { 4000, 25.838 },   { 5000, 26.336 },
    { 6000, 27.230 },  { 7000, 30.450 },  { 8000, 35.280 },   { 9000, 39.106 },   { 10000, 39.707 },  { 11000, 36.544 },
    { 12000, 32.155 }, { 13000, 28.782 }, { 14000, 27.559 },  { 15000, 26.484 },  { 16000, 21.830 },  { 17000, 12.616 },
    { 18000, 1.453 },  { 19000, -7.420 }, { 20000, -11.585 }, { 21000, -12.081 }, { 22050, -12.154 }, { 24000, -12.000 }
};

/** What one instrument has of its own: a hill at a frequency, half as high at its width to both sides. */
struct Resonance
{
    // For { 105, 30, 2.5 } the curve rises by 2.5 dB at 105 Hz and by 1.25 dB at 75 and 135 Hz.
    // Negative decibels make a dip, and the width must not be zero.
    double hz, width, decibels;
};

struct Instrument
{
    double decibels; ///< brings all to the same loudness at 1 kHz
    std::vector<Resonance> plain, wooden;
};

static const Instrument& getInstrument (int index)
{
    // Built on the first call and kept. The index isn't checked, so it has to lie from 0 to
    // numAcousticBodies - 1.
    static const Instrument instruments[numAcousticBodies] = {
        { 0, {}, { { 105, 30, 2.5 }, { 205, 40, 5 }, { 390, 60, 2 } } },
        { 0.7, { { 9500, 2500, -6 } }, { { 92, 28, 4.5 }, { 182, 38, 5.5 }, { 290, 50, 3 }, { 9500, 2500, -4 } } },
        { -0.4,
          { { 2600, 900, 4 }, { 10500, 2500, -5 } },
          { { 120, 32, 2 }, { 232, 45, 5 }, { 470, 80, 3 }, { 2600, 900, 6 } } },
        { -0.8,
          { { 1800, 450, 3 }, { 9000, 3000, -9 } },
          { { 100, 30, 1 }, { 212, 38, 7.5 }, { 720, 140, 2 }, { 1800, 450, 5 } } },
    };
    return instruments[index];
}

/** The shortest response that has the given loudness at each frequency: all of it comes as early as it can. */
static AcousticBody::Response makeResponse (std::span<const Breakpoint> curve, std::span<const Resonance> resonances,
                                            double gain, double sampleRate)
{
    // The size stays a power of two, as the transform needs, and grows until a bin is at most 12
    // Hz wide: 4096 at 48 kHz, 8192 at 96 kHz.
    int size = 4096;
    while (size < sampleRate / 12)
        size *= 2;
    const int half = size / 2;
    ffft::FFTReal<double> fft (size);
    std::vector<double> spectrum ((size_t) size), signal ((size_t) size);

    for (int i = 0; i <= half; ++i)
    {
        const double hz = i * sampleRate / size;
        double decibels = gain + interpolateMonotone (curve, hz);
        for (const auto& resonance : resonances)
            decibels += resonance.decibels / (1 + std::pow ((hz - resonance.hz) / resonance.width, 2));
        // Decibels become natural logarithms, so 20 dB is 2.303 and exp gives 10. The upper half
        // of the array holds imaginary parts and stays zero.
        spectrum[(size_t) i] = decibels * std::log (10.0) / 20;
    }

    // The logarithm's own echo, folded to one side, has the phases that belong to the loudness.
    fft.doIfft (spectrum.data(), signal.data());
    // The inverse transform doesn't scale, hence the division by size. Entries 0 and half have no
    // mirror image and count once.
    for (int i = 0; i < size; ++i)
        signal[(size_t) i] *= (i == 0 || i == half ? 1.0 : i < half ? 2.0 : 0.0) / size;
    fft.doFft (spectrum.data(), signal.data());
    for (int i = 0; i <= half; ++i)
    {
        // These two bins have no imaginary part. For i = 0 the index half + i would hit the real
        // part of the last bin, and for i = half it would run past the end.
        const bool isReal = i == 0 || i == half;
        const double loudness = std::exp (spectrum[(size_t) i]);
        const double phase = isReal ? 0 : spectrum[(size_t) (half + i)];
        spectrum[(size_t) i] = loudness * std::cos (phase);
        if (!isReal)
            spectrum[(size_t) (half + i)] = loudness * std::sin (phase);
    }
    fft.doIfft (spectrum.data(), signal.data());

    // At a rate scale of 1 this keeps 512 samples and fades the last 128, from sample 384. The
    // length must not exceed size.
    const int length = 512 * getRateScale (sampleRate), fade = length / 4, fadeStart = length - fade;
    AcousticBody::Response result ((size_t) length);
    for (int i = 0; i < length; ++i)
    {
        const double end = i < fadeStart ? 1 : 0.5 + 0.5 * std::cos (3.141592653589793 * (i - fadeStart + 0.5) / fade);
        result[(size_t) i] = signal[(size_t) i] * end / size;
    }
    return result;
}

AcousticBody makeAcousticBody (int index, double sampleRate)
{
    const auto& instrument = getInstrument (index);
    // Both responses get the same level correction, so the balance between them stays that of the
    // curves and resonances.
    return { makeResponse (plainSound, instrument.plain, instrument.decibels, sampleRate),
             makeResponse (woodenSound, instrument.wooden, instrument.decibels, sampleRate) };
}
