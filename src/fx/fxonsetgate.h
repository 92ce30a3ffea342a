#pragma once

#include <algorithm>
#include <cmath>

/** Notices when a string is struck: the signal moves faster than it did lately. */
template <typename T>
class FxOnsetGate
{
public:
    struct Settings
    {
        T scale = 4;                  ///< of the difference between two samples
        T quietest = T (0.000316228); ///< scaled; nothing below it is an attack
        T holdSeconds = T (0.021);
        bool waitsForLouder = false; ///< after an attack only a much harder one counts, until the next look back
    };

    void prepare (T sampleRate, const Settings& newSettings)
    {
        settings = newSettings;
        window = T (0.08) * sampleRate;
        hold = settings.holdSeconds * sampleRate;
        reset();
    }

    void reset()
    {
        last = peak = threshold = windowLeft = holdLeft = 0;
        striking = hasBegun = triggered = false;
    }

    void process (T x)
    {
        const T difference = last - x, speed = settings.scale * std::abs (difference);
        last = x;
        peak = std::max (peak, speed);
        if (--windowLeft < 0)
        {
            windowLeft = window;
            threshold = sensitivity * peak;
            peak = 0;
        }

        const bool wasStriking = striking;
        triggered = speed > threshold && speed > settings.quietest;
        if (triggered)
        {
            striking = true;
            holdLeft = hold;
            threshold = 4 * difference; // with its sign: a rising edge goes on triggering
            if (settings.waitsForLouder)
            {
                threshold = 4 * sensitivity * peak;
                windowLeft = window;
                peak = 0;
            }
        }
        if (--holdLeft < 0)
        {
            striking = false;
            holdLeft = 0;
        }
        hasBegun = striking && !wasStriking;
    }

    /** A note began that nothing was heard to strike. */
    void strike()
    {
        striking = true;
        holdLeft = hold;
    }

    /** While the attack lasts. */
    bool isStriking() const { return striking; }
    /** At its first sample. */
    bool hasJustBegun() const { return hasBegun; }
    /** At each sample that moves fast enough. */
    bool hasTriggered() const { return triggered; }

private:
    static constexpr T sensitivity = T (1.78);

    Settings settings;
    T window = 0, hold = 0;
    T last = 0, peak = 0, threshold = 0, windowLeft = 0, holdLeft = 0;
    bool striking = false, hasBegun = false, triggered = false;
};
