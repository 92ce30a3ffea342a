#pragma once

#include "dsp/mathkernel.h"

#include <juce_graphics/juce_graphics.h>

#include <complex>

/** A picture of a kernel with two captions, which may be empty. */
struct plotImageEntry
{
    juce::Image image;
    juce::String caption, details;
};

using CurveFunction = std::function<float (float)>;

/** Draws a curve between two x values, larger values higher, on a panel of the given colour. */
juce::Image renderCurveImage (const CurveFunction& curve, int width, int height, float from, float to,
                              bool keepProportions, juce::Colour colour, const PlotPanel& drawPanel = {});

/** Draws poles as squares and zeros as rings around the unit circle. */
juce::Image renderRootsImage (const std::vector<std::complex<double>>& poles,
                              const std::vector<std::complex<double>>& zeros, int width, int height);
