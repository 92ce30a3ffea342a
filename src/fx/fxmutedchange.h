#pragma once

#include <algorithm>

/** Lets a pedal change something that would click: the sound fades out, the change is made in the silence, and the
    sound comes back. */
class FxMutedChange
{
public:
    /** The time is that of one fade. */
    void prepare (float sampleRate, float seconds) { step = 1 / (sampleRate * seconds); }

    void reset() { level = 1; }
    bool isFading() const { return level < 1; }

    /** The level for the next sample. The change is made as soon as nothing is heard, and must end the wish for it. A
        wish that ends before lets the sound come back from where it is. */
    template <class Change>
    float advance (bool isWanted, Change&& change)
    {
        level = std::clamp (isWanted ? level - step : level + step, 0.0f, 1.0f);
        if (isWanted && level <= 0)
            change();
        return level;
    }

private:
    float level = 1, step = 1;
};
