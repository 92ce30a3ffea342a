/*
 * Stores the last value of each controller and of the wheel with the number of the message that
 * brought it, so that getPedals() can repeat what has moved since a given count.
 */
#include "engine/core/midiboard.h"

static constexpr int fineSteps = 32; ///< where the second controllers begin, in the order of the first ones

bool MidiBoard::hear (const juce::MidiMessageMetadata& message)
{
    const int kind = message.numBytes == 3 ? message.data[0] & 0xf0 : 0;
    if (kind != 0xb0 && kind != 0xe0)
        return false;

    const int low = message.data[1] & 127, high = message.data[2] & 127;
    const bool isWheel = kind == 0xe0;
    auto& pedal = isWheel ? wheel : controllers[(size_t) low];
    // Judged before the old value is overwritten. With a fine controller right behind it, the
    // coarse one may repeat 127 merely because the fine part moves.
    const bool isAgain = !isWheel && high == 127 && pedal.value == 127 && !isFineStep (low + fineSteps);
    pedal.value = isWheel ? 128 * high + low : high;
    pedal.move = moves + 1; // before the count: whoever knows that one finds the pedal
    ++moves;
    return isAgain;
}

bool MidiBoard::isFineStep (int controller) const
{
    // Controller 39 is the fine step of controller 7 when 7 came as move 10 and 39 as move 11.
    return controller >= fineSteps && controller < 2 * fineSteps &&
           controllers[(size_t) controller].move == controllers[(size_t) (controller - fineSteps)].move + 1;
}

std::vector<juce::MidiMessage> MidiBoard::getPedals (juce::uint32 after) const
{
    std::vector<juce::MidiMessage> pedals;
    for (int number = 0; number < (int) controllers.size(); ++number)
        if (const auto& pedal = controllers[(size_t) number]; pedal.move > after)
            pedals.push_back (juce::MidiMessage::controllerEvent (1, number, pedal.value));
    if (wheel.move > after)
        pedals.push_back (juce::MidiMessage::pitchWheel (1, wheel.value));
    return pedals;
}
