#pragma once

#include <atomic>
#include <juce_events/juce_events.h>
#include <map>

/** Notices when the interface that the guitar comes in by is pulled out. A sound server tells nobody: it goes on at
   once with the next microphone and loudspeakers, and those of a laptop howl. So nothing may come in until an interface
   is plugged in and records, or the player takes another one than the server did. */
class InterfaceWatch : private juce::Timer
{
public:
    /** The folder is where the system lists its sound cards. Systems without one aren't watched. */
    explicit InterfaceWatch (const juce::File& soundCards) : folder (soundCards) {}

    void start();
    void stop();
    bool isWatching() const { return isTimerRunning(); }

    bool isPulledOut() const { return pulledOut; } ///< any thread

private:
    struct SoundCards
    {
        juce::StringArray all, recording;
        bool isOurs = false; ///< this program records by itself, so no server can put another one in the place
    };
    SoundCards findSoundCards() const;
    void timerCallback() override;

    struct Recording
    {
        int looksAgo;
        juce::StringArray cards; ///< all that recorded at the same time
    };

    const juce::File folder;
    std::map<juce::String, Recording> recorded; ///< the last one of each card
    juce::StringArray left;                     ///< when the interface was pulled out
    juce::StringArray successors;               ///< what the server took in its place
    std::atomic<bool> pulledOut{ false };
};
