/*
 * Draws a broad button with an icon and centred words, and lays out two of them side by side. The
 * icon is a single drawing that is recoloured while painting, so the button has to remember which
 * colour it has now.
 */
#include "gui/editor/browser/presetorbankbutton.h"

#include "gui/editor/browser/browsersetup.h"
#include "storage/foreignsvg.h"
#include "storage/simplearchive.h"

PresetOrBankButton::PresetOrBankButton (const juce::String& words, const juce::String& iconName,
                                        const jSimpleArchive& archive, juce::Colour colour,
                                        std::function<void()> whenClicked)
    : TextButton (words), scale ((float) archive.getScale()), fill (colour),
      icon (parseForeignSvg (archive.loadFileAsString (iconName)))
{
    setMouseCursor (juce::MouseCursor::PointingHandCursor);
    setWantsKeyboardFocus (false); // a return too many after the new name would make another one
    onClick = std::move (whenClicked);
}

void PresetOrBankButton::paintButton (juce::Graphics& g, bool isHighlighted, bool isDown)
{
    const auto area = getLocalBounds().toFloat();
    g.setColour (isHighlighted ? fill.brighter (0.15f) : fill);
    g.fillRoundedRectangle (area, 4.0f * scale);

    if (icon != nullptr)
    {
        const juce::Colour colour (isDown ? 0xff08d8b0 : isHighlighted ? 0xfff1f1f1 : 0xff808080);
        // replaceColour() only changes parts that have exactly the old colour. The first paint
        // turns black into 0xff808080, and a hover then turns that into 0xfff1f1f1. Without the
        // remembered colour the second step would find nothing to replace.
        icon->replaceColour (std::exchange (iconColour, colour), colour);
        // On a button of 200 by 40 the icon is 24 wide and centred at 20, the middle of the left
        // fifth.
        const auto side = 0.6f * area.getHeight();
        icon->drawWithin (g,
                          juce::Rectangle (side, side).withCentre (area.withWidth (0.2f * area.getWidth()).getCentre()),
                          juce::RectanglePlacement::centred, 1.0f);
    }

    g.setColour (isHighlighted ? juce::Colour (0xfff1f1f1) : browsercolours::text);
    g.setFont (14.0f * scale);
    g.drawText (getButtonText(), getLocalBounds(), juce::Justification::centred);
}

FirstRow::FirstRow (std::unique_ptr<PresetOrBankButton> first, std::unique_ptr<PresetOrBankButton> second)
    : left (std::move (first)), right (std::move (second))
{
    addAndMakeVisible (*left);
    addAndMakeVisible (*right);
}

void FirstRow::resized()
{
    auto area = getLocalBounds();
    // removeFromLeft() also takes that half out of area. Of a width of 301 the left button gets
    // 150 and the right one the remaining 151, and the insets leave a gap of 4 between them.
    left->setBounds (area.removeFromLeft (getWidth() / 2).reduced (2));
    right->setBounds (area.reduced (2));
}
