#pragma once

#include "paint/panel.h"

#include <vector>

// What the fronts of amplifiers and rack units have in common.

juce::Path roundedRectangle (Area area, float corner);

/** What lies behind an opening is shaded by its edges. */
void shadeHole (Canvas& canvas, const Field& opening, Area hole);

/** The name of a device in raised letters, as large as its description or the room says. */
void layLogo (Canvas& canvas, const Device& device, Area area, float size, float justified = 0.5f);

/** Controls in rows between two places, as far apart as the room and their labels allow. Where the channels of an
    amplifier have knobs of their own, each has its row. Says in which ink their labels can be read. */
juce::String placeControls (Panel& panel, const Device& device, const std::vector<const Control*>& controls, Area area,
                            const juce::String& ink);

/** How far to the right such rows reach from one of them on; 0 is the first. */
float endOfRows (const std::vector<const Control*>& controls, Area area, int first);

/** How many rows that takes, and how high they are. More than two stand close together. */
int rowsOfControls (const std::vector<const Control*>& controls, float width);
constexpr float closeRow = 50;
float heightOfRows (int rows);
