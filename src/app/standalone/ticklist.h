#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** A list of things to switch on and off. A click on the tick does it, and so do a double-click and the return key. */
class TickList : public juce::ListBox, private juce::ListBoxModel
{
public:
    void paintOverChildren (juce::Graphics&) override;

protected:
    explicit TickList (const juce::String& textWhenEmpty);

    void setNames (const juce::StringArray& newNames);
    int getNumRows() override { return names.size(); }

    virtual bool isEnabledRow (int row) const = 0;
    virtual void flipEnablement (int row) = 0;

private:
    void paintListBoxItem (int row, juce::Graphics&, int width, int height, bool isSelected) override;
    void listBoxItemClicked (int row, const juce::MouseEvent&) override;
    void listBoxItemDoubleClicked (int row, const juce::MouseEvent&) override;
    void returnKeyPressed (int row) override;
    bool isOnTick (const juce::MouseEvent& event) const { return event.x < getRowHeight() + 5; }

    const juce::String textWhenEmpty;
    juce::StringArray names;
};
