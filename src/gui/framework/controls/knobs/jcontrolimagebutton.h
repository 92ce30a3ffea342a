#pragma once

#include "gui/framework/control/jcontrol.h"

/** A button made of pictures, or of one drawing in several colours: the icons of title bars and lists. The listener
    hears of a click a quarter of a second later, when the player has seen the button go down. */
class jControlImageButton : public jControl
{
public:
    jControlImageButton();

    /** A missing picture is replaced by the one before it; a disabled button has the last one drawn over it. The button
       takes the size of the first. */
    void setImages (const juce::Image& normal, const juce::Image& hover, const juce::Image& pressed,
                    const juce::Image& disabledOverlay);
    struct drawingcolours
    {
        juce::Colour normal, hover, pressed;
    };
    /** The colour stands where the drawing is black. */
    void setSvg (const juce::String& svg, const drawingcolours& colours, int width, int height);
    void setOpacity (float newOpacity);
    /** Each click switches between on and off, instead of saying the click value. */
    void setToggleMode (bool shouldToggle);
    void setClickValue (int value);

    void renderControl() override;
    void onTimer (int timerId) override;
    void onMouseMove (const juce::MouseEvent&) override;
    void onMouseExit (const juce::MouseEvent&) override;
    void onMouseDown (const juce::MouseEvent&) override;

private:
    enum state
    {
        normal,
        hovered,
        pressed
    };
    state getState() const;
    juce::Image drawSvg (juce::Colour colour);
    void setState (bool& flag, bool value);

    juce::Image images[3], disabledOverlay;
    std::unique_ptr<juce::Drawable> drawing;
    drawingcolours colours;
    juce::Colour drawnColour;
    bool isHovered = false, isPressed = false, isToggle = false;
    float opacity = 1.0f;
    int clickValue = 1;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlImageButton)
};
