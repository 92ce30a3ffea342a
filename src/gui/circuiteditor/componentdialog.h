#pragma once

#include "circuit/circuitinterface.h"
#include "gui/framework/dialogs/jpseudomodaldialog.h"

/** What a component dialog is opened for. */
struct ComponentPlace
{
    II_circuit& circuit;
    juce::String name;         ///< of the component and of the parameter that holds its value
    juce::Component* host;     ///< the window that the dialog lies in
    genericlistener* listener; ///< the circuit's panel on the schematic
};

/** The frame of everything that opens over a schematic to edit a circuit: "Parameters", with one button "Close", which
    stores what was chosen and tells the panel.

    The circuit belongs to a module that may go at any moment: the player's host, a MIDI program change or a click loads
    another preset. The dialog is then deleted with all others of that circuit, without having stored anything. So what
    is written to the circuit is written by edit() or in store(), never in beforeClose() or a destructor. */
class ComponentDialog : public jpseudomodaldialog
{
public:
    ~ComponentDialog() override;

    /** Deletes all dialogs that are open for a circuit. */
    static void abandonAllOf (const II_circuit& circuit);
    /** Closes all dialogs over a window that is about to go, as the player would: what was chosen in them is kept. */
    static void closeAllOver (const juce::Component& window);

    /** Every way in which a player closes the dialog. */
    void closeDone() override;

protected:
    /** The panel hears (closeMessage, the component's name) after store(), or "Done" without a message. */
    explicit ComponentDialog (const ComponentPlace& edited, const juce::String& closeMessage = {});

    virtual void store() {}

    /** Lets something change the circuit. When it did, the preset counts as changed, so that nobody loses it without a
        question. The dialog may be gone afterwards: the module may build its panel anew. */
    void edit (const std::function<void()>& change);

    const ComponentPlace component;

private:
    const juce::String message;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (ComponentDialog)
};
