#pragma once

#include "gui/framework/control/jcontrol.h"

#include <array>

/** Up to two frequency responses over a grid. The player drags a frame to see a part of it, and reads the values under
    the mouse. */
class jGraph : public jControl
{
public:
    jGraph();

    void setMargins (int left, int right, int top, int bottom);
    void setBackgroundColour (juce::Colour newColour);
    /** The frequencies of the first and the last sample. */
    void setFrequencySpan (float low, float high, bool isLogarithmic);
    /** What the plot's height shows, unless it follows the curves. */
    void setValueRange (float low, float high, bool followsCurves);
    /** Samples at equal distances over the span; none hide the curve, but it still counts for the range. */
    void setCurve (size_t slot, std::vector<float> samples);

    void resized() override;
    void renderControl() override;
    void paintOverlay (juce::Graphics&) override;
    void onMouseMove (const juce::MouseEvent&) override;
    void onMouseDown (const juce::MouseEvent&) override;
    void onMouseDrag (const juce::MouseEvent&) override;
    void onMouseUp (const juce::MouseEvent&) override;

private:
    struct Range
    {
        float low = 0, high = 0;
        bool isEmpty() const { return low == high; }
    };
    struct Curve
    {
        std::vector<float> samples;
        juce::Colour colour;
        bool isShown = false;
    };

    juce::Rectangle<int> getPlot() const;
    Range getFrequencies() const { return frequencyZoom.isEmpty() ? span : frequencyZoom; }
    Range getValues() const { return valueZoom.isEmpty() ? values : valueZoom; }
    float pixelToFrequency (float x) const;
    float frequencyToPixel (float frequency) const;
    float pixelToValue (float y) const;
    float valueToPixel (float value) const;
    int getSampleAt (float frequency, int numSamples) const;

    bool takeCurve (size_t slot);
    void fitValueRange();
    void buildAxesImage();
    void drawCurve (juce::Graphics& g, const Curve& drawn);
    void zoom (juce::Rectangle<int> frame);
    void zoomOut();

    juce::Image axes;
    juce::Colour backgroundColour{ 0xff0a141e };
    juce::BorderSize<int> margins{ 45, 55, 45, 55 };
    Range span{ 0, 1 }, values{ 0, 1 }, frequencyZoom, valueZoom;
    bool isLogarithmic = false, followsCurves = true;
    std::array<Curve, 2> curves{ Curve{ {}, juce::Colour (0xff22ff44) }, Curve{ {}, juce::Colour (0xffff4422) } };
    juce::Point<int> dragStart, dragEnd;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jGraph)
};

/** A number with three decimals and the prefix of its size: "1.200k". */
juce::String formatEngineering (double value, int decimals = 3);
