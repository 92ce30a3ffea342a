#pragma once

#include "gui/framework/controls/knobs/picturebutton.h"

/** A button made of pictures, or of one drawing in several colours: the icons of title bars and lists. */
class jControlImageButton : public PictureButton
{
public:
    jControlImageButton() = default;

    /** A missing picture is replaced by the one before it; a disabled button has the last one drawn over it. The button
       takes the size of the first. */
    void setImages (const juce::Image& normal, const juce::Image& hover, const juce::Image& pressed,
                    const juce::Image& disabledOverlay);
    struct DrawingColours
    {
        juce::Colour normal, hover, pressed;
    };
    /** The colour stands where the drawing is black. */
    void setSvg (const juce::String& svg, const DrawingColours& colours, int width, int height);
    /** Each click switches between on and off, instead of saying the click value. */
    void setToggleMode (bool shouldToggle);

    void renderControl() override;

private:
    juce::var getNextValue() override;

    enum State
    {
        normal,
        hovered,
        pressed
    };
    State getState() const;
    juce::Image drawSvg (juce::Colour colour);

    juce::Image images[3], disabledOverlay;
    std::unique_ptr<juce::Drawable> drawing;
    DrawingColours colours;
    juce::Colour drawnColour;
    bool isToggle = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlImageButton)
};
