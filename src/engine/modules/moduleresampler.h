#pragma once

#include "dsp/alignedbuffer.h"
#include "dsp/filterdesign.h"
#include <array>

/** The rate at which a module runs its circuits, against the engine's. */
enum class ResampleMode
{
    none = 0,
    twice = 1,
    half = 2
};

/** Brings a module's blocks to twice or half the engine's rate and back. Pairs of samples are averaged or repeated,
   with an elliptic low-pass at the higher rate. */
class ModuleResampler
{
public:
    using Channels = std::array<float*, 2>;

    ModuleResampler();

    void setMode (ResampleMode newMode);
    double getInternalRate (double engineRate) const { return getInternalRate (engineRate, mode); }
    /** Samples inside for each one outside. */
    double getFactor() const { return getInternalRate (1.0, mode); }
    static double getInternalRate (double engineRate, ResampleMode mode)
    {
        return mode == ResampleMode::twice  ? engineRate * 2.0
               : mode == ResampleMode::half ? engineRate * 0.5
                                            : engineRate;
    }

    /** Starts from silence. */
    void reset();

    /** Converts a block and lets the channels point at the result. Returns its length. */
    int resampleBlockIn (Channels& block, int sampleCount, int channelCount);
    void resampleBlockOut (const Channels& internal, const Channels& block, int internalCount, int sampleCount,
                           int channelCount);

private:
    /** What is left over when a block ends within a pair: one sample of each channel. */
    struct Carry
    {
        bool isSet = false;
        std::array<float, 2> samples{};
    };

    void decimateByTwo (const Channels& source, int sourceCount, const Channels& destination, int channelCount);
    void interpolateByTwo (const Channels& source, int sourceCount, const Channels& destination, int count,
                           int channelCount);
    static void filter (ellipticLowPassFilter& lowPass, const Channels& samples, int count, int channelCount);

    ResampleMode mode = ResampleMode::none;
    ellipticLowPassFilter decimationFilter, interpolationFilter;
    Carry decimated, interpolated;
    std::array<alignedbuffer<float>, 2> buffers;
};
