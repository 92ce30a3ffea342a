#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** The pane of glass that lies over displays and selectors. Its highlight follows where the control stands in its
    parent, so that a row of panes reflects one light. */
struct GlassPane
{
    bool hasGloss = true;
    bool isLit = false;
    float alphaScale = 1.0f;
    float highlight = -100.0f; ///< 0..1 from left to right; below -50 the control's place decides
    float edge = 1.0f;
};
void drawGlassPanel (juce::Graphics& g, const juce::Component* control, juce::Rectangle<int> area,
                     const GlassPane& glass = {});

/** Draws the pane into an image, unless that has the size already. */
void renderGlassPanelImage (const juce::Component* control, juce::Image& image, int width, int height,
                            const GlassPane& glass = {});

/** Lays the pane over an area of a picture; the cache keeps it for the next time. */
void renderWithGlassBackground (juce::Image& destination, const juce::Component* control, juce::Image& cache,
                                juce::Rectangle<int> area, const GlassPane& glass = {});

/** A plain panel, lit from above. */
struct PlainPanel
{
    juce::Colour colour;
    int length = -1; ///< of the light's fall; the height when not above 0
    double scanLines = 0;
    double level = 1;
};
/** Draws it into an image, unless that has the size already. */
void renderPlainPanelImage (juce::Image& image, int width, int height, const PlainPanel& panel);
