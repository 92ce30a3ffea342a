/*
 * Paints the picture and opens the popup on a press, asking canOpen() anew each time: while it
 * says no, the picture is faded, has no hover frame and ignores presses.
 */
#include "gui/circuiteditor/popupbutton.h"

#include "gui/circuiteditor/dialogchildren.h"

PopupButton::PopupButton (const ComponentPlace& edited, const juce::String& pictureName)
    : component (edited), picture (loadDialogPicture (edited.circuit, pictureName))
{
}

void PopupButton::paint (juce::Graphics& g)
{
    g.setOpacity (canOpen() ? 1.0f : 0.33f);
    g.drawImage (picture, getLocalBounds().toFloat(), juce::RectanglePlacement::centred);
    if (!canOpen() || !isMouseOver())
        return;
    g.setColour (juce::Colour (0x77ffffff));
    g.drawRect (getLocalBounds());
}

void PopupButton::mouseDown (const juce::MouseEvent&)
{
    if (canOpen())
        openPopup();
}
