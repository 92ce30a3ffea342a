/*
 * Builds the labels, fields, lists, buttons and sliders of the dialogs and loads their pictures.
 * The builders create a child through addChild(), which puts it into the dialog before anything
 * here sets it up, and return a reference for the caller to go on with.
 */
#include "gui/circuiteditor/dialogchildren.h"

#include "circuit/circuitinterface.h"
#include "gui/framework/control/guiscale.h"
#include "gui/framework/control/numberfield.h"
#include "gui/framework/controls/fields/jtexteditor.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchive.h"

juce::Label& addLabel (juce::Component& dialog, juce::Rectangle<int> place, const juce::String& text,
                       juce::Justification justification, const juce::Font& font)
{
    auto& label = addChild<juce::Label> (dialog, place, juce::String(), text);
    label.setFont (font);
    label.setJustificationType (justification);
    return label;
}

juce::TextEditor& addEditor (juce::Component& dialog, juce::Rectangle<int> place, const juce::String& text)
{
    auto& editor = addChild<jTextEditor> (dialog, place);
    editor.setFont (juce::Font (14.0f * (float) getGuiScaling (&dialog)));
    editor.setJustification (juce::Justification::centredLeft);
    // The false keeps the first text from being reported as a change.
    editor.setText (text, false);
    return editor;
}

juce::ComboBox& addList (juce::Component& dialog, juce::Rectangle<int> place, const juce::StringArray& items,
                         std::function<void()> whenChosen)
{
    auto& list = addChild<juce::ComboBox> (dialog, place);
    list.addItemList (items, 1);
    list.onChange = std::move (whenChosen);
    return list;
}

juce::TextButton& addButton (juce::Component& dialog, juce::Rectangle<int> place, const juce::String& text,
                             const juce::String& tip, std::function<void()> whenClicked)
{
    auto& button = addChild<juce::TextButton> (dialog, place, text, tip);
    button.onClick = std::move (whenClicked);
    return button;
}

juce::Slider& addSlider (juce::Component& dialog, juce::Rectangle<int> place, juce::Range<double> range, double step,
                         bool isTextEditable, int textWidth)
{
    auto& slider = addChild<juce::Slider> (dialog, place, juce::Slider::LinearHorizontal, juce::Slider::TextBoxLeft);
    slider.setRange (range, step);
    // The second argument means read-only, hence the negation.
    slider.setTextBoxStyle (juce::Slider::TextBoxLeft, !isTextEditable, textWidth, 20);
    // Text that can't be read gives the present value, so the slider stays where it is. The
    // function belongs to the slider itself, which is why it may hold a reference to it.
    slider.valueFromTextFunction = [&slider] (const juce::String& text) // JUCE takes "0,5" for 0
    { return readNumberField (text, juce::String (slider.getValue())).value_or (slider.getValue()); };
    return slider;
}

juce::Image loadDialogPicture (const II_circuit& circuit, const juce::String& name)
{
    // The module's own archive goes first. The shared one is taken when the module has none, not
    // when the picture is missing from it.
    const jSimpleArchive* archive = circuit.getUserData();
    if (archive == nullptr)
        archive = getDefaultGuiArchive();
    return archive != nullptr ? archive->loadImage (name) : juce::Image();
}
