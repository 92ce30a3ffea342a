#include "circuit/realtimereport.h"

void II_circuit::attachRealtimeDialog (juce::Component* dialog) { dialogReport->dialog = dialog; }

void II_circuit::showRealtimeDialog (const RealtimeDialogTexts& texts)
{
    // An attached dialog shows notices, and work that whoever closes it cancels. It has no buttons for anything else.
    const bool isQuestion = texts.button2.isNotEmpty();
    if (!isQuestion)
        dialogReport->isEditorsTurn = texts.button1.isNotEmpty() && !texts.button1.equalsIgnoreCase ("Cancel");
    if (dialogReport->goesToDialog() && !isQuestion)
    {
        {
            const juce::ScopedLock lock (dialogReport->lock);
            dialogReport->title = texts.id;
            dialogReport->state = { texts.text, {}, 0, 0, 0 };
            dialogReport->message.clear();
        }
        dialogReport->post (RealtimeReport::dialogChanged);
    }
    else
    {
        getModule()->showRealtimeDialog (*this, texts);
    }
}

void II_circuit::setRealtimeProgress (const juce::String& id, const juce::String& header, double from, double to,
                                      const juce::String& unit)
{
    if (dialogReport->goesToDialog())
    {
        {
            const juce::ScopedLock lock (dialogReport->lock);
            dialogReport->state.from = from;
            dialogReport->state.to = to;
            dialogReport->state.unit = unit;
        }
        dialogReport->post (RealtimeReport::rangeChanged);
    }
    else
    {
        dialogReport->callsSinceUpdate = 0;
        dialogReport->header = header;
        getModule()->showRealtimeProgress (id, header, 0, from, to, unit);
    }
}

void II_circuit::updateRealtimeProgress (const juce::String& id, double value, int everyNthCall)
{
    if (++dialogReport->callsSinceUpdate < everyNthCall)
        return;
    dialogReport->callsSinceUpdate = 0;

    if (dialogReport->goesToDialog())
    {
        {
            const juce::ScopedLock lock (dialogReport->lock);
            dialogReport->state.value = value;
        }
        dialogReport->post (RealtimeReport::progressChanged);
    }
    else
    {
        getModule()->showRealtimeProgress (id, dialogReport->header, value, -1, -1, {});
    }
}

void II_circuit::showRealtimeMessage (const juce::String& id, const juce::String& text)
{
    if (dialogReport->goesToDialog())
    {
        {
            const juce::ScopedLock lock (dialogReport->lock);
            dialogReport->title = id;
            dialogReport->message = text;
        }
        dialogReport->post (RealtimeReport::messageArrived);
    }
    else
    {
        getModule()->showRealtimeMessage (id, text);
    }
}

II_circuit::RealtimeState II_circuit::getRealtimeDialogState() const
{
    const juce::ScopedLock lock (dialogReport->lock);
    return dialogReport->state;
}

bool II_circuit::takeRealtimeMessage (juce::String& title, juce::String& text)
{
    const juce::ScopedLock lock (dialogReport->lock);
    if (dialogReport->title.isEmpty() || dialogReport->message.isEmpty())
        return false;

    title = std::exchange (dialogReport->title, {});
    text = std::exchange (dialogReport->message, {});
    return true;
}
