/*
 * Shows a search field on a black pill, with an icon on the left and a cross on the right. The
 * text goes to the given function when return is pressed, not while it is typed; the cross empties
 * the field and searches for nothing. The editor and cross are placed in resized(), the pill and
 * icon in paint(), each with its own sums, so a change of proportions concerns both.
 */
#include "gui/editor/browser/presetsearch.h"

#include "gui/editor/browser/browsersetup.h"
#include "storage/foreignsvg.h"
#include "storage/simplearchive.h"

PresetSearchComponent::PresetSearchComponent (std::function<void (const juce::String&)> whenSearched,
                                              const jSimpleArchive& archive)
    : search (std::move (whenSearched)),
      icon (parseForeignSvg (archive.loadFileAsString ("ImageButton/ImageButton_SearchIcon.svg")))
{
    // Done once, since this icon has the same grey in every state.
    if (icon != nullptr)
        icon->replaceColour (juce::Colours::black, juce::Colour (0xff808080));

    const auto setPicture = [&archive] (juce::DrawableImage& drawable, const char* name)
    { drawable.setImage (archive.loadImage ("ImageButton/" + juce::String (name))); };
    juce::DrawableImage normal, over, down;
    setPicture (normal, "ImageButton_Cancel.png");
    setPicture (over, "ImageButton_Cancel_Hover.png");
    setPicture (down, "ImageButton_Cancel_Focused.png");
    cancel.setImages (&normal, &over, &down);
    cancel.setMouseCursor (juce::MouseCursor::PointingHandCursor);
    cancel.onClick = [this] { clear(); };

    editor.setMouseCursor (juce::MouseCursor::PointingHandCursor);
    editor.setTextToShowWhenEmpty ("Search", browsercolours::text);
    editor.setFont (14.0f * (float) archive.getScale());
    editor.setJustification (juce::Justification::centredLeft);
    // Typing after a click then replaces the last search.
    editor.setSelectAllWhenFocused (true);
    // The pill is painted by the parent, below the editor, and only shows through if the editor
    // has no background of its own.
    for (const int id : { (int) juce::TextEditor::outlineColourId, (int) juce::TextEditor::backgroundColourId,
                          (int) juce::TextEditor::focusedOutlineColourId })
        editor.setColour (id, juce::Colours::transparentBlack);
    editor.setColour (juce::TextEditor::textColourId, browsercolours::accent);
    editor.onReturnKey = [this] { search (editor.getText()); };

    addAndMakeVisible (editor);
    addAndMakeVisible (cancel);
}

void PresetSearchComponent::clear()
{
    editor.clear();
    // Emptying the editor starts no search, as only return is connected to it, so the list has to
    // be told here.
    search ({});
}

/** A quarter of the width stays free on both sides. The icon has the left tenth of the rest, the cross the right one.
 */
void PresetSearchComponent::resized()
{
    // At 800 by 40 the pill is 400 by 32 and starts at 200. The editor then reaches from 240 to
    // 560, and the cross is 16 wide, centred at 580. In a very low field the cross still keeps 12.
    const auto pill = getLocalBounds().reduced (getWidth() / 4, getHeight() / 10);
    const int tenth = pill.getWidth() / 10, side = std::max (12, pill.getHeight() / 2);
    editor.setBounds (pill.reduced (tenth, 0));
    cancel.setBounds (
        juce::Rectangle (side, side).withCentre (pill.withTrimmedLeft (pill.getWidth() - tenth).getCentre()));
}

void PresetSearchComponent::paint (juce::Graphics& g)
{
    // Only a twentieth is taken off above and below, against a tenth in resized(): at a height of
    // 40 the pill is 36 high around an editor of 32. Half the height as corner radius makes the
    // ends round.
    const auto pill = getLocalBounds().reduced (getWidth() / 4, getHeight() / 20).toFloat();
    g.setColour (juce::Colours::black);
    g.fillRoundedRectangle (pill, pill.getHeight() / 2);
    if (icon != nullptr)
    {
        const auto side = pill.getHeight() / 2;
        icon->drawWithin (g,
                          juce::Rectangle (side, side).withCentre (pill.withWidth (pill.getWidth() / 10).getCentre()),
                          juce::RectanglePlacement::centred, 1.0f);
    }
}
