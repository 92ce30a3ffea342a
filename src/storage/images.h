#pragma once

#include <juce_graphics/juce_graphics.h>

/** An ARGB image in plain memory, at least one pixel large. */
juce::Image createBlankImage (int width, int height, bool clear = true);

/** Files from anywhere may ask for pictures of any size. False for those that would only use up the memory. */
bool isReasonableImageSize (double width, double height);

/** A copy of another size. Making it smaller averages all pixels that fall together, so thin lines stay visible. */
juce::Image resampleImage (const juce::Image& source, int width, int height);

/** Resamples by a factor. An invalid image stays invalid when asked to, else becomes one clear pixel. */
juce::Image scaleImage (const juce::Image& source, double factor, bool emptyWhenInvalid = true);

/** Fills the destination with the source from the position (x, y) on, as far as both reach. */
void copyImageArea (juce::Image& destination, const juce::Image& source, int x, int y);

/** The largest alpha in a row or column, 0 outside the image. */
float rowMaxAlpha (const juce::Image& image, int row);
float columnMaxAlpha (const juce::Image& image, int column);

/** The part of an image that isn't more transparent than the threshold; empty when nothing is left. */
juce::Image cropImageToContent (const juce::Image& image, float threshold);
