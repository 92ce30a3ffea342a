#pragma once

#include "dsp/alut.h"

#include <juce_core/juce_core.h>

/** How the resistance of a potentiometer follows its position: 0 at one end of the travel, 1 at the other. Tapers 1
    to 32 have curves of their own, any other id is linear.

    Clamp what they answer: a spline may overshoot. */
const alut<double, 256>& getPotTaper (juce::uint8 id);
