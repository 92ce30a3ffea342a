/*
 * Declares a stereo panner: changed settings write their targets into two Side records, and
 * processSide() reads them for each sample.
 */
#pragma once

#include "circuit/standard_digital.h"
#include "common/glide.h"
#include "dsp/genfilter.h"
#include "effects/modulation/glidingdelay.h"

#include <array>

/** Places a signal between the speakers in three ways at once: one side becomes softer, later or darker. */
template <typename T>
class super_pan final : public standard_digital<T>
{
public:
    explicit super_pan (const CircuitSetup& setup);

    void declareParameters() override;
    void initFromParameters() override;
    bool parameterChanged (const juce::String& name, const juce::var& value) override;
    void reset() override;

    void processMono() override;
    void processStereo() override;

private:
    struct Side
    {
        /* Below zero while the phase is inverted. */
        glide<T> gain;
        /* In samples, where the reading head of this side walks to; at least one of the two sides
           is at 0. */
        double delay = 0;
        genfilter<T> lowPass;
    };

    void applyVolume (int glideLength);
    void applyHaas();
    void applyFilter (double glideMs);
    T processSide (T x, int side);

    std::array<Side, 2> sides;
    GlidingDelay<T> line;
};

extern template class super_pan<float>;
extern template class super_pan<double>;
