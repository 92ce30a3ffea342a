#include "engine/core/midiboard.h"

void MidiBoard::forgetSwitches()
{
    for (auto& controller : controllers)
        controller.foot.forget();
}

void MidiBoard::followSong (const juce::AudioPlayHead* host, int count, double sampleRate)
{
    constexpr double longestRepetition = 0.2; // seconds; no foot is back on its switch so soon
    const int tolerance = count;              // not every host counts exactly

    bool isPlaying = false;
    juce::int64 now = nextInSong;
    if (host != nullptr)
        if (const auto position = host->getPosition())
            if (const auto samples = position->getTimeInSamples())
            {
                isPlaying = position->getIsPlaying();
                now = *samples;
            }
    const bool isMoved = isPlaying != isSongPlaying || std::abs (now - nextInSong) > tolerance;
    isSongPlaying = isPlaying;
    nextInSong = isPlaying ? now + count : now;
    repeatsLeft = isPlaying ? 0 : isMoved ? (int) (longestRepetition * sampleRate) : std::max (repeatsLeft - count, 0);

    if (isMoved && isPlaying)
        for (auto& controller : controllers)
            controller.foot = {};
}

Press MidiBoard::hear (const juce::MidiMessageMetadata& message, double milliseconds)
{
    const int kind = message.numBytes == 3 ? message.data[0] & 0xf0 : 0;
    const bool isController = kind == 0xb0, isWheel = kind == 0xe0;
    if (!isController && !isWheel)
        return Press::none;

    const int low = message.data[1] & 127, high = message.data[2] & 127;
    ++moves;
    if (isWheel)
    {
        wheel = 128 * high + low;
        return Press::none;
    }
    auto& controller = controllers[(size_t) low];
    const bool isSame = controller.value.exchange (high) == high;
    return isSame && repeatsLeft > 0 ? Press::repeated : controller.foot.hear (high, milliseconds);
}

std::vector<juce::MidiMessage> MidiBoard::getPedals() const
{
    std::vector<juce::MidiMessage> pedals;
    for (int number = 0; number < (int) controllers.size(); ++number)
        if (const int value = getValue (number); value >= 0)
            pedals.push_back (juce::MidiMessage::controllerEvent (1, number, value));
    if (const int value = wheel; value >= 0)
        pedals.push_back (juce::MidiMessage::pitchWheel (1, value));
    return pedals;
}
