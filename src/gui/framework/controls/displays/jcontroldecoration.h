#pragma once

#include "gui/framework/control/jcontrol.h"

/** A picture on a panel. With a name it is a button, too, and gets brighter under the mouse. */
class jControlDecoration : public jControl
{
public:
    jControlDecoration();

    void setImage (const juce::Image& newImage);
    void setOpacity (float newOpacity);
    void setClickValue (int value);
    void setAlwaysHit (bool shouldHit) { isAlwaysHit = shouldHit; }

    bool hitTest (int x, int y) override;
    void renderControl() override;
    void onTimer (int timerId) override;
    void onMouseMove (const juce::MouseEvent&) override;
    void onMouseExit (const juce::MouseEvent&) override;
    void onMouseDown (const juce::MouseEvent&) override;

private:
    void setState (bool& flag, bool value);

    juce::Image image;
    float opacity = 1.0f;
    int clickValue = 1;
    bool isAlwaysHit = false, isHovered = false, isPressed = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlDecoration)
};
