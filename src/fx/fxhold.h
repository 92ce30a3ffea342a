#pragma once

#include <algorithm>

// What keeps the settings of pedals and amplifiers in bounds, as a scale of FxSetting.

/** Keeps a knob within its turn: beyond it, echoes would grow instead of dying away. */
template <typename T>
T holdKnob (T x)
{
    return std::clamp (x, T (0), T (1));
}

/** A switch that glides from off to on. */
template <typename T>
T holdSwitch (T x)
{
    return x != 0 ? T (1) : T (0);
}

/** What may go into an echo: full feedback can build up to four times full scale. */
template <typename T>
T holdFeedback (T x)
{
    return std::clamp (x, T (-4), T (4));
}
