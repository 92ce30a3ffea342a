#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** Lets a text field that was clicked have the keyboard. A host gives it to the window only after the click, and JUCE
    then hands it to whatever had it last. Whoever opens windows has one, as a juce::SharedResourcePointer. */
class ClickedField : private juce::FocusChangeListener
{
public:
    ClickedField() { juce::Desktop::getInstance().addFocusChangeListener (this); }
    ~ClickedField() override { juce::Desktop::getInstance().removeFocusChangeListener (this); }

private:
    void globalFocusChanged (juce::Component* focused) override;
};
