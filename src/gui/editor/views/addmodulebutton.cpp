/*
 * Builds the button from three pictures and passes its click to the listener. The words below it
 * lie outside its bounds, so the parent has to draw them by calling paintWords() from its own
 * paint().
 */
#include "gui/editor/views/addmodulebutton.h"

#include "circuit/genericlistener.h"
#include "storage/simplearchive.h"

AddModuleButton::AddModuleButton (const jSimpleArchive& archive, const juce::String& pictureName,
                                  genericlistener& listener)
    : scale ((float) archive.getScale())
{
    const auto load = [&archive] (const juce::String& name) { return archive.loadImage ("ImageButton/" + name); };
    const auto picture = load (pictureName);
    // The first flag keeps the button from taking the picture's full size, the second fits the
    // pictures to the size set below.
    setImages (false, true, true, picture, 1.0f, {}, load ("ImageButton_add_device_Hover"), 1.0f, {},
               load ("ImageButton_add_device_Focused"), 1.0f, {});
    setSize (picture.getWidth() / 2, picture.getHeight() / 2); // drawn twice as large as they are shown
    setMouseCursor (juce::MouseCursor::PointingHandCursor);
    // The listener is held by reference and must outlive the button.
    onClick = [&listener] { listener.say ("jControl", "modulepicker"); };
}

void AddModuleButton::paintWords (juce::Graphics& g, juce::Colour colour) const
{
    // The button must have a parent here. Its bounds are in the parent's coordinates, as the
    // graphics context must be; widening them keeps the words centred and uncut.
    const auto* const background = getParentComponent();
    g.setColour (colour);
    g.setFont (14.0f * scale);
    g.drawText ("Click here to add a Module",
                getBounds().translated (0, juce::roundToInt (60 * scale)).expanded (background->getWidth(), 0),
                juce::Justification::centred, false);
}
