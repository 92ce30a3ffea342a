#pragma once

/** What travels between circuits: one sample of the left and the right channel, single precision everywhere. */
struct SamplePair
{
    float left = 0, right = 0;

    template <typename T>
    void set (T newLeft, T newRight)
    {
        left = static_cast<float> (newLeft);
        right = static_cast<float> (newRight);
    }

    template <typename T>
    void set (T both)
    {
        left = right = static_cast<float> (both);
    }
};
