#pragma once

#include <array>
#include <atomic>
#include <juce_audio_basics/juce_audio_basics.h>
#include <vector>

/** What stands before the player's feet: it remembers where each pedal stands. All gig slots share one, and so do all
    MIDI channels. */
class MidiBoard
{
public:
    /** To be told of every message, in order. True when a controller says 127 once more. The audio thread. */
    bool hear (const juce::MidiMessageMetadata& message);

    /** Grows with every message of a pedal. */
    juce::uint32 getMoveCount() const { return moves; }
    /** What a controller said last; -1 for one that hasn't moved yet. */
    int getValue (int controller) const { return controllers[(size_t) controller].value; }
    /** Some pedals say finer steps by a second controller, right behind the first one. */
    bool isFineStep (int controller) const;
    /** What each pedal said last that has moved after this count, as messages. */
    std::vector<juce::MidiMessage> getPedals (juce::uint32 after) const;

private:
    struct Pedal
    {
        std::atomic<int> value{ -1 };
        std::atomic<juce::uint32> move{ 0 }; ///< the number of its last one
    };
    std::array<Pedal, 128> controllers;
    Pedal wheel;
    std::atomic<juce::uint32> moves{ 0 };
};
