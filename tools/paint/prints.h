#pragma once

#include "paint/canvas.h"

/** What is printed on a case besides its letters, within an area. The free part is where the name stands: prints leave
   it calm. An unknown name ends the program with the names that there are. */
struct PrintPlace
{
    Area area, name;
    float seed = 0;
};

/** Prints in one ink and, where the print has two, a second one. */
void layPrint (Canvas& canvas, const Field& within, const juce::String& print, const PrintPlace& place, Rgb ink,
               Rgb second);

/** The file of a lettering by its short name: "brush", "slab" ... */
juce::String letteringFont (const juce::String& name);
