#pragma once

#include "storage/images.h"

#include <juce_graphics/juce_graphics.h>

// What the controls build their pictures with. Areas are clipped to both pictures; an empty one stands for all of the
// destination. `from` is the point of the source that meets the corner of the area.
//
// A picture from an archive is shared by all controls that use it: call duplicateIfShared() before you change it.

/** Replaces what was there, transparency included. */
void pasteImage (juce::Image& destination, const juce::Image& source, juce::Rectangle<int> area = {},
                 juce::Point<int> from = {});

/** Draws over what was there. Fainter than 1, the picture still hides as much as before. */
void drawImageOver (juce::Image& destination, const juce::Image& source, juce::Rectangle<int> area = {},
                    juce::Point<int> from = {}, float strength = 1.0f);

/** Lays a picture over another one, from not at all (0) to fully (1). */
void blendImageOver (juce::Image& destination, const juce::Image& source, float amount, juce::Rectangle<int> area = {},
                     juce::Point<int> from = {});

/** Draws the mixture of two pictures, with the weight of the first: a knob between two frames. */
void crossfadeImagesOver (juce::Image& destination, const juce::Image& first, const juce::Image& second,
                          float firstWeight, juce::Rectangle<int> area = {}, juce::Point<int> fromFirst = {},
                          juce::Point<int> fromSecond = {});

/** Adds light: a glow. */
void blendAdd (juce::Image& destination, const juce::Image& source, float amount, juce::Rectangle<int> area = {},
               juce::Point<int> from = {});
/** Adds light that shows the colours it falls on: a halo. */
void blendAddModulated (juce::Image& destination, const juce::Image& source, float amount,
                        juce::Rectangle<int> area = {}, juce::Point<int> from = {});

/** Brightens bright pixels more than dark ones. */
void brightenByBrightness (juce::Image& image, float amount);
void scaleImageColour (juce::Image& image, float factor);
void saturateImage (juce::Image& image, float factor);
/** Every pixel takes the colour and keeps its own transparency. */
void tintImage (juce::Image& image, juce::Colour colour);
/** Moves everything towards opaque white. */
void whitenImage (juce::Image& image, float amount);

/** Softens a picture with a Gaussian curve of that radius, cut off where it is `reach` pixels wide to each side. */
juce::Image blurImage (const juce::Image& image, int reach, float radius);

juce::Image mirrorImageHorizontally (const juce::Image& image);
juce::Image mirrorImageVertically (const juce::Image& image);
juce::Image rotateImage180 (const juce::Image& image);
juce::Image rotateImageClockwise (const juce::Image& image);
juce::Image rotateImageCounterClockwise (const juce::Image& image);
/** Mirrors at the diagonal from the lower left to the upper right corner. */
juce::Image antiTransposeImage (const juce::Image& image);

/** As large as fits, in its own proportions. */
juce::Image fitImage (const juce::Image& image, int maxWidth, int maxHeight);

/** How a skin changes the colours of a picture that it borrows. */
struct ColourModifiers
{
    juce::Colour hue;
    double hueBlend = 0;
    double saturation = 1;
    double colouredExposure = 1; ///< for the coloured parts
    double overallExposure = 1;
    double transparency = 1; ///< above 1 makes half-transparent parts more solid
};
void applyColourModifiers (juce::Image& image, juce::Rectangle<int> area, const ColourModifiers& modifiers);

/** The upper half of the source, coloured where the lower half is brighter than a mid grey. */
juce::Image colouriseWithMask (const juce::Image& source, juce::Colour colour);
