/*
 * Puts a field for a number into an item of a popup menu. The caller shares a double with it:
 * Return writes the typed number there, Escape writes back the number it held at the start, and
 * both then trigger the item. The component also listens for keys at the top-level window it sits
 * in, so that typing a digit begins the entry before the field has the focus.
 */
#include "gui/framework/control/valueentry.h"

#include "gui/framework/control/numberfield.h"

static juce::String toText (double number) { return juce::String ((float) number); }

// The shared pointer must not be null. initialValue reads the member, since v has been moved from,
// so value has to be initialised before it. The ends may come in either order; the label keeps the
// order given.
TEcustomcomponent::TEcustomcomponent (double from, double to, std::shared_ptr<double> v, double guiScale)
    : CustomComponent (false), low (std::min (from, to)), high (std::max (from, to)), value (std::move (v)),
      initialValue (*value), scale (guiScale), label ("Set value (" + toText (from) + " - " + toText (to) + "):")
{
    editor.setFont (juce::Font ((float) (12 * scale)));
    editor.setInputRestrictions (10);
    editor.setSelectAllWhenFocused (true);
    editor.setJustification (juce::Justification::centred);
    editor.setIndents (4, 0); // the lines of a menu are too low for margins
    editor.setText (toText (initialValue), false);
    editor.addListener (this);
    // Without this, mouseUp wouldn't hear of clicks on the field.
    editor.addMouseListener (this, false);
    addAndMakeVisible (editor);
}

TEcustomcomponent::~TEcustomcomponent()
{
    // The window may outlive this item and would otherwise call a deleted listener.
    if (menu != nullptr)
        menu->removeKeyListener (this);
}

void TEcustomcomponent::parentHierarchyChanged()
{
    // The hierarchy can change more than once, so the former window is let go first.
    if (menu != nullptr)
        menu->removeKeyListener (this);
    menu = getTopLevelComponent();
    menu->addKeyListener (this);
}

bool TEcustomcomponent::keyPressed (const juce::KeyPress& key, juce::Component*)
{
    // Other keys stay with the menu, and a field that has the focus gets its keys by itself.
    if (!juce::String ("+-0123456789.,").containsChar (key.getTextCharacter()) || editor.hasKeyboardFocus (true))
        return false;
    editor.grabKeyboardFocus();
    // Taking the focus selects the old number, so passing on the key replaces it and the first
    // digit isn't lost.
    return editor.keyPressed (key);
}

/** The menu's window may get the keyboard while the button is held: JUCE then takes the click for one that places the
    caret. */
void TEcustomcomponent::mouseUp (const juce::MouseEvent& event)
{
    if (event.eventComponent == &editor && event.mouseWasClicked() && editor.getText() == toText (initialValue))
        editor.selectAll();
}

void TEcustomcomponent::getIdealSize (int& width, int& height)
{
    getLookAndFeel().getIdealPopupMenuItemSize (label, false, 0, width, height);
    // Only the height is taken from the look and feel; the width leaves room for the field.
    width = (int) (176 * scale);
}

void TEcustomcomponent::resized()
{
    const auto width = (int) (64 * scale), margin = (int) (4 * scale);
    editor.setBounds (getWidth() - width - margin, 0, width, getHeight());
}

void TEcustomcomponent::paint (juce::Graphics& g)
{
    if (isItemHighlighted())
    {
        g.setColour (findColour (juce::PopupMenu::highlightedBackgroundColourId));
        g.fillRect (1, 1, editor.getX() - 4, getHeight() - 2);
    }
    g.setColour (
        findColour (isItemHighlighted() ? juce::PopupMenu::highlightedTextColourId : juce::PopupMenu::textColourId));
    g.setFont (getLookAndFeel().getPopupMenuFont());
    const auto x = getHeight() * 5 / 4;
    g.drawFittedText (label, x, 0, editor.getX() - 4 - x, getHeight(), juce::Justification::centredLeft, 1, 0.5f);
}

void TEcustomcomponent::textEditorReturnKeyPressed (juce::TextEditor&)
{
    // An empty or unreadable text counts as the initial value. In a range of 0 to 10, 12 is stored
    // as 10, and the field is corrected to show that.
    const auto typed = readNumberField (editor.getText(), toText (initialValue)).value_or (initialValue);
    *value = juce::jlimit (low, high, typed);
    if (*value != typed)
        editor.setText (toText (*value), false);
    triggerMenuItem();
}

void TEcustomcomponent::textEditorEscapeKeyPressed (juce::TextEditor&)
{
    *value = initialValue;
    // Triggers the item as Return does, so the caller finds the old number in the shared double.
    triggerMenuItem();
}
