/*
 * Draws a button from a picture or a generated arrow and reports a press with a short delay. The
 * mouse handlers only change the hovered and pressed flags and ask for a redraw, which
 * renderControl() turns into a frame or a fill. A press starts a timer, and onTimer() ends the
 * press and sends the value. The picture as it was given stays in source, while what is drawn is
 * derived from it, so the look can change at any time.
 */
#include "gui/framework/controls/fields/jcontroldropdown.h"

#include "gui/framework/lookandfeel/glasspanel.h"
#include "gui/framework/lookandfeel/imageoperations.h"
#include "gui/framework/lookandfeel/lookandfeel.h"
#include "gui/framework/skin/controlbuilder.h"

#include <utility>

namespace
{
constexpr int pressTimer = 999, pressMs = 50;
}

jControlDropDown::jControlDropDown()
{
    auto& mapping = getMapping();
    mapping.isInteger = true;
    mapping.value = 0;
    mapping.iMax = 1;
}

void jControlDropDown::configure (const Look& newLook)
{
    // Building again from source makes the order of configure() and setImage() free, and a second
    // call does not tint a picture that is already tinted.
    shown = newLook;
    setImage (source);
}

void jControlDropDown::setImage (const juce::Image& newImage)
{
    source = newImage;
    picture = source;
    if (!source.isValid())
    {
        picture = createBlankImage (shown.width, shown.height);
        juce::Graphics g (picture);
        g.fillAll (shown.colour);
        drawDropDownArrow (g, this, picture.getWidth(), picture.getHeight());
    }
    else if (shown.isTinted)
    {
        // After the assignment above both images share their pixels. Without a copy of its own,
        // tinting would colour source as well.
        picture.duplicateIfShared();
        tintImage (picture, findColour (juce::Label::textColourId));
    }
    setSize (picture.getWidth(), picture.getHeight());
    invalidate();
}

void jControlDropDown::resized()
{
    // The glass kept for the old size no longer fits, so the next drawing starts with an empty
    // image; moved() does the same for the place.
    glass = {};
    jControl::resized();
}

void jControlDropDown::moved()
{
    glass = {};
    jControl::moved();
}

void jControlDropDown::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    drawImageOver (controlImage, picture, picture.getBounds().withCentre (controlImage.getBounds().getCentre()));
    if (shown.hasBackground)
        renderWithGlassBackground (controlImage, this, glass, controlImage.getBounds(), { .alphaScale = 0.66f });
    // A button at rest stops here and also skips the brightening at the end.
    if (!isHovered && !isPressed)
        return;

    const auto colour = findColour (juce::TextButton::textColourOnId);
    // With a background the frame is drawn at 1.0 when pressed and 0.5 when hovered. Without one,
    // a press draws a frame at 0.25 and hovering fills the whole area at 0.125.
    const auto strength = isPressed ? (shown.hasBackground ? 1.0f : 0.25f) : (shown.hasBackground ? 0.5f : 0.125f);
    {
        juce::Graphics g (controlImage);
        g.setColour (colour.withMultipliedAlpha (strength));
        if (isPressed || shown.hasBackground)
            g.drawRect (getLocalBounds());
        else
            g.fillAll();
    }
    scaleImageColour (controlImage, 1.25f);
}

void jControlDropDown::onTimer (int timerId)
{
    if (timerId != pressTimer)
        return;
    // The timer repeats until it is stopped, so without this one press would send the value every
    // 50 ms. The pressed state is cleared before sending, so the listener finds the button already
    // released.
    stopTimer (pressTimer);
    isPressed = false;
    invalidate();
    sendValue();
}

void jControlDropDown::setHovered (bool isNowHovered)
{
    // The exchange stores the new state and returns the old one, so further mouse moves inside the
    // button cause no redraw.
    if (isNowHovered != std::exchange (isHovered, isNowHovered))
        invalidate();
}

void jControlDropDown::onMouseMove (const juce::MouseEvent&) { setHovered (true); }
void jControlDropDown::onMouseExit (const juce::MouseEvent&) { setHovered (false); }

void jControlDropDown::onMouseDown (const juce::MouseEvent&)
{
    deleteBubble();
    isPressed = true;
    invalidate();
    startTimer (pressTimer, pressMs);
}

jControl* buildDropDown (ControlBuilder& skin)
{
    auto& button = skin.add<jControlDropDown>();
    const auto bounds = skin.getBounds (22, 22);
    button.configure ({ .width = bounds.getWidth(),
                        .height = bounds.getHeight(),
                        .colour = skin.getColour ("colLabel", "00000000"),
                        .hasBackground = skin.getFlag ("bUseInfo1", true),
                        .isTinted = skin.getFlag ("bForceColourTheme", false) });
    button.setImage (skin.loadImage (skin.getText ("cTopLabel")));
    button.setTopLeftPosition (skin.getPosition());
    return &button;
}
