/*
 * Mixes neighbouring frames of a strip, in which the frames lie one below the other, and tells
 * from a pixel's alpha whether a point touches the picture. A caller keeps the frame index that
 * drawing answers and hands it to the hit test.
 */
#include "gui/framework/controls/knobs/filmstripframes.h"

#include "gui/framework/lookandfeel/imageoperations.h"

#include <cmath>

int drawFilmstripFrame (juce::Image& destination, const Filmstrip& strip, double position, juce::Point<int> place)
{
    if (!strip.image.isValid() || strip.frameCount < 1)
        return 0;
    const int last = strip.frameCount - 1;
    const auto whole = std::floor (position);
    const int frame = (int) std::clamp (whole, 0.0, (double) last), next = std::min (frame + 1, last);
    const auto area = juce::Rectangle (place.x, place.y, strip.frameWidth, strip.frameHeight);
    // Position 2.25 takes frames 2 and 3 and gives the first a share of 0.75. On the last frame
    // both are the same.
    crossfadeImagesOver (destination, strip.image, strip.image, (float) (1.0 - (position - whole)), area,
                         { 0, frame * strip.frameHeight }, { 0, next * strip.frameHeight });
    return frame;
}

bool isFilmstripFrameSolidAt (const Filmstrip& strip, int frame, juce::Point<int> point)
{
    return juce::Rectangle (strip.frameWidth, strip.frameHeight).contains (point) &&
           isImageSolidAt (strip.image, point.translated (0, frame * strip.frameHeight));
}

bool isImageSolidAt (const juce::Image& image, juce::Point<int> point)
{
    // An alpha of 161 can be touched, 160 can't.
    constexpr int faintest = 160;
    return image.getBounds().contains (point) && image.getPixelAt (point.x, point.y).getAlpha() > faintest;
}
