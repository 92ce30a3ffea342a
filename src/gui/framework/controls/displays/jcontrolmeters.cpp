/*
 * Shows a level with a lit and an unlit picture of the same scale. Either the whole picture
 * crossfades, or an edge moves across it, rising in upright pictures and going right in the
 * others, with the lit part behind it. Both ways expect a level from 0 to 1.
 */
#include "gui/framework/controls/displays/jcontrolmeters.h"

#include "gui/framework/lookandfeel/imageoperations.h"
#include "gui/framework/skin/controlbuilder.h"

#include <cmath>

void jControlMeters::setImages (const juce::Image& lit, const juce::Image& unlit, bool shouldCrossfade)
{
    litImage = lit;
    unlitImage = unlit;
    isCrossfaded = shouldCrossfade;
    setRefreshInterval (25);
}

void jControlMeters::renderControl()
{
    if (!litImage.isValid() || !unlitImage.isValid())
        return;
    controlImage.clear (controlImage.getBounds());
    const auto level = getLevel();
    if (isCrossfaded)
    {
        crossfadeImagesOver (controlImage, litImage, unlitImage, (float) level);
        return;
    }

    const int width = litImage.getWidth(), height = litImage.getHeight();
    const bool isUpright = width < height;
    // Rows count from the top, so an upright edge moves against the level. At a height of 90 and a
    // level of 0.25 it lies at 67.5: rows 0 to 66 are unlit, 68 to 89 lit, and row 67 is half of
    // each.
    const auto edge = (isUpright ? height : width) * (isUpright ? 1.0 - level : level);
    const int whole = (int) std::floor (edge);
    const auto part = (float) (edge - whole);

    const auto paste = [&] (const juce::Image& image, int from, int to)
    {
        if (from < to)
        {
            const auto area =
                isUpright ? juce::Rectangle (0, from, width, to - from) : juce::Rectangle (from, 0, to - from, height);
            pasteImage (controlImage, image, area, area.getPosition());
        }
    };
    const int length = isUpright ? height : width;
    const auto& before = isUpright ? unlitImage : litImage;
    const auto& after = isUpright ? litImage : unlitImage;
    paste (before, 0, whole);
    paste (after, whole + 1, length);
    // Blending this one row or column lets the meter move by less than a pixel. At the far end
    // whole equals length and there is nothing left to blend.
    if (whole < length) // the edge lies between two pixels
    {
        const auto area = isUpright ? juce::Rectangle (0, whole, width, 1) : juce::Rectangle (whole, 0, 1, height);
        crossfadeImagesOver (controlImage, before, after, part, area, area.getPosition(), area.getPosition());
    }
}

jControl* buildMeters (ControlBuilder& skin)
{
    auto& meter = skin.add<jControlMeters>();
    const auto name = skin.getText ("bg");
    const auto unlit = skin.loadImage (name + "_min.png"), lit = skin.loadImage (name + "_max.png");
    meter.setImages (lit, unlit, skin.getFlag ("bFader", false));
    meter.setBounds (skin.getBoundsOrSize (unlit.getWidth(), unlit.getHeight()));
    return &meter;
}
