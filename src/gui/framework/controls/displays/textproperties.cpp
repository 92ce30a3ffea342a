/*
 * Turns a text's settings into a JUCE font, with height and stretch held within fixed limits.
 */
#include "gui/framework/controls/displays/textproperties.h"

juce::Font textproperties_jcontrol::getFont() const
{
    auto font = typeface != nullptr ? juce::Font (typeface) : juce::Font();
    font.setHeight ((float) juce::jlimit (1.0, 500.0, height * guiScale));
    font.setHorizontalScale ((float) juce::jlimit (0.1, 10.0, horizontalScale));
    return font;
}
