#pragma once

#include <vector>

#include "dsp/alignedbuffer.h"

/** Changes the sample rate of whole recordings, impulses and spectra with a six-point spline. */
template <typename T>
class jsimpleresample
{
public:
    jsimpleresample (float source, float target) : sourceRate (source), targetRate (target) {}
    virtual ~jsimpleresample() = default;

    /** Takes `count` values for each of the interleaved channels and gives int (count * target / source). */
    std::vector<T> resample (const T* values, int count, int channels = 1) const;

    /** The same for one channel, in place. */
    void resample (alignedbuffer<T>& buffer) const;

    /** Removes what the change of rate would fold back or mirror: once before it, once after it. */
    void antiAliasFilter (alignedbuffer<T>& buffer, bool beforeChange, float cutoffHz) const;

private:
    float sourceRate, targetRate;
};

extern template class jsimpleresample<float>;
extern template class jsimpleresample<double>;
