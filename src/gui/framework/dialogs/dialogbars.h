#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

/** The strip with the title above a dialog. It moves the window of a dialog that has one of its own. */
class jpseudomodaldialogtitlebar : public juce::Component
{
public:
    jpseudomodaldialogtitlebar (const juce::String& title, bool movesWindow);

    void setTitle (const juce::String& newTitle);

    void mouseDown (const juce::MouseEvent&) override;
    void mouseDrag (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

private:
    juce::String title;
    const bool movesWindow;
    juce::Point<int> windowStart;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jpseudomodaldialogtitlebar)
};

/** The row of buttons below a dialog. */
class DialogButtonBar : public juce::Component
{
public:
    DialogButtonBar (jpseudomodaldialog& owner, const jpseudomodaldialog::Buttons& choices);

    void resized() override;

private:
    std::vector<std::unique_ptr<juce::TextButton>> buttons;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (DialogButtonBar)
};
