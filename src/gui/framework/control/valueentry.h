#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include <memory>

/** The line of a control's menu in which the player types a value. Return closes the menu with the value, held within
   its range; Escape closes it with the value that was there. */
class TEcustomcomponent : public juce::PopupMenu::CustomComponent, private juce::TextEditor::Listener
{
public:
    TEcustomcomponent (double low, double high, std::shared_ptr<double> value, double guiScale);

    void getIdealSize (int& width, int& height) override;
    void resized() override;
    void paint (juce::Graphics&) override;

private:
    void textEditorReturnKeyPressed (juce::TextEditor&) override;
    void textEditorEscapeKeyPressed (juce::TextEditor&) override;

    const double low, high;
    const std::shared_ptr<double> value;
    const double initialValue, scale;
    const juce::String label;
    juce::TextEditor editor;
};
