#pragma once

#include "gui/framework/controls/knobs/fader.h"

/** A fader whose thumb is a single picture, on a thin line. */
class jControlImageSlider : public fader
{
public:
    enum class orientation
    {
        across,
        upright,
        square
    };

    jControlImageSlider() : fader (true) {}

    /** The slider is as long as asked, and as wide as its thumb. */
    void setThumb (const juce::Image& image, orientation newOrientation, int length);

    void renderControl() override;

private:
    juce::Image thumb;
    orientation direction = orientation::across;
};
