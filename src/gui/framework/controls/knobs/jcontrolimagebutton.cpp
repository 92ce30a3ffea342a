/*
 * Draws a picture button in one of two ways: from stored pictures, one for each state, or from a
 * single SVG drawing that is recoloured for the state. setImages and setSvg choose the way, and a
 * drawing that isn't null marks the second. getState joins the mouse flags of PictureButton with
 * the mapping's value into one index, which serves pictures and colours alike. buildImageButton
 * sets all this up from the attributes of a skin.
 */
#include "gui/framework/controls/knobs/jcontrolimagebutton.h"

#include "gui/framework/skin/controlbuilder.h"
#include "storage/foreignsvg.h"
#include "storage/images.h"

void jControlImageButton::setImages (const juce::Image& normalImage, const juce::Image& hoverImage,
                                     const juce::Image& pressedImage, const juce::Image& overlay)
{
    // The order matters, as each fallback reads an entry filled just before: with only a normal
    // picture, hovered and pressed both end up as that one.
    images[normal] = normalImage.isValid() ? normalImage : createBlankImage (getWidth(), getHeight());
    images[hovered] = hoverImage.isValid() ? hoverImage : images[normal];
    images[pressed] = pressedImage.isValid() ? pressedImage : images[hovered];
    disabledOverlay = overlay.isValid() ? overlay : images[normal];
    drawing = nullptr;
    setSize (images[normal].getWidth(), images[normal].getHeight());
    invalidate();
}

void jControlImageButton::setSvg (const juce::String& svg, const DrawingColours& newColours, int width, int height)
{
    drawing = parseForeignSvg (svg);
    // Has to go back to black together with a new drawing, or drawSvg would look for a colour that
    // the drawing doesn't contain.
    drawnColour = juce::Colours::black;
    colours = newColours;
    setSize (width, height);
    invalidate();
}

void jControlImageButton::setToggleMode (bool shouldToggle)
{
    isToggle = shouldToggle;
    invalidate();
}

jControlImageButton::State jControlImageButton::getState() const
{
    // Pressed wins over hovered, and a toggle that is on looks pressed wherever the mouse is.
    if (isPressed || (isToggle && (bool) getMapping().value))
        return pressed;
    return isHovered ? hovered : normal;
}

juce::Image jControlImageButton::drawSvg (juce::Colour colour)
{
    auto image = createBlankImage (getWidth(), getHeight());
    if (drawing != nullptr)
    {
        // This changes the drawing itself, so the colour just put in is remembered as the one to
        // replace next time: black becomes normal, then normal becomes hover.
        drawing->replaceColour (drawnColour, colour);
        drawnColour = colour;
        juce::Graphics g (image);
        drawing->drawWithin (g, image.getBounds().toFloat(), juce::RectanglePlacement::centred, 1.0f);
    }
    return image;
}

void jControlImageButton::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    const auto now = getState();
    // Must stay in the order of State, which is the index here and in images.
    const juce::Colour byState[] = { colours.normal, colours.hover, colours.pressed };
    const auto image = drawing != nullptr ? drawSvg (byState[now]) : images[now];

    juce::Graphics g (controlImage);
    g.setOpacity (opacity);
    g.drawImage (image, getLocalBounds().toFloat());
    // Only pictures get the overlay, at the same opacity; a disabled drawing keeps the colour of
    // its state.
    if (!isEnabled() && drawing == nullptr)
        g.drawImage (disabledOverlay, getLocalBounds().toFloat());
}

juce::var jControlImageButton::getNextValue()
{
    return isToggle ? juce::var (!(bool) getMapping().value) : PictureButton::getNextValue();
}

jControl* buildImageButton (ControlBuilder& skin)
{
    auto& button = skin.add<jControlImageButton>();
    const auto name = skin.getText ("bg");
    if (name.endsWith (".svg") && skin.archive != nullptr)
    {
        const auto getColour = [&skin] (const char* attribute)
        { return juce::Colour::fromString (skin.getText (attribute)); };
        const auto bounds = skin.getBounds();
        // A drawing takes its size from the skin's bounds, whereas setImages takes it from the
        // picture. That is why only the position is set further down.
        button.setSvg (skin.archive->loadFileAsString (name),
                       { getColour ("svgNormalColour"), getColour ("svgHoverColour"), getColour ("svgFocusColour") },
                       bounds.getWidth(), bounds.getHeight());
    }
    else
    {
        const auto load = [&skin] (const char* attribute)
        { return skin.loadImage (skin.getText (attribute), skin.getBackgroundScale()); };
        button.setImages (load ("bg"), load ("bgHover"), load ("bgFocused"), load ("bgDisabled"));
    }
    button.setOpacity ((float) skin.getNumber ("fAmount", 1.0));
    button.setClickValue (skin.getInt ("iMomentaryButtonValue", 1));
    button.setTopLeftPosition (skin.getPosition());
    button.setToggleMode (skin.getFlag ("bToggle", false));
    return &button;
}
