#pragma once

#include "dsp/alut.h"

#include <array>
#include <cmath>
#include <utility>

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
        auto& core = cores[size_t (channel)];
        core.flux = leak * (core.flux + inputGain * v);
        core.segment = curve.findSegment (std::abs (core.flux), core.segment);
        const T size = curve.valueAt (std::abs (core.flux), core.segment), b = core.flux >= 0 ? size : -size;
        return outputGain * (b - std::exchange (core.last, b));
    }

    void getPlotSamples (double& from, double& to, std::vector<double>& values) override
    {
        curve.getPlotSamples (from, to, values);
    }

private:
    struct Core
    {
        T flux = 0, last = 0;
        int segment = 0; ///< of the curve
    };

    std::array<Core, 2> cores; ///< for two channels
    T inputGain = 1, outputGain = 1, leak = 1;
    alut<T, 512> curve; // for flux in one direction; the other mirrors it
};

extern template class irontransformer<float>;
extern template class irontransformer<double>;
