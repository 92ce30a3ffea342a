#pragma once

#include "gui/framework/control/jcontrol.h"

/** A picture that is a button, too, when it has a name. The listener hears of a click a quarter of a second later, when
    the player has seen the button go down, unless the click is to be heard. */
class PictureButton : public jControl
{
public:
    PictureButton();

    void setOpacity (float newOpacity);
    void setClickValue (int value);
    /** For clicks that change the sound: the player's ears don't wait for his eyes. */
    void setSaysAtOnce (bool shouldSay) { saysAtOnce = shouldSay; }

    void onTimer (int timerId) override;
    void onMouseMove (const juce::MouseEvent&) override;
    void onMouseExit (const juce::MouseEvent&) override;
    void onMouseDown (const juce::MouseEvent&) override;

protected:
    /** What a click says. */
    virtual juce::var getNextValue() { return clickValue; }

    bool isHovered = false, isPressed = false;
    float opacity = 1.0f;

private:
    void setState (bool& flag, bool value);

    int clickValue = 1;
    juce::var clicked;
    bool saysAtOnce = false;
};
