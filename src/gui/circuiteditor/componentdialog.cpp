/*
 * Keeps a list of the open dialogs, which the constructor joins and the destructor leaves, so that
 * those of one circuit or over one window can be found. A dialog that closes runs its store()
 * through edit(), which compares the circuit's parameters before and after, and then tells the
 * panel. Deleting a dialog skips that path, so nothing is stored.
 */
#include "gui/circuiteditor/componentdialog.h"

#include <algorithm>

namespace
{
std::vector<ComponentDialog*>& getOpenDialogs()
{
    static std::vector<ComponentDialog*> dialogs;
    return dialogs;
}

/** What a preset keeps of a circuit. */
juce::ValueTree copyParameters (const II_circuit& circuit)
{
    const OptionalLock lock (circuit.getModule()->getStateLock());
    return circuit.getParameterTree().createCopy();
}
} // namespace

ComponentDialog::ComponentDialog (const ComponentPlace& edited, const juce::String& closeMessage)
    : jpseudomodaldialog (edited.host, edited.listener, edited.circuit.getUserData(), "Parameters", {}, true),
      component (edited), message (closeMessage)
{
    getOpenDialogs().push_back (this);
}

ComponentDialog::~ComponentDialog() { std::erase (getOpenDialogs(), this); }

void ComponentDialog::abandonAllOf (const II_circuit& circuit)
{
    const auto& dialogs = getOpenDialogs();
    const auto findNext = [&]
    {
        return std::find_if (dialogs.begin(), dialogs.end(),
                             [&] (const auto* dialog) { return &dialog->component.circuit == &circuit; });
    };
    // Each deletion takes the dialog out of the list and invalidates the iterators, so the search
    // starts afresh.
    for (auto next = findNext(); next != dialogs.end(); next = findNext())
        delete *next;
}

void ComponentDialog::closeAllOver (const juce::Component& window)
{
    // Closing a dialog changes the list and may take others along, so the loop runs over a copy
    // whose pointers turn null.
    std::vector<SafePointer<ComponentDialog>> open;
    for (auto* const dialog : getOpenDialogs())
        if (dialog->component.host == &window)
            open.emplace_back (dialog);
    for (auto dialog = open.rbegin(); dialog != open.rend(); ++dialog) // the uppermost first
        if (*dialog != nullptr)
            (*dialog)->closeDone();
}

void ComponentDialog::edit (const std::function<void()>& change)
{
    auto& circuit = component.circuit;
    const auto before = copyParameters (circuit);
    change();
    if (copyParameters (circuit).isEquivalentTo (before))
        return;
    circuit.refreshModulePanel(); // it may have turned a knob
    circuit.setEngineValue ("preset_modified", 1);
}

void ComponentDialog::closeDone()
{
    const SafePointer self (this);
    edit ([this] { store(); });
    // If store() led to the deletion of this dialog, its members can't be read any more.
    if (self == nullptr)
        return;
    if (message.isEmpty())
        jpseudomodaldialog::closeDone();
    else
        closeWithResult (message, component.name);
}
