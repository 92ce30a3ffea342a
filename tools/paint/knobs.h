#pragma once

#include "paint/canvas.h"

/** Paints a knob that points to a part of its way, 0 to 1 over 300 degrees, with its shadow. */
using KnobPainter = std::function<void (Canvas& canvas, juce::Point<float> centre, float radius, float turned)>;

struct KnobLook
{
    juce::String name;
    KnobPainter paint;
};

const std::vector<KnobLook>& knobLooks();
