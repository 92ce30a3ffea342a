/*
 * Draws a framed text in three states ahead of time and pastes the one that fits. The setters
 * empty just the normal picture: its size then differs from the control's, and the next rendering
 * draws all three again, as it does after a change of size.
 */
#include "gui/framework/controls/knobs/jcontrolbuttontext.h"

#include "gui/framework/lookandfeel/imageoperations.h"

void jControlButtonText::setText (const textproperties_jcontrol& newStyle)
{
    style = newStyle;
    normal = {};
    invalidate();
}

void jControlButtonText::setFrameStyle (float thickness, float newCornerSize)
{
    frameThickness = thickness;
    cornerSize = newCornerSize;
    normal = {};
    invalidate();
}

void jControlButtonText::drawImages()
{
    normal = createBlankImage (getWidth(), getHeight());
    const auto area = normal.getBounds();
    const auto thickness = frameThickness * (float) style.guiScale;
    juce::Graphics g (normal);
    g.setFont (style.getFont());
    g.setColour (style.colour);
    g.drawFittedText (style.text, area, juce::Justification::centred, 1, 0.5f);
    // The line is drawn half to each side of its path, so the inset of half its thickness keeps it
    // inside the picture.
    if (thickness > 0)
        g.drawRoundedRectangle (area.toFloat().reduced (thickness / 2), cornerSize * (float) style.guiScale, thickness);

    hover = normal.createCopy();
    saturateImage (hover, 1.5f);
    brightenByBrightness (hover, 0.3f);
    whitenImage (hover, 0.2f);
    // Made from the hover picture, so it carries both rounds of colour and brightness.
    on = hover.createCopy();
    saturateImage (on, 1.5f);
    brightenByBrightness (on, 0.2f);
}

void jControlButtonText::renderControl()
{
    if (normal.getWidth() != getWidth() || normal.getHeight() != getHeight())
        drawImages();
    controlImage.clear (controlImage.getBounds());
    pasteImage (controlImage, isOn() ? on : isUnderMouse() ? hover : normal);
    wasDrawn();
}
