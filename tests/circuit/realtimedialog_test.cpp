/*
 * Checks where a circuit's progress dialogs go: to the module, whose calls are recorded as text,
 * or to an attached component, which gets command messages and fetches the details from the
 * circuit. The choice depends on the buttons a dialog asks for and on whether the component still
 * exists.
 */
#include "circuit/testmodule.h"

#include <gtest/gtest.h>
#include <juce_gui_basics/juce_gui_basics.h>

TEST (RealtimeDialog, GoesToTheEditorUnlessADialogIsAttached)
{
    struct Dialog : juce::Component
    {
        // Keeps the command numbers in the order of their arrival.
        void handleCommandMessage (int command) override { commands.add (command); }
        juce::Array<int> commands;
    };

    TestModule module;
    auto& circuit = module.add<Adder<float>>();
    circuit.showRealtimeDialog ({ .id = "a" });
    circuit.setRealtimeProgress ("a", "Header", 0, 100, "%");
    // With an interval of 10, only 10 and 20 of the 20 values are passed on. The header is
    // remembered from the call before, while -1 stands in for both limits.
    for (int i = 1; i <= 20; ++i)
        circuit.updateRealtimeProgress ("a", i, 10);
    circuit.showRealtimeMessage ("a", "Next");
    EXPECT_EQ (module.realtimeCalls.joinIntoString ("|"), "dialog a|progress a,Header,0,0,100,%|"
                                                          "progress a,Header,10,-1,-1,|"
                                                          "progress a,Header,20,-1,-1,|message a,Next");

    module.realtimeCalls.clear();
    auto dialog = std::make_unique<Dialog>();
    circuit.attachRealtimeDialog (dialog.get());
    circuit.showRealtimeDialog ({ .id = "b", .text = "Working" });
    circuit.showRealtimeDialog ({ .id = "c", .text = "Which?", .button1 = "This", .button2 = "That" });
    EXPECT_EQ (module.realtimeCalls.joinIntoString ("|"), "dialog c") << "a question needs the editor's buttons";
    module.realtimeCalls.clear();
    circuit.setRealtimeProgress ("b", "Header", 5, 50, "s");
    circuit.updateRealtimeProgress ("b", 7, 1);
    const auto state = circuit.getRealtimeDialogState();
    // The question "c" went elsewhere and hasn't replaced the state of "b". The sum checks three
    // fields at once: 5 + 50 + 7 = 62.
    EXPECT_EQ (state.text, "Working");
    EXPECT_EQ (state.unit, "s");
    EXPECT_EQ (state.from + state.to + state.value, 62);

    juce::String title, text;
    EXPECT_FALSE (circuit.takeRealtimeMessage (title, text));
    circuit.showRealtimeMessage ("b", "Next");
    // A message can be taken once; after that there is none until the next arrives.
    EXPECT_TRUE (circuit.takeRealtimeMessage (title, text));
    EXPECT_EQ (title + text, "bNext");
    EXPECT_FALSE (circuit.takeRealtimeMessage (title, text));

    // Commands are posted, so none arrives before the message loop runs. The four calls for "b"
    // lead to four commands.
    juce::MessageManager::getInstance()->runDispatchLoopUntil (20);
    EXPECT_EQ (dialog->commands, (juce::Array<int>{ 50, 51, 52, 53 }));
    EXPECT_TRUE (module.realtimeCalls.isEmpty());

    // A "Done" button sends the dialog to the editor, and its progress and message follow it
    // there. A lone "Cancel", as below, stays with the attached dialog.
    circuit.showRealtimeDialog ({ .id = "d", .text = "Playing", .button1 = "Done" });
    circuit.updateRealtimeProgress ("d", 7, 1);
    circuit.showRealtimeMessage ("d", "Next");
    EXPECT_EQ (module.realtimeCalls.joinIntoString ("|"), "dialog d|progress d,Header,7,-1,-1,|message d,Next")
        << "nor can it end what the player may end";
    module.realtimeCalls.clear();
    circuit.showRealtimeDialog ({ .id = "e", .text = "Working", .button1 = "Cancel" });
    EXPECT_TRUE (module.realtimeCalls.isEmpty());

    // The test owns the component, and the circuit has to notice by itself that it is gone.
    dialog.reset();
    circuit.showRealtimeMessage ("b", "Next");
    EXPECT_EQ (module.realtimeCalls.size(), 1) << "a closed dialog is no dialog";
}
