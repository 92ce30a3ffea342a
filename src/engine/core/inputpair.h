#pragma once

#include "common/glide.h"

#include <algorithm>
#include <array>
#include <cmath>

/** The two inputs of an interface. Whoever plugs the guitar into one of them is as loud as with both: an input without
   a cable hears what the other one does. Stereo stays stereo. */
class InputPair
{
public:
    void prepare (double sampleRate)
    {
        longestPause = (int) (10 * sampleRate);
        fadeLength = (int) (0.015 * sampleRate);
        for (auto& input : inputs)
        {
            input.pause = longestPause;
            input.share.jumpTo (0);
        }
    }

    void process (float* left, float* right, int count)
    {
        const std::array heard{ isHeard (left, count), isHeard (right, count) };
        for (size_t i = 0; i < 2; ++i)
            if (heard[i])
                inputs[i].pause = 0;
            else if (heard[1 - i])
                inputs[i].pause = std::min (inputs[i].pause + count, longestPause);

        for (size_t i = 0; i < 2; ++i)
        {
            const bool isEmpty = inputs[i].pause == longestPause && inputs[1 - i].pause < longestPause;
            if (const float share = isEmpty ? 1.0f : 0.0f; inputs[i].share.getTarget() != share)
                inputs[i].share.glideTo (share, fadeLength);
        }
        for (int i = 0; i < count; ++i)
        {
            const float difference = right[i] - left[i];
            left[i] += difference * inputs[0].share.next();
            right[i] -= difference * inputs[1].share.next();
        }
    }

private:
    static bool isHeard (const float* samples, int count)
    {
        constexpr float minus50Db = 0.00316f;
        return std::any_of (samples, samples + count, [] (float x) { return std::abs (x) > minus50Db; });
    }

    struct Input
    {
        int pause = 0;      ///< samples since it heard something, while the other one did
        glide<float> share; ///< of what the other one hears
    };
    std::array<Input, 2> inputs;
    int longestPause = 0, fadeLength = 0;
};
