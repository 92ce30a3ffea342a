#pragma once

#include "amps/simulation/glidingcoefficients.h"

enum class OnePoleType
{
    lowPass,
    highPass, // the pole mirrored to the top
    cosineLowPass,
    cosineHighPass,
    rawLowPass // without the factor that makes the pass band 1
};

/** y = b0 x - a1 (last y): the roll-off of a stage, and everything that follows the signal slowly. */
class OnePoleSection
{
public:
    OnePoleSection() { coefficients.setTargets ({ 1, 0 }); }

    void setSampleRate (double newRate) { sampleRate = newRate; }

    /** A frequency that isn't below half the sample rate leaves only the gain. */
    void designOnePoleCoefficients (OnePoleType type, double frequency, double gain = 1, bool quantise = true,
                                    int headroomBits = 0);
    void setOnePoleCoefficients (double a1, double b0) { coefficients.setTargets ({ b0, a1 }); }

    double getTargetB0() const { return coefficients.getTargets()[0]; }
    double getTargetA1() const { return coefficients.getTargets()[1]; }
    float getB0() const { return coefficients[0]; }
    float getA1() const { return coefficients[1]; }

    void setGlide (double rate) { coefficients.setGlide (rate); }
    void glide() { coefficients.glide(); }
    void jump() { coefficients.jump(); }
    bool isMoving() const { return coefficients.isMoving(); }
    void clear() { last = 0; }

    float next (float x) { return last = coefficients[0] * x - coefficients[1] * last; }

    template <size_t K>
    void process (std::array<float, K>& block)
    {
        const float b0 = coefficients[0], a1 = coefficients[1];
        float y = last;
        for (auto& x : block)
            x = y = b0 * x - a1 * y;
        last = y;
    }

private:
    double sampleRate = 44100;
    GlidingCoefficients<float, 2> coefficients; // b0, a1
    float last = 0;
};
