#pragma once

#include "dsp/alignedbuffer.h"

/** Two channels of a block and how many of them hold sound. A module that runs in mono reads and writes only the left
    one. */
struct stereobuffer
{
    alignedbuffer<float> left, right;
    int channelsInUse = 0; ///< 1 or 2
};

/** Brings a stereo block to mono: destination = (a + b) / 2. The destination may be one of the sources. */
inline void mixToMono (const float* a, const float* b, float* destination, int count)
{
    for (int i = 0; i < count; ++i)
        destination[i] = (a[i] + b[i]) * 0.5f;
}

/** Brings a mono block to stereo. The source may be one of the destinations. */
inline void duplicateToStereo (const float* source, float* left, float* right, int count)
{
    for (int i = 0; i < count; ++i)
        left[i] = right[i] = source[i];
}
