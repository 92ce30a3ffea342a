#include "gui/circuiteditor/componentdialog.h"

#include <algorithm>

namespace
{
std::vector<ComponentDialog*>& getOpenDialogs()
{
    static std::vector<ComponentDialog*> dialogs;
    return dialogs;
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
    for (auto next = findNext(); next != dialogs.end(); next = findNext())
        delete *next;
}

void ComponentDialog::closeDone()
{
    const SafePointer self (this);
    store(); // a changed value may have the module build its panel anew
    if (self == nullptr)
        return;
    if (message.isEmpty())
        jpseudomodaldialog::closeDone();
    else
        closeWithResult (message, component.name);
}
