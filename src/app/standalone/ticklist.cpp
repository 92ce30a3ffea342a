/*
 * Draws named rows with a tick box each and turns clicks, double-clicks and the return key into
 * calls of flipEnablement. The list is its own model and keeps only the names. Whether a row is on
 * is asked of the subclass whenever the row is painted, so the ticks have no second copy here.
 */
#include "app/standalone/ticklist.h"

TickList::TickList (const juce::String& text) : textWhenEmpty (text)
{
    setModel (this);
    setOutlineThickness (0);
    getViewport()->setScrollBarsShown (true, false);
    getViewport()->setScrollBarThickness (12);
}

void TickList::setNames (const juce::StringArray& newNames)
{
    names = newNames;
    updateContent();
    // With as many rows as before, updateContent alone might leave the old names on the screen.
    repaint();
}

/** Not before: the list's view covers whatever lies below it. */
void TickList::paintOverChildren (juce::Graphics& g)
{
    ListBox::paintOverChildren (g);
    if (!names.isEmpty())
        return;
    g.setColour (juce::Colours::grey);
    g.setFont (13);
    g.drawText (textWhenEmpty, getLocalBounds().withHeight (getHeight() / 2), juce::Justification::centred);
}

void TickList::paintListBoxItem (int row, juce::Graphics& g, int width, int height, bool isSelected)
{
    if (!juce::isPositiveAndBelow (row, names.size()))
        return;
    if (isSelected)
        g.fillAll (findColour (juce::TextEditor::highlightColourId).withMultipliedAlpha (0.3f));

    const bool isOn = isEnabledRow (row);
    // A row of 200 by 22 gets side 22, inset 3 and gap 5: the box is 16 wide and starts at 8, the
    // name starts at 32. In a narrow row the gap shrinks, down to 0.
    const int side = std::min (width, height), inset = (int) (height * 0.15), gap = std::min (5, width - side);
    getLookAndFeel().drawTickBox (g, *this, (float) inset + 5, (float) inset, (float) std::max (0, side - 2 * inset),
                                  (float) std::max (0, height - 2 * inset), isOn, true, false, false);

    g.setColour (findColour (juce::ListBox::textColourId, true).withMultipliedAlpha (isOn ? 1.0f : 0.6f));
    g.setFont (std::min ((float) height * 0.75f, 15.0f));
    g.drawText (names[row], side + 5 + gap, 0, width - side - gap, height, juce::Justification::centredLeft);
}

// The player's hand
void TickList::listBoxItemClicked (int row, const juce::MouseEvent& event)
{
    selectRow (row);
    if (isOnTick (event))
        flipEnablement (row);
}

void TickList::listBoxItemDoubleClicked (int row, const juce::MouseEvent& event)
{
    // On the name, the two clicks only selected the row, so this is its one flip.
    if (!isOnTick (event)) // there, both clicks have done it already
        flipEnablement (row);
}

void TickList::returnKeyPressed (int row) { flipEnablement (row); }
