#pragma once

#include "paint/canvas.h"

/** What takes the boot: a round switch of steel, brass or black plastic, or a ribbed plate as wide as a shoe. */
struct FootswitchLook
{
    const char* name; ///< as descriptions call it
    const char* strip;
    int width, height; ///< of its picture
    void (*paint) (Canvas& canvas, Place centre, float pressed);
};

/** Ends the program with all names when there is none of that one. */
const FootswitchLook& findFootswitch (const juce::String& name);
