#include "engine/core/chainmixer.h"

#include <cmath>

bool chainmixer::side::isPanned() const { return std::abs (pan - 0.5f) > 0.01f; }

void chainmixer::prepare (double sampleRate)
{
    for (auto& s : sides)
        s.delay.prepare (sampleRate, 50.0, 0.0);
}

void chainmixer::setMix (float mix)
{
    sides[0].level = 1.0f - mix;
    sides[1].level = mix;
}

void chainmixer::process (stereobuffer& a, stereobuffer& b, int count)
{
    const bool isStereo = a.channelsInUse == 2 || b.channelsInUse == 2 || sides[0].isPanned() || sides[1].isPanned();
    a.setChannels (isStereo ? 2 : 1, count);
    b.setChannels (isStereo ? 2 : 1, count);

    for (size_t channel = 0; channel < (size_t) a.channelsInUse; ++channel)
    {
        float* const x = channel == 0 ? a.left.data() : a.right.data();
        float* const y = channel == 0 ? b.left.data() : b.right.data();
        sides[0].delay.process (x, count, (int) channel);
        sides[1].delay.process (y, count, (int) channel);

        // A new gain is reached at the end of the block.
        float &gainA = sides[0].applied[channel], &gainB = sides[1].applied[channel];
        const float targetA = sides[0].getGain (channel);
        const float targetB = (invertB ? -1.0f : 1.0f) * sides[1].getGain (channel);
        const float stepA = (targetA - gainA) / (float) count, stepB = (targetB - gainB) / (float) count;
        for (int i = 0; i < count; ++i)
            x[i] = x[i] * (gainA + stepA * (float) (i + 1)) + y[i] * (gainB + stepB * (float) (i + 1));
        gainA = targetA;
        gainB = targetB;
    }
}
