/*
 * Names the C program behind a circuit, compiles it on request only to show the messages, and lets
 * its internal parameters be given names for the panel. The second dialog gathers the parameters
 * when it opens and keeps each name with its text field; store() later reads those fields back
 * into the circuit.
 */
#include "gui/circuiteditor/tweak_sourcecode.h"

#include "common/userdoor.h"
#include "gui/circuiteditor/dialogchildren.h"
#include "gui/circuiteditor/exposedvalue_popup.h"
#include "gui/circuiteditor/tcc_circuit.h"
#include "gui/framework/dialogs/notificationmessage.h"
#include "storage/simplearchive.h"

tweak_sourcecode::tweak_sourcecode (const ComponentPlace& place) : ComponentDialog (place)
{
    addChild<juce::GroupComponent> (*this, { 8, 8, 488, 96 }, juce::String(), "Info");
    addLabel (*this, { 29, 32, 448, 24 }, "Source code file: " + getProgramName());
    addLabel (*this, { 29, 64, 448, 24 }, "For now... please edit this file in your favourite C-source code editor...");
    addButton (*this, { 11, 112, 158, 24 }, "Parameter mapping...", {},
               [this] { new tweak_sourcecode_all_parameters (component); });
    addButton (*this, { 344, 112, 150, 24 }, "Compile...",
               "This will only do a test compilation to check the code for errors.", [this] { testCompileSource(); });
    fitToContent (true, true);
}

void tweak_sourcecode::testCompileSource()
{
    const auto* archive = component.circuit.getUserData();
    // Both functions below share the program, the first to compile it and the second to read its
    // messages, so it lives until the later one is done. Without user data the source text is
    // empty.
    const auto program = std::make_shared<tcc_circuit> (
        archive != nullptr ? archive->loadFileAsString (getProgramName()) : juce::String(), archive);
    workForUser (
        "Trying out the program", [program] { program->compileCProgram(); },
        [program, self = SafePointer (this)]
        {
            if (self != nullptr) // else the module has gone
                showNotificationMessage (self->component.host, program->formatCompileMessages(),
                                         self->component.circuit.getUserData());
        });
}

tweak_sourcecode_all_parameters::tweak_sourcecode_all_parameters (const ComponentPlace& place) : ComponentDialog (place)
{
    addLabel (*this, { 0, 0, 600, 40 },
              "The following internal parameters were found in the g_pcAllDoubleParameters and g_pcAllIntParameters at "
              "the last successful compile.")
        .setMinimumHorizontalScale (1.0f);

    auto& circuit = place.circuit;
    for (int y = 50;; y += 32)
    {
        // The number of names so far is also the index of the next parameter: the circuit is asked
        // for 0, 1, 2 and so on until it answers void.
        const auto parameter = circuit.ask ("parameter internal", int (names.size()));
        if (parameter.isVoid())
            break;
        const auto name = parameter.toString();
        addLabel (*this, { 0, y, 300, 24 }, name);
        names.emplace_back (name, &addEditor (*this, { 300, y, 300, 24 }, circuit.getMappedName (name)));
    }
    fitToContent (true, true);
}

void tweak_sourcecode_all_parameters::store()
{
    // Every field is written, whether it was changed or not.
    for (const auto& [name, editor] : names)
        setGlobalName (component.circuit, name, editor->getText());
}
