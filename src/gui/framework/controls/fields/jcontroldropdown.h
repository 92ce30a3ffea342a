#pragma once

#include "gui/framework/control/jcontrol.h"

/** A picture, or an arrow, that opens a menu. The listener hears of a click a moment later, when the player has seen
    the button go down, and shows the menu. */
class jControlDropDown : public jControl
{
public:
    jControlDropDown();

    struct Look
    {
        int width = 22, height = 22; ///< without a picture
        juce::Colour colour;         ///< behind the arrow
        bool hasBackground = true;
        bool isTinted = false; ///< the picture takes the colour of texts
    };
    void configure (const Look& newLook);
    /** Without one there is an arrow. The button takes the size of its picture. */
    void setImage (const juce::Image& newImage);

    void resized() override;
    void moved() override;
    void renderControl() override;
    void onTimer (int timerId) override;
    void onMouseMove (const juce::MouseEvent&) override;
    void onMouseExit (const juce::MouseEvent&) override;
    void onMouseDown (const juce::MouseEvent&) override;

private:
    void setHovered (bool isNowHovered);

    Look shown;
    juce::Image source, picture, glass;
    bool isHovered = false, isPressed = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlDropDown)
};
