#include "gui/circuiteditor/componentdialog.h"

#include <algorithm>

namespace
{
std::vector<componentdialog*>& getOpenDialogs()
{
    static std::vector<componentdialog*> dialogs;
    return dialogs;
}
} // namespace

componentdialog::componentdialog (const componentplace& edited, const juce::String& closeMessage)
    : jpseudomodaldialog (edited.host, edited.listener, edited.circuit.getUserData(), "Parameters", {}, true),
      component (edited), message (closeMessage)
{
    getOpenDialogs().push_back (this);
}

componentdialog::~componentdialog() { std::erase (getOpenDialogs(), this); }

void componentdialog::abandonAllOf (const II_circuit& circuit)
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

void componentdialog::closeDone()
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
