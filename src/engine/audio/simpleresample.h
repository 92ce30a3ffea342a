#pragma once

#include <vector>

#include "dsp/math/alignedbuffer.h"

/** Changes the sample rate of whole recordings, impulses and spectra with a six-point spline. */
template <typename T>
class jsimpleresample
{
public:
    jsimpleresample (float sourceRate, float targetRate);
    virtual ~jsimpleresample() = default;

    /** `count` values for each of the interleaved channels in, int (count * target / source) values out. */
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
