#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"

/** What a circuit has to tell while it works for a long time. It asks its listener ("RTGUI", its id, what) for all that
    it shows, and says ("RTGUI", its id, the result, "async" when the circuit closed it). */
class rtgui_generic : public jpseudomodaldialog
{
public:
    /** A command message that makes it ask again. */
    static constexpr int refreshCommand = 10;

    rtgui_generic (juce::Component* parent, genericlistener* listener, const jSimpleArchive* archive,
                   const juce::String& /*id*/, const juce::String& button1, const juce::String& button2,
                   const juce::String& button3)
        : jpseudomodaldialog (parent, listener, archive, {},
                              { { button1, button1 }, { button2, button2 }, { button3, button3 } })
    {
    }
};
