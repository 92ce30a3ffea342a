#pragma once

#include "common/soundpause.h"

/** Waits for the end of a fade before the next one begins. Blocks move fades on: one that stands still isn't heard,
    since the pedal is off or another channel of the amplifier plays. It is waited for once, not for every change. */
class FadeWait
{
public:
    /** getSamplesLeft() tells how far the fade is, 0 at its end. */
    template <typename GetSamplesLeft>
    void wait (const GetSamplesLeft& getSamplesLeft)
    {
        const int start = getSamplesLeft();
        if (start == standing)
            return;
        int left = start;
        for (int i = 0; i < 100 && left > 0 && SoundPause::letSoundMoveOn(); ++i)
            left = getSamplesLeft();
        standing = left > 0 && left == start ? start : -1;
    }

private:
    int standing = -1; ///< where the last fade stood that was waited for in vain
};
