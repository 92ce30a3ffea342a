#pragma once

#include "paint/canvas.h"

/** What the sole holds on to: rubber with ribs, steel, planks... Places are counted from the middle of the plate. */
struct TreadLook
{
    const char* name; ///< as descriptions call it
    const char* strip;
    float (*reliefAt) (float x, float y); ///< from 0 to 1
    Material (*materialAt) (float x, float y);
    float height; ///< of the relief
};
constexpr int treadleWidth = 126, treadleLength = 208;

/** Ends the program with all names when there is none of that one. */
const TreadLook& findTread (const juce::String& name);

/** The plate of a wah or volume pedal, seen from above, from heel down (0) to toe down (1). */
void layTreadle (Canvas& canvas, Place centre, float position, const TreadLook& tread);
