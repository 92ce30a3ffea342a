#pragma once

#include "dsp/alut.h"

#include <array>

/** The output transformer of a power stage: its core saturates at low frequencies and passes no constant level. */
template <typename T>
class irontransformer final : public mathkernel
{
public:
    /** Draws the magnetising curve. More saturation drives the core harder, more leakage loses the lows earlier;
        1 is an ordinary transformer. */
    void prepare (double saturation, double leakage, double sampleRate);

    T processSample (T v, int channel)
    {
        auto& f = flux[size_t (channel)];
        f = leak * (f + inputGain * v);
        const T b = f >= 0 ? curve.evaluate (f) : -curve.evaluate (-f);
        const T change = b - last[size_t (channel)];
        last[size_t (channel)] = b;
        return change * outputGain;
    }

    void getPlotSamples (double& from, double& to, std::vector<double>& values) override
    {
        curve.getPlotSamples (from, to, values);
    }

private:
    std::array<T, 2> flux{}, last{};
    T inputGain = 1, outputGain = 1, leak = 1;
    alut<T, 512> curve; // for flux in one direction; the other mirrors it
};

extern template class irontransformer<float>;
extern template class irontransformer<double>;
