// The dialogs of circuits that work for a long time. All of this happens on the message thread, in the order in which
// the circuit asked.

#include "act/clonecircuit.h"
#include "circuit/circuitinterface.h"
#include "engine/modules/jcmodule.h"
#include "gui/editor/dialogs/rtgui_generic.h"
#include "gui/editor/title/jtitlegui.h"
#include "gui/editor/window/jenginegui.h"

// Passes over records that their circuit has closed, so a new question may use the same id while
// the old dialog is still going away. The pointer leads into realtimeRecords and holds only until
// a record is added or erased.
jEngineGUI::RtGuiRecord* jEngineGUI::findRecord (const juce::String& id)
{
    for (auto& record : realtimeRecords)
        if (record.texts.id == id && !record.isClosedByCircuit)
            return &record;
    return nullptr;
}

void jEngineGUI::openRtGui (II_circuit& circuit, const RealtimeDialogTexts& texts)
{
    if (auto* const record = findRecord (texts.id))
    {
        delete record->dialog.getComponent(); // its buttons are those of the last question
        record->circuit = &circuit;
        record->texts = texts;
        record->isPending = true;
    }
    else
        realtimeRecords.push_back ({ &circuit, texts });
    // The dialog is made or refreshed once this message is handled, after the circuit has its
    // control back. Several messages in a row do no harm, as the first round clears isPending.
    postCommandMessage (openRealtimeDialogs);
}

void jEngineGUI::setRtGuiProgress (const juce::String& id, const juce::String& header, double value, double from,
                                   double to, const juce::String& unit)
{
    auto* const record = findRecord (id);
    if (record == nullptr)
        return;
    record->header = header;
    record->value = value;
    // When both are -1 the range and unit of the last call stay: after a call with 0 to 100, one
    // with value 30 and -1, -1 still means 30 of 100.
    if (from != -1.0 || to != -1.0)
    {
        record->from = from;
        record->to = to;
        record->unit = unit;
    }
    record->isPending = true;
    postCommandMessage (openRealtimeDialogs);
}

void jEngineGUI::showPendingRealtimeDialogs()
{
    for (auto& record : realtimeRecords)
        if (std::exchange (record.isPending, false) && !record.isClosedByCircuit)
        {
            // A dialog that is still open is kept and only told to refresh; a new one is made for
            // a new record, or where openRtGui has deleted the old one.
            if (record.dialog == nullptr)
                record.dialog = new rtgui_generic (this, this, &getArchive(), record.texts.id, record.texts.button1,
                                                   record.texts.button2, record.texts.button3);
            record.dialog->postCommandMessage (rtgui_generic::refreshCommand);
        }
}

/** The circuit closes its dialog itself. */
void jEngineGUI::postRtGuiMessage (const juce::String& id, const juce::String& text)
{
    auto* const record = findRecord (id);
    if (record == nullptr)
        return;
    // Marked first: from here on findRecord no longer sees the record, and finishRealtimeDialog
    // can tell it from a newer one with the same id.
    record->isClosedByCircuit = true;
    if (auto* const dialog = dynamic_cast<jpseudomodaldialog*> (record->dialog.getComponent()))
        dialog->closeAsync (text);
    else
        finishRealtimeDialog (id, text, true);
}

// Takes the record out and tells its circuit the result. Two records may share an id, one closed
// by the circuit and one opened since; byCircuit picks the right one, and the other kind serves
// only when there is none. With no record left, nothing happens.
void jEngineGUI::finishRealtimeDialog (const juce::String& id, const juce::String& result, bool byCircuit)
{
    const auto find = [&] (bool isClosedByCircuit)
    {
        return std::find_if (realtimeRecords.begin(), realtimeRecords.end(),
                             [&] (const RtGuiRecord& record)
                             { return record.texts.id == id && record.isClosedByCircuit == isClosedByCircuit; });
    };
    auto finished = find (byCircuit);
    if (finished == realtimeRecords.end()) // player and circuit closed it in the same moment
        finished = find (!byCircuit);
    if (finished == realtimeRecords.end())
        return;
    // Copied because the record is gone when the circuit is called. Were it erased later,
    // openRtGui could find the finished record again, or move the vector while it is in use.
    auto* const circuit = finished->circuit;
    realtimeRecords.erase (finished); // the circuit may open the next dialog at once
    circuit->parameterChanged (id, result);
}

// Void for an unknown id or key, and for a record that its circuit has closed. Until
// setRtGuiProgress is called, header and unit are empty and the value is 0 in a range of 0 to 1.
juce::var jEngineGUI::answerRealtimeDialog (const juce::String& id, const juce::String& key)
{
    const auto* const record = findRecord (id);
    if (record == nullptr)
        return {};
    const std::pair<const char*, juce::var> answers[] = {
        { "TEXT", record->texts.text },      { "IMAGE", record->texts.title },  { "PROGRESS_HEADER", record->header },
        { "PROGRESS_VALUE", record->value }, { "PROGRESS_FROM", record->from }, { "PROGRESS_TO", record->to },
        { "PROGRESS_UNIT", record->unit },
    };
    for (const auto& [name, answer] : answers)
        if (key == name)
            return answer;
    return {};
}

/** The dialogs of its circuits have nobody left to tell, and a question about the preset is out of date. */
void jEngineGUI::moduleIsLeaving (jcModule& module)
{
    const auto circuits = module.getCircuits();
    for (auto* const circuit : circuits)
        if (auto* const cloner = CloneCircuit::find (*circuit))
            cloner->closeWizard();
    // The dialogs are deleted only after the loop, when the records are out of the list: whatever
    // a dialog sets off as it goes can't disturb the iteration. Safe pointers allow for one that
    // has gone in the meantime.
    std::vector<juce::Component::SafePointer<juce::Component>> orphans;
    for (auto record = realtimeRecords.begin(); record != realtimeRecords.end();)
        if (std::find (circuits.begin(), circuits.end(), record->circuit) != circuits.end())
        {
            orphans.push_back (record->dialog);
            record = realtimeRecords.erase (record);
        }
        else
            ++record;
    for (const auto& dialog : orphans)
        delete dialog.getComponent();
    if (titleBar != nullptr)
        titleBar->closeQuestion();
}
