/*
 * Writes the sound to two ring buffers and reads it back at an age in samples. process() looks for
 * a new wanted delay once per block and crossfades from the old age to the new one. Until
 * prepare() sets a length, the sound passes unchanged.
 */
#include "engine/core/alignmentdelay.h"

void AlignmentDelay::prepare (double sampleRate)
{
    length = std::max ((int) (longestSeconds * sampleRate), 0); // a host may load a song before it says its rate
    fadeLength = (int) (fadeSeconds * sampleRate);
    place = 0;
    for (auto& line : lines)
        line.calloc ((size_t) length);
    restart();
}

void AlignmentDelay::restart()
{
    held = 0;
    delay = getWanted();
    share.jumpTo (1.0f);
}

int AlignmentDelay::getWanted() const { return std::clamp (wanted.load(), 0, std::max (length - 1, 0)); }

void AlignmentDelay::process (stereobuffer& block, int count)
{
    const int next = getWanted();
    // Setting held to 0 marks the lines as empty, so that old sound isn't recalled later. A length
    // of 0 also ends here, before the modulo.
    if (next == 0 && delay == 0 && !share.isMoving())
    {
        held = 0;
        return;
    }
    if (next != delay && next <= held && !share.isMoving()) // what it fades to is there
    {
        lastDelay = std::exchange (delay, next);
        share.jumpTo (0.0f);
        share.glideTo (1.0f, fadeLength);
    }

    const auto samples = block.getChannels();
    // Adding length keeps the index from going negative: place 2 and age 5 in a line of 48000 give
    // 47997.
    const auto recall = [this] (const juce::HeapBlock<float>& line, int age)
    { return age > held ? 0.0f : line[(place - age + length) % length]; };
    for (int i = 0; i < count; ++i)
    {
        const float portion = share.next();
        lines[0][place] = samples[0][i];
        lines[1][place] = samples[samples[1] != nullptr ? 1 : 0][i];
        for (size_t c = 0; c < (size_t) block.channelsInUse; ++c)
            samples[c][i] = portion * recall (lines[c], delay) + (1.0f - portion) * recall (lines[c], lastDelay);
        place = (place + 1) % length;
        held = std::min (held + 1, length);
    }
}
