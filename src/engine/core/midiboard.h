#pragma once

#include "engine/modules/footswitch.h"
#include <array>
#include <atomic>
#include <juce_audio_basics/juce_audio_basics.h>
#include <vector>

/** What stands before the player's feet. It remembers where each pedal stands, and tells presses from releases. All gig
    slots share one, and so do all MIDI channels. */
class MidiBoard
{
public:
    /** For a board that was there before the program: its first press counts, whether it says "on" or "again". What a
        host plays means "on". */
    void forgetSwitches();
    /** To be called before each block of `count` samples; the host may be null. The audio thread.

        When its song begins, or goes on somewhere else, what switches said before doesn't count, so that it sounds the
        same each time. When it stops, or is moved while it stands still, many hosts say once more where all controllers
        are: for a moment, that is no foot that presses again. */
    void followSong (const juce::AudioPlayHead* host, int count, double sampleRate);

    /** To be told of every message, in order. The audio thread. */
    Press hear (const juce::MidiMessageMetadata& message, double milliseconds);

    /** Grows with every message of a pedal. */
    juce::uint32 getMoveCount() const { return moves; }
    /** What a controller said last; -1 for one that hasn't moved yet. */
    int getValue (int controller) const { return controllers[(size_t) controller].value; }
    /** What each pedal that has moved said last, as messages. */
    std::vector<juce::MidiMessage> getPedals() const;

private:
    struct Controller
    {
        std::atomic<int> value{ -1 };
        FootSwitch foot;
    };
    std::array<Controller, 128> controllers;

    bool isSongPlaying = false;
    juce::int64 nextInSong = 0; ///< where the host's next block belongs, in samples
    int repeatsLeft = 0;        ///< samples for which the host may say again what it said

    std::atomic<int> wheel{ -1 };
    std::atomic<juce::uint32> moves{ 0 };
};
