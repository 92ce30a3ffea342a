/*
 * Checks what ends a component dialog and how part values are written. A dialog closed by the
 * player stores its value and tells the panel, while one whose circuit goes away vanishes without
 * doing either. The value tests need no window: they pack codes by hand and compare the text made
 * from them.
 */
#include "circuit/testmodule.h"
#include "gui/circuiteditor/componentdialog.h"
#include "gui/circuiteditor/componentvalues.h"
#include "gui/framework/panelfixture.h"

namespace
{
class ComponentDialogTest : public PanelFixture
{
protected:
    struct DialogThatCounts : ComponentDialog
    {
        DialogThatCounts (const ComponentPlace& place, juce::StringArray& list)
            : ComponentDialog (place, "tweak_part"), stored (list)
        {
        }
        // Notes the part instead of changing the circuit, so the list shows which dialogs stored
        // and in what order.
        void store() override { stored.add (component.name); }
        juce::StringArray& stored;
    };

    jpseudomodaldialog* openFor (II_circuit& circuit, const juce::String& part)
    {
        return new DialogThatCounts ({ circuit, part, &window, panel.get() }, stored);
    }

    TestModule module;
    juce::StringArray stored;
};
} // namespace

TEST_F (ComponentDialogTest, StoresWhenThePlayerClosesItAndNeverWhenItsCircuitGoes)
{
    open ("");
    auto &first = module.add<Adder<double>>(), &second = module.add<Adder<double>>();

    openFor (first, "R1")->closeDone();
    EXPECT_EQ (stored.joinIntoString (","), "R1");
    EXPECT_EQ (panel->heard.joinIntoString (","), "tweak_part R1");

    // Safe pointers become null when their component is deleted, which makes the end of a dialog
    // visible here.
    const juce::Component::SafePointer below (openFor (first, "R2")), above (openFor (first, "R3")),
        other (openFor (second, "R4"));
    ComponentDialog::abandonAllOf (first);
    EXPECT_EQ (below, nullptr);
    EXPECT_EQ (above, nullptr);
    EXPECT_NE (other, nullptr);
    EXPECT_EQ (stored.size(), 1);
    EXPECT_EQ (panel->heard.size(), 1);
    // The dialog of the second circuit is still open and has to go before the module that owns the
    // circuit does.
    ComponentDialog::abandonAllOf (second);
}

TEST (ComponentValues, AreWrittenWithTheirPrefix)
{
    // Packs a code from its bytes: series, index, decade and, on top, the trim as a signed byte.
    const auto resistor = [] (int series, int index, int decade, int trim)
    { return formatResistorValue (series | index << 8 | decade << 16 | ResistorCode (trim & 0xff) << 24); };
    EXPECT_EQ (resistor (2, 16, 3, 0), "4.70 kOhm");
    // A trim of 100 uses up the whole tolerance of 5%: 47 * 1.05 = 49.35.
    EXPECT_EQ (resistor (2, 16, 4, 100), "49.35 kOhm");
    EXPECT_EQ (resistor (0, 2, 2, 0), "220.00 Ohm");
    EXPECT_EQ (resistor (1, 0, 6, 0), "1.00 MOhm");
    EXPECT_EQ (resistor (9, 5, 5, 0), "1.00 Ohm") << "no such series";

    // Whole numbers are codes whose decade counts from 1 pF, so decade 3 is 1 nF. Fractional
    // numbers are farads, and text that is no value gives 1 nF.
    const auto capacitor = [] (const juce::var& value) { return formatCapacitorValue (toCapacitorCode (value)); };
    EXPECT_EQ (capacitor (3 << 16), "1.00 nFarad");
    EXPECT_EQ (capacitor (6 << 16), "1.00 uFarad");
    EXPECT_EQ (capacitor (0), "1.00 pFarad");
    EXPECT_EQ (capacitor (4.7e-9), "4.70 nFarad");
    EXPECT_EQ (capacitor ("no value"), "1.00 nFarad");
}
