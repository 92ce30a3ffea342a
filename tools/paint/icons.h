#pragma once

#include <juce_graphics/juce_graphics.h>

/** The outline of a sign in a square of 24 x 24, drawn with one pen. Empty for a name that nobody has drawn. */
juce::Path icon (const juce::String& name);

/** The same as a drawing in black, which the program colours. */
juce::String iconAsSvg (const juce::String& name);
