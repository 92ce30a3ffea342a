/*
 * Passes notices, progress and messages from a circuit to whatever shows them. An attached dialog
 * comes first: the news is written to the shared report under its lock, then a command message
 * tells the dialog, for which getRealtimeDialogState() and takeRealtimeMessage() read the report.
 * Without a dialog the module is called directly, and without either the news is dropped.
 */
#include "engine/circuit/realtimereport.h"

void II_circuit::attachRealtimeDialog (juce::Component* dialog) { report->dialog = dialog; }

void II_circuit::showRealtimeDialog (const realtimeDialogTexts& texts)
{
    if (auto* dialog = report->dialog.get())
    {
        // An attached dialog shows notices and progress. It leads through the work itself, so it leaves out choices.
        if (texts.button2.isNotEmpty())
            return;
        {
            const juce::ScopedLock lock (report->lock);
            report->title = texts.id;
            report->state = { texts.text, {}, 0, 0, 0 };
            // An old message that nobody took must not turn up under the new title.
            report->message.clear();
        }
        // Posted once the lock is released. The dialog gets it later on the message thread and
        // finds the state of that moment, perhaps a newer one.
        dialog->postCommandMessage (realtimereport::dialogChanged);
    }
    else if (module != nullptr)
    {
        module->showRealtimeDialog (*this, texts);
    }
}

void II_circuit::setRealtimeProgress (const juce::String& id, const juce::String& header, double from, double to,
                                      const juce::String& unit)
{
    if (auto* dialog = report->dialog.get())
    {
        {
            const juce::ScopedLock lock (report->lock);
            report->state.from = from;
            report->state.to = to;
            report->state.unit = unit;
        }
        dialog->postCommandMessage (realtimereport::rangeChanged);
    }
    else if (module != nullptr)
    {
        report->callsSinceUpdate = 0;
        // Kept because updateRealtimeProgress() is given no header but has to pass one on.
        report->header = header;
        module->showRealtimeProgress (id, header, 0, from, to, unit);
    }
}

void II_circuit::updateRealtimeProgress (const juce::String& id, double value, int everyNthCall)
{
    // With everyNthCall at 10, nine calls return here and the tenth goes on; 1 or less lets each
    // call through.
    if (++report->callsSinceUpdate < everyNthCall)
        return;
    report->callsSinceUpdate = 0;

    if (auto* dialog = report->dialog.get())
    {
        {
            const juce::ScopedLock lock (report->lock);
            report->state.value = value;
        }
        dialog->postCommandMessage (realtimereport::progressChanged);
    }
    else if (module != nullptr)
    {
        module->showRealtimeProgress (id, report->header, value, -1, -1, {});
    }
}

void II_circuit::showRealtimeMessage (const juce::String& id, const juce::String& text)
{
    if (auto* dialog = report->dialog.get())
    {
        {
            const juce::ScopedLock lock (report->lock);
            report->title = id;
            report->message = text;
        }
        dialog->postCommandMessage (realtimereport::messageArrived);
    }
    else if (module != nullptr)
    {
        module->showRealtimeMessage (id, text);
    }
}

II_circuit::RealtimeState II_circuit::getRealtimeDialogState() const
{
    const juce::ScopedLock lock (report->lock);
    return report->state;
}

bool II_circuit::takeRealtimeMessage (juce::String& title, juce::String& text)
{
    const juce::ScopedLock lock (report->lock);
    // A title alone, as showRealtimeDialog() leaves it, counts as no message. Both texts are
    // emptied below, so a message is handed out once.
    if (report->title.isEmpty() || report->message.isEmpty())
        return false;

    title = std::exchange (report->title, {});
    text = std::exchange (report->message, {});
    return true;
}
