/*
 * Shows the picture of the microphone that the value names, looked up in a library and fitted into
 * the control. The lookup is done at each drawing, so a new name needs nothing but a redraw.
 */
#include "gui/framework/controls/fields/jcontrolmikes.h"

#include "gui/framework/controls/fields/soundlibrary.h"
#include "gui/framework/lookandfeel/imageoperations.h"
#include "gui/framework/skin/sharedpictures.h"

void jControlMikes::setLook (const juce::String& newLibrary, bool hasGlass)
{
    library = newLibrary;
    isBehindGlass = hasGlass;
    invalidate();
}

void jControlMikes::renderControl()
{
    juce::Image picture;
    // A value that is no string, or a name that cannot be opened, leaves the picture invalid, and
    // the code below draws without it.
    if (const auto name = getValue (getMapName()); name.isString())
        if (const auto microphone = openLibraryItem (library, name, cabinetLibrary::Kind::microphone))
        {
            // The scale must be set before the picture is loaded from this item.
            microphone->setScale (getGuiScaling (this));
            picture = loadFittedImage (*microphone, "mike", getWidth(), getHeight());
        }

    // Behind glass the ground is opaque black under a picture and translucent grey without one;
    // otherwise it is transparent.
    const auto unlit = juce::Colour (picture.isValid() ? 0xff000000 : 0xaa555555);
    controlImage.clear (controlImage.getBounds(), isBehindGlass ? unlit : juce::Colour());
    if (picture.isValid())
        drawImageOver (controlImage, picture,
                       getLocalBounds().withSizeKeepingCentre (picture.getWidth(), picture.getHeight()));
    if (isBehindGlass)
        renderWithBackground (controlImage);
}

jControl* buildMikes (ControlBuilder& skin)
{
    auto& microphone = skin.add<jControlMikes>();
    microphone.setLook (getLibraryName (skin), skin.getFlag ("bGlassyHighlight", false));
    // An interval that is already set is kept; only 0 is replaced.
    if (microphone.getRefreshInterval() == 0) // microphones are also chosen elsewhere
        microphone.setRefreshInterval (100);
    microphone.setBounds (skin.getBounds (64, 64));
    return &microphone;
}
