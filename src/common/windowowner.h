#pragma once

#include <juce_events/juce_events.h>
#include <memory>

/** Lets a window go on the message thread. */
struct MessageThreadDeleter
{
    template <typename Window>
    void operator() (Window* window) const
    {
        if (juce::MessageManager::existsAndIsCurrentThread())
            delete window;
        else
            juce::MessageManager::callAsync ([window] { delete window; });
    }
};

/** For windows of what may go on any thread, as a module does when a preset is chosen by MIDI. */
template <typename Window>
using WindowOwner = std::unique_ptr<Window, MessageThreadDeleter>;
