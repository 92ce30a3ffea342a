#pragma once

#include "gui/framework/control/jcontrol.h"
#include "gui/framework/controls/fields/jtexteditor.h"

/** A text on a panel, which the player may change where the skin allows it. What he writes is the control's value at
    once, but nobody is told: the panel asks for it. */
class jcontroltexteditor : public jControl, private juce::TextEditor::Listener
{
public:
    jcontroltexteditor();

    struct Contents
    {
        juce::String file; ///< of the archive; the text counts without one
        juce::String text;
        juce::String placeholder; ///< shown while there is no text
        bool isReadOnly = true;
    };
    void setup (const Contents& newContents);

    void resized() override;
    void renderControl() override;
    void valueChanged() override;
    void mouseWheelMove (const juce::MouseEvent&, const juce::MouseWheelDetails&) override;
    bool isDisplayOnly() const override { return editor.isReadOnly(); }

private:
    void textEditorTextChanged (juce::TextEditor&) override;

    jTextEditor editor;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jcontroltexteditor)
};
