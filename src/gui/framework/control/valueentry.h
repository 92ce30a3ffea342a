#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include <memory>

/** The line of a control's menu in which the player types a value, with or without clicking it first: it replaces the
   one that was there. Return closes the menu with the value, held within its range; Escape closes it with the old one.
 */
class TEcustomcomponent : public juce::PopupMenu::CustomComponent,
                          private juce::TextEditor::Listener,
                          private juce::KeyListener
{
public:
    TEcustomcomponent (double low, double high, std::shared_ptr<double> value, double guiScale);
    ~TEcustomcomponent() override;

    void getIdealSize (int& width, int& height) override;
    void resized() override;
    void paint (juce::Graphics&) override;
    void parentHierarchyChanged() override;
    void mouseUp (const juce::MouseEvent&) override;

private:
    using CustomComponent::keyPressed;
    /** Of the menu, which has no use for figures. */
    bool keyPressed (const juce::KeyPress&, juce::Component* menu) override;
    void textEditorReturnKeyPressed (juce::TextEditor&) override;
    void textEditorEscapeKeyPressed (juce::TextEditor&) override;

    const double low, high;
    const std::shared_ptr<double> value;
    const double initialValue, scale;
    const juce::String label;
    juce::TextEditor editor;
    SafePointer<juce::Component> menu;
};
