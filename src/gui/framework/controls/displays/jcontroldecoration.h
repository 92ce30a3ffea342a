#pragma once

#include "gui/framework/controls/knobs/picturebutton.h"

/** A picture on a panel. As a button it gets brighter under the mouse. */
class jControlDecoration : public PictureButton
{
public:
    jControlDecoration() = default;

    void setImage (const juce::Image& newImage);
    void setAlwaysHit (bool shouldHit) { isAlwaysHit = shouldHit; }

    bool hitTest (int x, int y) override;
    void renderControl() override;

private:
    juce::Image image;
    bool isAlwaysHit = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlDecoration)
};
