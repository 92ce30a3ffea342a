/*
 * Draws a fader with a picture as its thumb. setThumb fixes the size, the direction and the
 * travel; renderControl then turns the thumb position of Fader into pixels along that travel.
 */
#include "gui/framework/controls/knobs/jcontrolimageslider.h"

#include "gui/framework/skin/controlbuilder.h"
#include "storage/images.h"

void jControlImageSlider::setThumb (const juce::Image& image, Orientation newOrientation, int length)
{
    thumb = image.isValid() ? image : createBlankImage (20, 20);
    direction = newOrientation;
    isAcross = direction != Orientation::upright;
    // With a thumb of 20 x 30 and a length of 120, across gives 120 x 30, upright 20 x 120 and
    // square 120 x 120. A square moves its thumb sideways, too, but has no line.
    setSize (direction == Orientation::upright ? thumb.getWidth() : length,
             direction == Orientation::across ? thumb.getHeight() : length);
    // The thumb's own extent is taken off so that it stops at the edge: 120 - 20 leaves 100
    // pixels.
    setTravel (length - (isAcross ? thumb.getWidth() : thumb.getHeight()));
    invalidate();
}

void jControlImageSlider::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    juce::Graphics g (controlImage);
    const auto area = getLocalBounds().toFloat();
    if (direction != Orientation::square)
    {
        g.setColour (juce::Colour (0x99000000));
        g.fillRoundedRectangle (isAcross ? area.withSizeKeepingCentre (area.getWidth(), 2)
                                         : area.withSizeKeepingCentre (2, area.getHeight()),
                                1);
    }
    // A thumb longer than the slider gives a negative travel, which counts as 0 here. Otherwise a
    // travel of 100 at position 0.25 puts the thumb at pixel 25.
    const int way = juce::roundToInt (std::max (0, getTravel()) * getThumbPosition());
    g.setOpacity (1.0f);
    g.drawImageAt (thumb, isAcross ? way : 0, isAcross ? 0 : way);
}

jControl* buildImageSlider (ControlBuilder& skin)
{
    auto& slider = skin.add<jControlImageSlider>();
    const auto bounds = skin.getBounds();
    slider.setThumb (skin.loadImage (skin.getText ("bg"), skin.getBackgroundScale()),
                     jControlImageSlider::Orientation::across, bounds.getWidth());
    slider.setTopLeftPosition (bounds.getPosition());
    return &slider;
}
