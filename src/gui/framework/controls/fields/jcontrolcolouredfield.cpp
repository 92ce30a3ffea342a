/*
 * Fills the control's image with one colour, read from the skin.
 */
#include "gui/framework/controls/fields/jcontrolcolouredfield.h"

#include "gui/framework/skin/controlbuilder.h"

void jControlColouredField::setLook (juce::Colour newColour, double newCorner)
{
    colour = newColour;
    corner = newCorner;
    invalidate();
}

void jControlColouredField::renderControl()
{
    // The fill leaves the corners open when they are rounded, so old pixels would remain there.
    controlImage.clear (controlImage.getBounds());
    juce::Graphics g (controlImage);
    g.setColour (colour);
    // A corner of 4 becomes 6 pixels at a GUI scale of 1.5.
    g.fillRoundedRectangle (getLocalBounds().toFloat(), (float) (corner * getGuiScaling (this)));
}

jControl* buildColouredField (ControlBuilder& skin)
{
    skin.applyLabelColourOverride();
    auto& field = skin.add<jControlColouredField>();
    field.setLook (skin.getColour ("colLabel", "ffff0000"), skin.getNumber ("fAmount2", 0));
    field.setBounds (skin.getBounds (64, 64));
    return &field;
}
