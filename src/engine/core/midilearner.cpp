/*
 * Measures each message against the positions that start() copied from the board and keeps the
 * first that counts as meant; `state` turns to done only when its bytes are in place.
 */
#include "engine/core/midilearner.h"

void MidiLearner::start (const MidiBoard& playersBoard)
{
    stop();
    board = &playersBoard;
    for (int controller = 0; controller < (int) starts.size(); ++controller)
        starts[(size_t) controller] = board->getValue (controller);
    state = State::waiting;
}

std::optional<juce::MidiMessage> MidiLearner::getLearned() const
{
    if (state != State::done)
        return {};
    return juce::MidiMessage (learned[0], learned[1], learned[2]);
}

void MidiLearner::hear (const juce::MidiMessageMetadata& message, bool isAgain)
{
    if (state != State::waiting || message.numBytes != 3 || !isMeant (message, isAgain))
        return;
    std::copy_n (message.data, 3, learned.begin());
    auto expected = State::waiting; // the player may have closed the dialog meanwhile
    state.compare_exchange_strong (expected, State::done);
}

bool MidiLearner::isMeant (const juce::MidiMessageMetadata& message, bool isAgain)
{
    const int kind = message.data[0] & 0xf0, number = message.data[1], value = message.data[2];
    // A note with velocity 0 is a note-off in MIDI and doesn't count.
    if (kind != 0xb0)
        return kind == 0xe0 || (kind == 0x90 && value > 0);

    constexpr int bankSelect = 0, bankSelectFine = 32, firstForSynthesisers = 120, tremble = 2;
    if (number == bankSelect || number == bankSelectFine) // a board sends them before each program change
        return false;
    if (number >= firstForSynthesisers || board->isFineStep (number))
        return false;
    const int start = starts[(size_t) number];
    // From 64, a move to 66 is still trembling and 67 counts. A switch that stands at 127 can't
    // move further, so its repeated 127 counts instead.
    if (start >= 0)
        return std::abs (value - start) > tremble || isAgain;
    if (value == 0 || value == 127)
        return true;
    // The first value of an unknown controller only becomes its start: after 60, a 63 is taken.
    starts[(size_t) number] = value;
    return false;
}
