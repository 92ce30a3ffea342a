#pragma once

#include "dsp/alignedbuffer.h"
#include <array>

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

/** Two channels of a block and how many of them hold sound. A module that runs in mono reads and writes only the left
    one. */
struct stereobuffer
{
    alignedbuffer<float> left, right;
    int channelsInUse = 0; ///< 1 or 2

    void allocate (int length)
    {
        left.allocate (length);
        right.allocate (length);
    }

    /** Null for a channel that isn't in use. */
    std::array<float*, 2> getChannels() { return { left.data(), channelsInUse == 2 ? right.data() : nullptr }; }

    /** Mixes both channels to one, or doubles the one. */
    void setChannels (int channels, int count)
    {
        if (channelsInUse == 2 && channels == 1)
            mixToMono (left.data(), right.data(), left.data(), count);
        else if (channelsInUse == 1 && channels == 2)
            duplicateToStereo (left.data(), left.data(), right.data(), count);
        channelsInUse = channels;
    }

    void copyFrom (const stereobuffer& source, int count)
    {
        channelsInUse = source.channelsInUse;
        std::copy_n (source.left.data(), count, left.data());
        if (channelsInUse == 2)
            std::copy_n (source.right.data(), count, right.data());
    }

    void silence (int count)
    {
        channelsInUse = 2;
        std::fill_n (left.data(), count, 0.0f);
        std::fill_n (right.data(), count, 0.0f);
    }
};
