#pragma once

#include "gui/framework/controls/displays/textproperties.h"
#include "gui/framework/controls/knobs/pushbutton.h"

/** A button that needs no picture: a text in a frame. */
class jControlButtonText : public PushButton
{
public:
    void setText (const textproperties_jcontrol& newStyle);
    /** Both in plain size. */
    void setFrameStyle (float thickness, float cornerSize);

    bool hitTest (int, int) override { return isEnabled(); }
    void renderControl() override;

private:
    void drawImages();

    textproperties_jcontrol style;
    float frameThickness = 2.0f, cornerSize = 5.0f;
    juce::Image normal, hover, on;
};
