#pragma once

#include <utility>

/** What a message of a controller means to a switch. */
enum class Press
{
    none,    ///< the foot has left it, or a pedal is on its way
    fresh,   ///< down, after it was up
    again,   ///< down once more, without ever having been up
    repeated ///< no foot: a host says once more where it stands
};

/** Tells the presses of one controller from its releases. Some boards say 127 while the foot is down and 0 afterwards.
    Others latch, and say 127 and 0 in turn, each for a press. Others again say 127 every time. */
class FootSwitch
{
public:
    /** It may be down already, for all that anybody knows. */
    void forget() { last = unknown; }

    /** To be told of each message, in order. */
    Press hear (int value, double milliseconds)
    {
        constexpr int down = 64, end = 127;
        const int before = std::exchange (last, value);
        if (value >= down)
        {
            const bool isAgain = value == before || (before == unknown && value == end);
            if (isAgain || before < down)
            {
                upFor = milliseconds - releasedAt;
                pressedAt = milliseconds;
            }
            return isAgain ? Press::again : before < down ? Press::fresh : Press::none;
        }
        releasedAt = milliseconds;
        return before == end && value == 0 && isNextPress (milliseconds - pressedAt) ? Press::fresh : Press::none;
    }

private:
    /** No foot presses a latching switch twice within so short a time, or long before the beat that it taps. One that
        was let go so early doesn't latch, and is believed for some more times, also when the foot rests on it. */
    bool isNextPress (double heldFor)
    {
        constexpr double shortestStep = 300, longestBeat = 2000;
        constexpr int timesBelieved = 4;
        const bool isBeforeBeat = upFor < longestBeat && 1.5 * heldFor < upFor;
        if (heldFor < shortestStep || isBeforeBeat)
            belief = timesBelieved;
        if (belief == 0)
            return true;
        --belief;
        return false;
    }

    static constexpr int unknown = -1;
    int last = 0;
    double pressedAt = 0, releasedAt = 0;
    double upFor = 0; ///< before it was pressed
    int belief = 0;   ///< for how many more releases it is taken for one that doesn't latch
};
