#pragma once

#include "paint/canvas.h"

/** Where a print goes: over the whole case, around the name, or below everything that must be read. */
struct PrintPlace
{
    Area area, name;
    float calm = 0; ///< no picture above this height
    float seed = 0;
    std::vector<Area> labels = {};   ///< lines stop around them
    std::vector<Area> hardware = {}; ///< thin lines stop around it, wide ones run below it
};

/** What is printed on a case besides its letters, in two inks. An unknown name ends the program with all that there
 * are. */
void layPrint (Canvas& canvas, const Field& within, const juce::String& print, const PrintPlace& place, Rgb ink,
               Rgb second);

/** The file of a lettering by its short name: "brush", "slab" ... */
juce::String letteringFont (const juce::String& name);
