#pragma once

#include "circuit/circuitinterface.h"

#include <atomic>
#include <juce_gui_basics/juce_gui_basics.h>

/** What a circuit at work has to tell: the dialog that listens and the texts and figures that it reads. */
class RealtimeReport
{
public:
    /** The command messages that an attached dialog gets. */
    enum Command
    {
        dialogChanged = 50,
        rangeChanged = 51,
        progressChanged = 52,
        messageArrived = 53
    };

    juce::WeakReference<juce::Component> dialog;
    std::atomic<bool> isEditorsTurn{ false }; ///< what goes on now needs a button that the dialog doesn't have
    bool goesToDialog() const { return dialog != nullptr && !isEditorsTurn; }

    /** From any thread. The user may close the dialog at any moment, so only the message thread touches it. */
    void post (Command command) const
    {
        juce::MessageManager::callAsync (
            [dialog = dialog, command]
            {
                if (dialog != nullptr)
                    dialog->handleCommandMessage (command);
            });
    }

    juce::CriticalSection lock; ///< of the texts and figures: a dialog reads them while the circuit works on
    II_circuit::RealtimeState state;
    juce::String title, message;
    juce::String header; ///< of the progress that the editor shows
    int callsSinceUpdate = 0;
};
