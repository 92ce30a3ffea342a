/*
 * Draws one picture at the strength given by the base class and takes the mouse only where that
 * picture is nearly opaque. The builder sets the picture before the position, since the picture
 * also gives the control its size.
 */
#include "gui/framework/controls/fields/jcontroldecal.h"

#include "gui/framework/lookandfeel/imageoperations.h"
#include "gui/framework/skin/controlbuilder.h"

void jControlDecal::setImage (const juce::Image& newImage)
{
    // An invalid picture is replaced by a blank one, so the control keeps a size of 24 by 24.
    image = newImage.isValid() ? newImage : createBlankImage (24, 24);
    setSize (image.getWidth(), image.getHeight());
    invalidate();
    startAsking();
}

bool jControlDecal::hitTest (int x, int y)
{
    // The strength counts too: a pixel of alpha 0.95 at strength 0.9 gives 0.855 and is not hit.
    return image.getBounds().contains (x, y) && image.getPixelAt (x, y).getFloatAlpha() * getStrength() > 0.9;
}

void jControlDecal::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    drawImageOver (controlImage, image, {}, {}, (float) getStrength());
}

jControl* buildDecal (ControlBuilder& skin)
{
    auto& decal = skin.add<jControlDecal>();
    decal.setImage (skin.loadImage (skin.getText ("bg")));
    decal.applyCondition (skin);
    decal.setTopLeftPosition (skin.getPosition());
    return &decal;
}
