#pragma once

#include "gui/framework/controls/knobs/fader.h"

/** A fader whose thumb is a single picture, on a thin line. */
class jControlImageSlider : public Fader
{
public:
    enum class Orientation
    {
        across,
        upright,
        square
    };

    jControlImageSlider() : Fader (true) {}

    /** The slider is as long as asked, and as wide as its thumb. */
    void setThumb (const juce::Image& image, Orientation newOrientation, int length);

    void renderControl() override;

private:
    juce::Image thumb;
    Orientation direction = Orientation::across;
};
