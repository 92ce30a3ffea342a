#pragma once

#include "circuit/standard_digital.h"
#include "common/glide.h"
#include "effects/modulation/glidingdelay.h"

#include <array>

/** A delay whose time swings around a centre. With a short centre it is a chorus, with a long one an echo that drifts
    like worn tape. The centre follows a knob, the tempo or the player's tapping. */
template <typename T>
class chorus_circuit final : public standard_digital<T>
{
public:
    explicit chorus_circuit (const CircuitSetup& setup);

    void declareParameters() override;
    void initFromParameters() override;
    bool parameterChanged (const juce::String& name, const juce::var& value) override;
    juce::var getParameterRaw (const juce::String& name) override;
    processRoutine getProcessRoutine (bool mono) override;
    void reset() override;
    double getEchoSeconds() const override { return line.getLength() / this->sampleRate; }

    /** One tap at a time that only grows. From the fourth on, the centre takes the mean pace of the last three beats.
     */
    void tap (double milliseconds);

private:
    /** What the second input does to the speed of the swing. */
    enum Speed
    {
        fixed,
        followsInput,
        followsInverse
    };

    void takeRate();
    void applyDepth (int glideLength);

    template <Speed speed>
    void runMono();
    template <Speed speed>
    void runStereo();
    template <Speed speed>
    static double speedFactor (float control);
    T processChannel (T x, int channel);

    GlidingDelay<T> line;
    glide<double> amplitude, centre; ///< of the swing, in samples
    double phase = 0, increment = 0, phaseOfRight = 0, highestHz = 0;
    double speed = 1;

    std::array<double, 4> taps{}; ///< the last ones in milliseconds, the newest at the end
    int tapCount = 0;
};

extern template class chorus_circuit<float>;
extern template class chorus_circuit<double>;
