#pragma once

#include "common/userdoor.h"
#include <iostream>

// How programs without a window meet whoever calls them.

/** What the system would tell the player stands on the terminal. */
struct TerminalDoor : UserDoor
{
    void notify (const juce::String&, const juce::String& text) override { std::cerr << text << std::endl; }
    void ask (const UserQuestion& question, Answer whenAnswered) override
    {
        notify (question.title, question.text);
        if (whenAnswered)
            whenAnswered (-1);
    }
};

/** As it was typed: from the folder in which the program was called. */
inline juce::File getFile (const juce::String& path)
{
    return juce::File::getCurrentWorkingDirectory().getChildFile (path);
}
