#pragma once

/** Lets a pedal change something that would click: the sound fades out, the change is made in the silence, and the
    sound comes back. */
class FxMutedChange
{
public:
    /** The time is that of one fade. */
    void prepare (float sampleRate, float seconds) { step = 1 / (sampleRate * seconds); }

    void reset()
    {
        level = 1;
        direction = 0;
    }

    bool isFading() const { return direction != 0; }

    /** The level for the next sample. The change is made as soon as nothing is heard. When it is no longer wanted
        before that, the sound is back at once. */
    template <class Change>
    float advance (bool isWanted, Change&& change)
    {
        if (direction == 0 && isWanted)
            direction = -1;
        else if (direction < 0 && !isWanted)
            reset();

        level += (float) direction * step;
        if (level <= 0)
        {
            level = 0;
            direction = 1;
            change();
        }
        else if (level >= 1)
            reset();
        return level;
    }

private:
    float level = 1, step = 1;
    int direction = 0; ///< -1 while it fades out, 1 while it comes back
};
