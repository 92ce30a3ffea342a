#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

/** A notice with one button. A click anywhere closes it. Made with new, it belongs to its window. */
class mindlessMessageDialog : public jpseudomodaldialog
{
public:
    mindlessMessageDialog (juce::Component* host, const jSimpleArchive* archive, const juce::String& message,
                           const juce::String& title);

    void mouseDown (const juce::MouseEvent&) override;
    void paint (juce::Graphics&) override;

private:
    const juce::String message;
    const juce::Font font;
};

/** A question with up to two answers. The listener hears ("jControl", the result of the answer), or "Done" when the
    player clicks beside the question. Made with new, it belongs to its window. */
class mindlessQuestionDialog : public jpseudomodaldialog
{
public:
    mindlessQuestionDialog (juce::Component* host, genericlistener* listener, const jSimpleArchive* archive,
                            const juce::String& question, const juce::String& title, const Button& first,
                            const Button& second = {});

    void paint (juce::Graphics&) override;

private:
    const juce::String question;
    const juce::Font font;
};

/** Asks before something is done. Nothing is done when the player doesn't press the button, nor when the dialog closes
    with whatever it belongs to. */
jpseudomodaldialog& askBefore (juce::Component* host, const jSimpleArchive* archive, const juce::String& question,
                               const juce::String& title, const juce::String& button, std::function<void()> action);
