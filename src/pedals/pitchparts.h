#pragma once

#include "fx/fxhold.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>

// What the pitch pedals have in common.

/** Keeps the frequency of a filter within what can be heard. */
template <typename T>
T holdCut (T hz)
{
    return std::clamp (hz, T (10), T (20000));
}

/** The level knob: -60 dB at 0, +6 dB at 1. */
template <typename T>
T getPitchLevel (T knob)
{
    return std::pow (T (10), T (3.3) * std::min (knob, T (1)) - 3);
}

/** Where a treadle leads, in semitones; an unknown choice is the first. */
inline int getTreadleInterval (int choice)
{
    constexpr std::array<int, 10> ends = { 24, 12, 7, 5, -2, -5, -7, -12, -24, -36 };
    const auto i = (std::size_t) choice;
    return ends[i < ends.size() ? i : 0];
}

/** How far a treadle bends, 0 to 1. It has some way to go before the pitch moves. */
template <typename T>
T getTreadleBend (T place, T start)
{
    return place > start && start < 1 ? (place - start) / (1 - start) : T (0);
}

/** In samples: how late shifters are on their own, more or less. */
template <typename T>
int getShifterLatency (T sampleRate)
{
    return (int) (sampleRate * 17 / 1000);
}

/** What is left of an echo's delay behind a shifter, in samples; at least 1. It counts in whole milliseconds. */
template <typename T>
int getEchoDelay (T sampleRate, T ms)
{
    const T whole = std::trunc (std::clamp (ms, T (0), T (2000)));
    return std::max (1, (int) (whole * sampleRate / 1000 + 1 - T (getShifterLatency (sampleRate))));
}

/** Without an echo, the dry sound waits for the shifter. */
template <typename T>
int getDryDelay (T sampleRate, int echoDelay)
{
    return echoDelay > 1 ? 1 : getShifterLatency (sampleRate);
}
