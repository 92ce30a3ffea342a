#pragma once

#include "engine/core/midiboard.h"
#include <optional>

/** Finds out which controller, note or pitch wheel the player means: the first one that he really moves. */
class MidiLearner
{
public:
    // The message thread
    void start (const MidiBoard& playersBoard);
    void stop() { state = State::off; }
    /** Nothing while it still waits. */
    std::optional<juce::MidiMessage> getLearned() const;

    // The audio thread
    bool isOn() const { return state != State::off; }
    void hear (const juce::MidiMessageMetadata& message, bool isAgain);

private:
    bool isMeant (const juce::MidiMessageMetadata& message, bool isAgain);

    enum class State
    {
        off,
        waiting,
        done
    };
    std::atomic<State> state{ State::off };
    const MidiBoard* board = nullptr;
    std::array<std::atomic<int>, 128> starts{}; ///< where the controllers stood; -1 for those that nobody knows
    std::array<juce::uint8, 3> learned{};
};
