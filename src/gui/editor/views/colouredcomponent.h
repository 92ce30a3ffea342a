/*
 * Paints one colour over its whole area and counts as opaque only if the colour is, so that
 * whatever lies behind a translucent one still gets drawn.
 */
#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** Fills its place with one colour. */
class ColouredComponent : public juce::Component
{
public:
    explicit ColouredComponent (juce::Colour colourToShow) : colour (colourToShow) { setOpaque (colour.isOpaque()); }
    void paint (juce::Graphics& g) override { g.fillAll (colour); }

private:
    const juce::Colour colour;
};
