/*
 * Puts a text editor inside a control and keeps its text and the control's value equal. setup()
 * and valueChanged() carry the value into the editor, and textEditorTextChanged() carries typed
 * text back without sending it. The control itself draws nothing but a transparent ground under
 * the editor.
 */
#include "gui/framework/controls/fields/jcontroltexteditor.h"

#include "gui/framework/skin/controlbuilder.h"

jcontroltexteditor::jcontroltexteditor()
{
    editor.setMultiLine (true, true);
    // Long text wraps, but the return key adds no line.
    editor.setReturnKeyStartsNewLine (false);
    editor.setPopupMenuEnabled (false);
    editor.addListener (this);
    addAndMakeVisible (editor);
    setWantsKeyboardFocus (false);
}

void jcontroltexteditor::setup (const Contents& newContents)
{
    using Colours = juce::TextEditor::ColourIds;
    const auto textColour = findColour (juce::ComboBox::textColourId);
    const bool isReadOnly = newContents.isReadOnly;
    // A text that can't be changed loses ground, outline, shadow and highlight, so the panel shows
    // through. An editable one takes these colours from the control.
    for (const auto id :
         { Colours::highlightColourId, Colours::shadowColourId, Colours::backgroundColourId, Colours::outlineColourId })
        editor.setColour (id, isReadOnly ? juce::Colours::transparentBlack : findColour (id));
    editor.setColour (Colours::textColourId, textColour);

    editor.setReadOnly (isReadOnly);
    editor.setCaretVisible (!isReadOnly);
    // The second argument leaves the editor's children open to clicks.
    editor.setInterceptsMouseClicks (!isReadOnly, true); // a click on a mere text is one on the panel
    editor.setTextToShowWhenEmpty (newContents.placeholder, textColour.withMultipliedAlpha (0.33f));
    const auto scale = getGuiScaling (this);
    editor.setScrollBarThickness ((int) (10 * scale));
    // This also becomes the font of text inserted later, so it is set before valueChanged() fills
    // the editor. At scale 1.5 the height is 21.
    editor.applyFontToAllText (juce::Font ((float) (14 * scale)));

    const auto* archive = getArchive();
    // A named file goes before the text, even when there is no archive to read it from; the value
    // is then empty.
    getMapping().value = newContents.file.isEmpty() ? newContents.text
                         : archive != nullptr       ? archive->loadFileAsString (newContents.file)
                                                    : juce::String();
    // The value was written straight into the mapping, so the editor is brought up to date by
    // hand.
    valueChanged();
    markStale();
}

void jcontroltexteditor::resized()
{
    editor.setBounds (getLocalBounds());
    jControl::resized();
}

void jcontroltexteditor::renderControl() { controlImage.clear (controlImage.getBounds()); }

// The false in setText() suppresses the change message, so a value from outside does not come back
// through textEditorTextChanged().
void jcontroltexteditor::valueChanged()
{
    // The player's own words come back while he writes: they must not move his caret.
    if (const auto text = getMapping().value.toString(); text != editor.getText())
        editor.setText (text, false);
}

// The editor's scrolling part is found among its children by type, and the event is converted to
// its coordinates. If it does not use the wheel, the control handles it as usual.
void jcontroltexteditor::mouseWheelMove (const juce::MouseEvent& event, const juce::MouseWheelDetails& wheel)
{
    // A mere text lets the mouse through, but the wheel moves it where it is longer than its place.
    for (auto* child : editor.getChildren())
        if (auto* const page = dynamic_cast<juce::Viewport*> (child);
            page != nullptr && page->useMouseWheelMoveIfNeeded (event.getEventRelativeTo (page), wheel))
            return;
    jControl::mouseWheelMove (event, wheel);
}

void jcontroltexteditor::textEditorTextChanged (juce::TextEditor&) { getMapping().value = editor.getText(); }

jControl* buildTextEditor (ControlBuilder& skin)
{
    auto& text = skin.add<jcontroltexteditor>();
    text.setBounds (skin.getBounds());
    text.setup ({ .file = skin.getText ("cTopLabel"),
                  .text = skin.getText ("cBottomLabel"),
                  .placeholder = skin.getText ("cTextDisplay"),
                  .isReadOnly = skin.getFlag ("bUseInfo1", true) });
    return &text;
}
