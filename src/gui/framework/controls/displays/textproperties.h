#pragma once

#include <juce_graphics/juce_graphics.h>

/** How a control writes its text. */
struct textproperties_jcontrol
{
    juce::String text;
    double height = 12.0; ///< of the font, before the GUI scale
    double horizontalScale = 1.0;
    juce::Colour colour;
    juce::Typeface::Ptr typeface; ///< null for the program's own
    double guiScale = 1.0;

    juce::Font getFont() const;
};
