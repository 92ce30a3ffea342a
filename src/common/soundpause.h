#pragma once

#include <juce_core/juce_core.h>

/** Lets the sound move on while a change waits for a fade. An engine that plays an export goes in step with the thread
    that changes something, and derives from this; everywhere else the time itself moves on. No lock that blocks need
   may be held meanwhile. */
class SoundPause
{
public:
    virtual ~SoundPause() = default;

    /** A millisecond, or a short piece of an export. False when nothing plays that could fade. */
    static bool letSoundMoveOn()
    {
        if (ofThisThread != nullptr)
            return ofThisThread->pause();
        juce::Thread::sleep (1);
        return true;
    }

    /** When a change is heard, in milliseconds since some moment: in an export the time of the sound, else that of the
        clock. */
    static double getMilliseconds()
    {
        return ofThisThread != nullptr ? ofThisThread->getTime() : juce::Time::getMillisecondCounterHiRes();
    }

protected:
    void useForThisThread() { ofThisThread = this; }
    virtual bool pause() = 0;
    virtual double getTime() const = 0;

private:
    static inline thread_local SoundPause* ofThisThread = nullptr;
};
