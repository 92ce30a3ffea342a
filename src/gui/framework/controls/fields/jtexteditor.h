#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

/** A text editor that a host's window can't rob of the keyboard: where the player's options ask for it, the editor
    leaves its panel while it is written in, and stands on the desktop in the same place. */
class jTextEditor : public juce::TextEditor, private juce::ComponentListener
{
public:
    jTextEditor();
    ~jTextEditor() override;

    void mouseDown (const juce::MouseEvent&) override;
    void focusGained (FocusChangeType) override;
    void focusLost (FocusChangeType) override;

private:
    void liftToDesktop();
    void returnToParent();
    void componentBeingDeleted (juce::Component&) override;

    const bool retainsFocus;
    bool isLifted = false;
    juce::Component* home = nullptr; ///< the panel to which a lifted editor returns
    juce::Rectangle<int> homeBounds;
    juce::Font homeFont;
    float homeScale = 1.0f; ///< by which the window enlarges the panel

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jTextEditor)
};
