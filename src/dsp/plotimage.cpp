/*
 * Draws two kinds of pictures the same way: the shape is collected in one path in its own units,
 * the path is then scaled to the image inside a margin, and only then stroked, so lines stay one
 * pixel wide at any scale.
 */
#include "dsp/plotimage.h"

juce::Image renderCurveImage (const CurveFunction& curve, int width, int height, float from, float to,
                              bool keepProportions, juce::Colour colour, const PlotPanel& drawPanel)
{
    juce::Image image (juce::Image::ARGB, width, height, true);
    juce::Graphics g (image);

    g.setColour (colour);
    if (drawPanel)
        drawPanel (g, width, height);
    else
        g.fillAll (colour);

    juce::Path path;
    for (int i = 0; i < width; ++i)
    {
        // The step divides by width, so the last point lies one step before `to`: 0 to 1 over 100
        // pixels ends at 0.99.
        const float x = from + (float) i * (to - from) / (float) width, y = curve (x);
        if (i == 0)
            path.startNewSubPath (x, y);
        else
            path.lineTo (x, y);
    }
    path.scaleToFit (3.0f, 3.0f, (float) width - 6.0f, (float) height - 6.0f, keepProportions);

    g.setColour (colour.contrasting());
    // Image rows count downwards, so the flip puts larger values on top.
    g.strokePath (path, juce::PathStrokeType (1.0f), juce::AffineTransform::verticalFlip ((float) height));
    return image;
}

juce::Image renderRootsImage (const std::vector<std::complex<double>>& poles,
                              const std::vector<std::complex<double>>& zeros, int width, int height)
{
    juce::Image image (juce::Image::ARGB, width, height, true);
    juce::Graphics g (image);
    g.fillAll (juce::Colours::white);

    constexpr float size = 0.05f;
    const auto mark = [] (std::complex<double> root) {
        return juce::Rectangle<float> (size, size).withCentre ({ (float) root.real(), (float) root.imag() });
    };

    juce::Path path;
    path.addEllipse (-1.0f, -1.0f, 2.0f, 2.0f);
    for (const auto zero : zeros)
        path.addEllipse (mark (zero));
    for (const auto pole : poles)
        path.addRectangle (mark (pole));
    // The scale follows the bounds of the whole path: a root far outside makes the unit circle
    // smaller.
    path.scaleToFit (10.0f, 10.0f, (float) width - 20.0f, (float) height - 20.0f, true);

    g.setColour (juce::Colours::black);
    g.strokePath (path, juce::PathStrokeType (1.0f));
    return image;
}
