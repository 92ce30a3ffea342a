#pragma once

#include "dsp/alignedbuffer.h"
#include "dsp/filterdesign.h"
#include <array>

/** The rate at which a module runs its circuits, against the engine's. */
enum class resamplemode
{
    none = 0,
    twice = 1,
    half = 2
};

/** Brings a module's blocks to twice or half the engine's rate and back. Pairs of samples are averaged or repeated,
   with an elliptic low-pass at the higher rate. */
class moduleresampler
{
public:
    using channels = std::array<float*, 2>;

    moduleresampler();

    void setMode (resamplemode newMode);
    double getInternalRate (double engineRate) const { return getInternalRate (engineRate, mode); }
    static double getInternalRate (double engineRate, resamplemode mode)
    {
        return mode == resamplemode::twice ? engineRate * 2.0
               : mode == resamplemode::half ? engineRate * 0.5
                                            : engineRate;
    }

    /** Starts from silence. */
    void reset();

    /** Converts a block and lets the channels point at the result. Returns its length. */
    int resampleBlockIn (channels& block, int sampleCount, int channelCount);
    void resampleBlockOut (const channels& internal, const channels& block, int internalCount, int sampleCount,
                           int channelCount);

private:
    /** What is left over when a block ends within a pair: one sample of each channel. */
    struct carry
    {
        bool isSet = false;
        std::array<float, 2> samples{};
    };

    void decimateByTwo (const channels& source, int sourceCount, const channels& destination, int channelCount);
    void interpolateByTwo (const channels& source, int sourceCount, const channels& destination, int count,
                           int channelCount);
    static void filter (ellipticLowPassFilter& lowPass, const channels& samples, int count, int channelCount);

    resamplemode mode = resamplemode::none;
    ellipticLowPassFilter decimationFilter, interpolationFilter;
    carry decimated, interpolated;
    std::array<alignedbuffer<float>, 2> buffers;
};
