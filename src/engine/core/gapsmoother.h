#pragma once

#include <algorithm>
#include <array>

/** Takes the click out of the silence that an operation needs: what played last dies away within 3 ms instead of
    stopping dead, and the sound comes back as gently. Channels may be null. */
class gapsmoother
{
public:
    void fillGap (float* const* channels, int count)
    {
        for (size_t c = 0; c < last.size(); ++c)
            if (channels[c] != nullptr)
                for (int i = 0; i < count; ++i)
                    channels[c][i] = last[c] * std::max (0.0f, 1.0f - (float) (position + i) / length);
        position = std::min (position + count, (int) length);
    }

    void followSound (float* const* channels, int count)
    {
        for (size_t c = 0; c < last.size(); ++c)
            if (channels[c] != nullptr)
            {
                for (int i = 0; i < std::min (count, position); ++i)
                    channels[c][i] *= 1.0f - (float) (position - i) / length;
                last[c] = channels[c][count - 1];
            }
        position = std::max (position - count, 0);
    }

private:
    static constexpr float length = 128.0f;

    std::array<float, 2> last{};
    int position = 0; ///< 0 while the sound plays, up to `length` in silence
};
