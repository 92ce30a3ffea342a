/*
 * Swaps in a door that adds the text of each notice and question to a list, and puts the former
 * door back when destroyed.
 */
#pragma once

#include "common/userdoor.h"

/** Keeps what the player would read while it exists. */
class MessageCollector
{
public:
    juce::StringArray texts;

    MessageCollector() : before (setUserDoor (std::make_unique<Door> (texts))) {}
    ~MessageCollector() { setUserDoor (std::move (before)); }

private:
    struct Door : UserDoor
    {
        explicit Door (juce::StringArray& list) : texts (list) {}
        void notify (const juce::String&, const juce::String& text) override { texts.add (text); }
        /* The answer is never called, so whoever asked gets none. */
        void ask (const UserQuestion& question, Answer) override { texts.add (question.text); }
        juce::StringArray& texts;
    };

    std::shared_ptr<UserDoor> before;
};
