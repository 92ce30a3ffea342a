#pragma once

#include "amps/simulation/glidingcoefficients.h"

enum class BiquadType
{
    lowPass,
    highPass,
    bandPass,
    notch,
    peak,
    lowShelf,
    highShelf,
    slopedShelf, // a pair of resonators, as far apart as the slope says
    allPass,
    firstOrderLowPass,
    firstOrderHighPass,
    unity
};

struct BiquadDesign
{
    BiquadType type = BiquadType::unity;
    double frequency = 10000, gainDb = 0, outputGain = 1, q = 0.7;
    double slope = 0; // of the sloped shelf
};

/** H(z) = (b0 + b1/z + b2/z^2) / (1 + a1/z + a2/z^2): the peaks and shelves of an equaliser. */
class BiquadSection
{
public:
    BiquadSection() { coefficients.setTargets ({ 1, 0, 0, 0, 0 }); }

    void setSampleRate (double newRate) { sampleRate = newRate; }

    /** Outside 0 to half the sample rate only the output gain is left. */
    void designBiquadCoefficients (const BiquadDesign&, bool quantise = true, int numeratorBits = 0,
                                   int denominatorBits = 0);
    void setBiquadFromPolynomials (const std::array<double, 3>& denominator, const std::array<double, 3>& numerator,
                                   bool quantise = true, int numeratorBits = 0, int denominatorBits = 0);

    void setGlide (double rate) { coefficients.setGlide (rate); }
    void glide() { coefficients.glide(); }
    void jump() { coefficients.jump(); }
    bool isMoving() const { return coefficients.isMoving(); }
    void clear() { s1 = s2 = 0; }

    template <size_t K>
    void process (std::array<float, K>& block)
    {
        const float b0 = coefficients[0], b1 = coefficients[1], b2 = coefficients[2];
        const float a1 = coefficients[3], a2 = coefficients[4];
        float p = s1, q = s2;
        for (auto& x : block)
        {
            const float y = b0 * x + p;
            p = b1 * x + q - a1 * y;
            q = b2 * x - a2 * y;
            x = y;
        }
        s1 = p;
        s2 = q;
    }

private:
    double sampleRate = 44100;
    GlidingCoefficients<float, 5> coefficients; // b0, b1, b2, a1, a2
    float s1 = 0, s2 = 0;
};
