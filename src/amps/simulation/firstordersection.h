#pragma once

#include "amps/simulation/glidingcoefficients.h"

enum class FirstOrderType
{
    lowPass,
    highPass,
    lowShelf,  // the shelf gain counts at 0 Hz
    highShelf, // the shelf gain counts at the top
    gain,
    rawLowPass,  // without the factor that makes the pass band 1
    rawHighPass, // the same
    unityLowPass
};

/** H(z) = (b0 + b1/z) / (1 + a1/z): the coupling capacitors, cathode shelves and presence controls of an amplifier. */
class FirstOrderSection
{
public:
    FirstOrderSection() { coefficients.setTargets ({ 1, 0, 0 }); }

    void setSampleRate (double newRate) { sampleRate = newRate; }

    /** Gains are linear. An inverted section undoes the designed one. */
    void designFirstOrderSection (FirstOrderType type, double frequency, double shelfGain = 1, double gain = 1,
                                  bool invert = false, bool quantise = true, int headroomBits = 0);
    void setFirstOrderSection (double a1, double b0, double b1, bool quantise, int headroomBits);
    void scaleNumerator (double gain);

    /** The last design, whether the section has reached it or not. */
    double getB0() const { return coefficients.getTargets()[0]; }
    double getB1() const { return coefficients.getTargets()[1]; }
    double getA1() const { return coefficients.getTargets()[2]; }

    void setGlide (double rate) { coefficients.setGlide (rate); }
    void glide() { coefficients.glide(); }
    void jump() { coefficients.jump(); }
    bool isMoving() const { return coefficients.isMoving(); }
    void clear() { state = 0; }

    template <size_t K>
    void process (std::array<float, K>& block)
    {
        const float b0 = coefficients[0], b1 = coefficients[1], a1 = coefficients[2];
        float s = state;
        for (auto& x : block)
        {
            const float y = b0 * x + s;
            s = b1 * x - a1 * y;
            x = y;
        }
        state = s;
    }

private:
    double sampleRate = 44100;
    GlidingCoefficients<float, 3> coefficients; // b0, b1, a1
    float state = 0;
};
