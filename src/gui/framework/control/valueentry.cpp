#include "gui/framework/control/valueentry.h"

namespace
{
constexpr int editorWidth = 64, editorMargin = 4;

juce::String toText (double number) { return juce::String ((float) number); }
} // namespace

TEcustomcomponent::TEcustomcomponent (double from, double to, std::shared_ptr<double> v, double guiScale)
    : CustomComponent (false), low (std::min (from, to)), high (std::max (from, to)), value (std::move (v)),
      initialValue (*value), label ("Set value (" + toText (from) + " - " + toText (to) + "):")
{
    editor.setFont (juce::Font ((float) (12 * guiScale)));
    editor.setInputRestrictions (10, "+-0123456789.");
    editor.setJustification (juce::Justification::centred);
    editor.setText (toText (initialValue), false);
    editor.addListener (this);
    addAndMakeVisible (editor);
}

void TEcustomcomponent::getIdealSize (int& width, int& height)
{
    getLookAndFeel().getIdealPopupMenuItemSize (label, false, 0, width, height);
    width = 176;
}

void TEcustomcomponent::resized()
{
    editor.setBounds (getWidth() - editorWidth - editorMargin, 0, editorWidth, getHeight());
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
    g.drawFittedText (label, x, 0, editor.getX() - editorMargin - x, getHeight(), juce::Justification::centredLeft, 1,
                      0.5f);
}

void TEcustomcomponent::textEditorReturnKeyPressed (juce::TextEditor&)
{
    const auto typed = editor.getText().getDoubleValue();
    *value = juce::jlimit (low, high, typed);
    if (*value != typed)
        editor.setText (toText (*value), false);
    triggerMenuItem();
}

void TEcustomcomponent::textEditorEscapeKeyPressed (juce::TextEditor&)
{
    *value = initialValue;
    triggerMenuItem();
}
