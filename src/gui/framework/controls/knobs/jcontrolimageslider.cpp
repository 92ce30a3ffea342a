#include "gui/framework/controls/knobs/jcontrolimageslider.h"

#include "gui/framework/skin/controlbuilder.h"
#include "storage/images.h"

void jControlImageSlider::setThumb (const juce::Image& image, orientation newOrientation, int length)
{
    thumb = image.isValid() ? image : createBlankImage (20, 20);
    direction = newOrientation;
    isAcross = direction != orientation::upright;
    setSize (direction == orientation::upright ? thumb.getWidth() : length,
             direction == orientation::across ? thumb.getHeight() : length);
    setTravel (length - (isAcross ? thumb.getWidth() : thumb.getHeight()));
    invalidate();
}

void jControlImageSlider::renderControl()
{
    controlImage.clear (controlImage.getBounds());
    juce::Graphics g (controlImage);
    const auto area = getLocalBounds().toFloat();
    if (direction != orientation::square)
    {
        g.setColour (juce::Colour (0x99000000));
        g.fillRoundedRectangle (isAcross ? area.withSizeKeepingCentre (area.getWidth(), 2)
                                         : area.withSizeKeepingCentre (2, area.getHeight()),
                                1);
    }
    const int way = juce::roundToInt (std::max (0, getTravel()) * getThumbPosition());
    g.setOpacity (1.0f);
    g.drawImageAt (thumb, isAcross ? way : 0, isAcross ? 0 : way);
}

jControl* buildImageSlider (controlbuilder& skin)
{
    auto& slider = skin.add<jControlImageSlider>();
    const auto bounds = skin.getBounds();
    slider.setThumb (skin.loadImage (skin.getText ("bg"), skin.getBackgroundScale()),
                     jControlImageSlider::orientation::across, bounds.getWidth());
    slider.setTopLeftPosition (bounds.getPosition());
    return &slider;
}
