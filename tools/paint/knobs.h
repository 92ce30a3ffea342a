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

/** Ends the program when there is none of that name. */
const KnobLook& findKnobLook (const juce::String& name);

/** The knob fills two thirds of its frame; shadow and scale have the rest. */
inline float knobRadius (int frameWidth) { return 0.315f * (float) frameWidth; }
