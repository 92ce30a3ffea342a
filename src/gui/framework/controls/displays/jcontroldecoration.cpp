/*
 * Draws a picture with a given opacity and takes its size from it. The mouse finds it either
 * anywhere within its bounds or only where the picture is opaque enough.
 */
#include "gui/framework/controls/displays/jcontroldecoration.h"

#include "gui/framework/lookandfeel/imageoperations.h"
#include "gui/framework/skin/controlbuilder.h"

void jControlDecoration::setImage (const juce::Image& newImage)
{
    // A blank picture of the current size stands in for an invalid one, so the control keeps its
    // size.
    image = newImage.isValid() ? newImage : createBlankImage (getWidth(), getHeight());
    setSize (image.getWidth(), image.getHeight());
    invalidate();
}

bool jControlDecoration::hitTest (int x, int y)
{
    return image.isValid() &&
           (isAlwaysHit || (image.getBounds().contains (x, y) && image.getPixelAt (x, y).getAlpha() > 160));
}

void jControlDecoration::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    drawImageOver (controlImage, image, {}, {}, opacity);
    // Only a picture with a map name reacts to the mouse, and being pressed outweighs being
    // hovered.
    if (getMapName().isNotEmpty() && (isHovered || isPressed))
        scaleImageColour (controlImage, isPressed ? 1.5f : 1.25f);
}

jControl* buildDecoration (ControlBuilder& skin)
{
    auto& decoration = skin.add<jControlDecoration>();
    decoration.setImage (skin.loadImage (skin.getText ("bg"), skin.getBackgroundScale()));
    decoration.setOpacity ((float) skin.getNumber ("fAmount", 1.0));
    decoration.setClickValue (skin.getInt ("iMomentaryButtonValue", 1));
    // Without the attribute the whole rectangle can be hit, although the class itself starts with
    // the test by pixel.
    decoration.setAlwaysHit (skin.getFlag ("bUseInfo1", true));
    decoration.setTopLeftPosition (skin.getPosition());
    if (decoration.getMapName().isEmpty()) // a mere picture
        decoration.setMouseCursor (juce::MouseCursor::NormalCursor);
    return &decoration;
}
