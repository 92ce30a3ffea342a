/*
 * Opens the dialogs of single parts, works their controls as a player would and checks what the
 * circuit holds afterwards. Each test puts a value into the circuit, opens the dialog for that
 * kind of part, changes lists, sliders or texts, and closes it, which stores the value and sends a
 * message to the panel. Filters are the exception, as they change the circuit while the dialog is
 * open. The fixture shares one circuit among all dialogs of a test, and its module records what
 * changes while the engine is held.
 */
#include "circuit/testmodule.h"
#include "gui/circuiteditor/componentdialog.h"
#include "gui/circuiteditor/componentdialogs.h"
#include "gui/circuiteditor/exposedvalue_popup.h"
#include "gui/circuiteditor/parametertransformation_popup.h"
#include "gui/circuiteditor/tweak_genfilter.h"
#include "gui/circuiteditor/tweak_resistor.h"
#include "gui/framework/controls/knobs/jcontrolhslider.h"
#include "gui/framework/panelfixture.h"
#include "gui/menus.h"
#include "messagecollector.h"

namespace
{
/** A circuit without a module archive, and the dialogs of its parts. */
class ComponentDialogsTest : public PanelFixture
{
protected:
    void SetUp() override { open (""); }
    // Dialogs that a test left open refer to the circuit, which is a member of this fixture, so
    // they have to go first.
    void TearDown() override { ComponentDialog::abandonAllOf (circuit); }

    ComponentDialog& openFor (schematicElementKind kind, const juce::String& name)
    {
        auto* const dialog = openComponentDialog (kind, { circuit, name, &window, panel.get() });
        EXPECT_NE (dialog, nullptr);
        return *dialog;
    }

    // Stores the value before opening, because the dialog shows what the circuit holds at that
    // moment.
    ComponentDialog& openFor (schematicElementKind kind, const juce::String& name, const juce::var& value)
    {
        circuit.declareParameter (name, value, true);
        return openFor (kind, name);
    }

    // Finds direct children only, in the order in which the dialog added them. Tests pick controls
    // by that order, so adding a control before another one shifts their indexes.
    template <typename Kind>
    static std::vector<Kind*> getAll (juce::Component& dialog)
    {
        std::vector<Kind*> found;
        for (auto* child : dialog.getChildren())
            if (auto* wanted = dynamic_cast<Kind*> (child))
                found.push_back (wanted);
        return found;
    }

    static bool shows (juce::Component& dialog, const juce::String& text)
    {
        return findComponent<juce::Label> ([&] (auto& label) { return label.getText() == text; }, &dialog) != nullptr;
    }

    /** The texts of all lists, in the order in which they lie. */
    static juce::String getChoices (juce::Component& dialog)
    {
        auto lists = getAll<juce::ComboBox> (dialog);
        // Sorts by row and then by column, so the expected texts follow what the player sees and
        // not the order of the children.
        std::sort (lists.begin(), lists.end(),
                   [] (auto* a, auto* b)
                   { return std::pair (a->getY(), a->getX()) < std::pair (b->getY(), b->getX()); });
        juce::StringArray texts;
        for (auto* list : lists)
            texts.add (list->getText());
        return texts.joinIntoString (", ");
    }

    static void choose (juce::Component& dialog, const juce::String& text)
    {
        // The first list that offers the text is used. The notification is synchronous, so the
        // dialog has already reacted when this returns.
        for (auto* list : getAll<juce::ComboBox> (dialog))
            for (int i = 0; i < list->getNumItems(); ++i)
                if (list->getItemText (i) == text)
                {
                    list->setSelectedItemIndex (i, juce::sendNotificationSync);
                    return;
                }
        ADD_FAILURE() << "no choice " << text;
    }

    /** What the circuit holds after the player closed the dialog. */
    juce::var close (ComponentDialog& dialog, const juce::String& parameter)
    {
        // The result is read from the circuit, since the dialog may no longer exist once it is
        // closed.
        dialog.closeDone();
        return circuit.getParameterRaw (parameter);
    }

    /** Writes down the names and the equations of the parameters when it is held, and when it goes on. */
    struct HeldModule : TestModule
    {
        // The note is taken before the hold here and after the release below, so each pair of
        // notes shows the state before and after one change.
        void holdEngine() override
        {
            note();
            TestModule::holdEngine();
        }
        void releaseEngine() override
        {
            TestModule::releaseEngine();
            note();
        }
        void note()
        {
            juce::StringArray entries;
            // Names come before equations in a note, as in "x=KNOB x=1-x".
            for (const auto& list : { circuits[0]->getParameterMap(), circuits[0]->getParameterTransformations() })
                for (const auto& [parameter, text] : list)
                    entries.add (parameter + "=" + text);
            notes.add (entries.joinIntoString (" "));
        }
        juce::StringArray notes;
    };

    // Has to stand before the circuit, which is created in it and belongs to it.
    HeldModule module;
    Adder<double>& circuit = module.add<Adder<double>>();
};

constexpr auto resistor = schematicElementKind::resistor;
} // namespace

TEST_F (ComponentDialogsTest, ResistorsAreShownAsTheyAreSoldAndStoredAsCodes)
{
    // A stored double means ohms and an int64 means a code. 4700.0 becomes 0x31002: series 2,
    // index 16, decade 3. For 9.5 no value of the 1 Ohm decade is close enough, so the index is
    // 24, one past the last of the 24 values; the list stays empty and the text says 10.00 Ohm.
    const struct
    {
        juce::var stored;
        const char *choices, *result;
        juce::int64 code;
    } cases[]{
        { 4700.0, "5% (EIA 24), 4.70, 1k", "4.70 kOhm", 200706 },
        { 3300.0, "5% (EIA 24), 3.30, 1k", "3.30 kOhm", 0x30c02 },
        { 9.5, "5% (EIA 24), , 1", "10.00 Ohm", 0x1802 },
        { "no number", "5% (EIA 24), 1.00, 1k", "1.00 kOhm", 0x30002 },
        { juce::int64 (0x64041002), "5% (EIA 24), 4.70, 10k", "49.35 kOhm", 0x64041002 },
        { juce::int64 (0x70000030507), ", , 1k", "1.00 Ohm", 0x70000030507 }, // no such series
    };
    for (const auto& test : cases)
    {
        SCOPED_TRACE (test.result);
        auto& dialog = openFor (resistor, "R1", test.stored);
        EXPECT_EQ (getChoices (dialog), test.choices);
        EXPECT_TRUE (shows (dialog, test.result));
        EXPECT_EQ (getAll<juce::TextEditor> (dialog).size(), 0u) << "only a potentiometer has a name";
        // Closing writes a code even if nothing was touched, so plain numbers and unreadable text
        // are turned into codes. A code with an unknown series comes back unchanged, including its
        // upper bits.
        const auto value = close (dialog, "R1");
        EXPECT_TRUE (value.isInt64());
        EXPECT_EQ (juce::int64 (value), test.code);
    }
    EXPECT_EQ (panel->heard[0], "tweak_resistor R1");
}

TEST_F (ComponentDialogsTest, AnotherToleranceKeepsTheNearestValue)
{
    const struct
    {
        double ohms;
        const char *series, *expected;
    } cases[]{
        { 4700, "20% (EIA 6)", "4.70" },
        { 5100, "20% (EIA 6)", "4.70" },
        { 9100, "10% (EIA 12)", "" }, // above the last value
        { 2400, "2% (EIA 48)", "2.37" },
    };
    for (const auto& test : cases)
    {
        // Every round stores plain ohms again, so no series chosen before has an influence. 5100
        // moves to 4.70, the nearest of the six values; 9100 lies above 8.20, the last of the
        // twelve, and leaves the list empty.
        auto& dialog = openFor (resistor, "R1", test.ohms);
        choose (dialog, test.series);
        EXPECT_EQ (getChoices (dialog), juce::String (test.series) + ", " + test.expected + ", 1k");
        dialog.closeDone();
    }
}

TEST_F (ComponentDialogsTest, TrimStaysWithinTheTolerance)
{
    auto& dialog = openFor (resistor, "R1", 1000.0);
    // The slider runs in hundredths of the tolerance, not of the value: 100 adds the full 5%,
    // which makes 1050 Ohm.
    getAll<juce::Slider> (dialog)[0]->setValue (100, juce::sendNotificationSync);
    EXPECT_TRUE (shows (dialog, "1.05 kOhm"));
    getAll<juce::Slider> (dialog)[0]->setValue (-100, juce::sendNotificationSync);
    EXPECT_TRUE (shows (dialog, "950.00 Ohm"));
    // The trim of -100 is the byte 0x9c on top of the code. The number stays positive because it
    // is kept in 64 bits.
    EXPECT_EQ (juce::int64 (close (dialog, "R1")), 0x9c030002);
}

TEST_F (ComponentDialogsTest, APotentiometerHasATaperAPositionAndAName)
{
    const auto kind = schematicElementKind::potentiometer;
    // The position is a parameter of its own, named after the part with POSITION_ in front, and
    // the player's name for the knob is attached to it and not to the part.
    circuit.declareParameter ("POSITION_RPOT", 0.25, true);
    circuit.setParameterMapEntry ("POSITION_RPOT", "TREBLE", true);
    // The taper sits above the lower 32 bits: 4 here, and 3 once "Linear 95" is chosen. Below it
    // are decade 5 and index 0, which make 100k.
    auto* dialog = &openFor (kind, "RPOT", juce::int64 (0x400050002));
    EXPECT_EQ (getChoices (*dialog), "5% (EIA 24), 1.00, 100k, Audio HV = 30%");
    auto* name = getAll<juce::TextEditor> (*dialog)[0];
    EXPECT_EQ (name->getText(), "TREBLE");
    // The first slider is the trim and the second the position.
    EXPECT_EQ (getAll<juce::Slider> (*dialog)[1]->getValue(), 0.25);

    choose (*dialog, "Linear 95");
    name->setText ("BRIGHT");
    auto& position = *getAll<juce::Slider> (*dialog)[1];
    // A comma is read as a decimal point.
    EXPECT_EQ (position.getValueFromText ("0,5"), 0.5);
    const MessageCollector told;
    // Text that is no number gives back the present position, so a typing mistake doesn't move the
    // knob. The message about it may arrive later, hence the wait.
    EXPECT_EQ (position.getValueFromText ("half"), 0.25);
    EXPECT_TRUE (waitUntil ([&told] { return told.texts.size() == 1; })) << "why it isn't";
    position.setValue (0.5);
    EXPECT_EQ (juce::int64 (close (*dialog, "RPOT")), 0x300050002);
    EXPECT_EQ (circuit.getMappedName ("POSITION_RPOT"), "BRIGHT");
    EXPECT_EQ (double (circuit.getParameterRaw ("POSITION_RPOT")), 0.5);

    dialog = &openFor (kind, "RPOT");
    // An empty name takes the entry out of the map instead of storing an empty one.
    getAll<juce::TextEditor> (*dialog)[0]->clear();
    dialog->closeDone();
    EXPECT_TRUE (circuit.getParameterMap().empty());

    // Tapers run from 0 to 32; a number beyond them has an empty name.
    EXPECT_EQ (getTaperName (0), "Fixed value resistor");
    EXPECT_EQ (getTaperName (32), "Wah pot (b)");
    EXPECT_EQ (getTaperName (33), "");
}

TEST_F (ComponentDialogsTest, CapacitorsCountFromPicofarads)
{
    // Doubles are farads: 1e-7 is 100 nF and is split into the value 1.00 and the unit "nF X 100".
    // 1e-13 is less than the smallest capacitor and becomes 1 pF.
    const struct
    {
        juce::var stored;
        const char *choices, *result;
    } cases[]{
        { 1e-7, "1.00, nF X 100", "100.00 nFarad" },
        { 4.7e-9, "4.70, nF", "4.70 nFarad" },
        { 1e-13, "1.00, pF", "1.00 pFarad" },
        { "none", "1.00, nF", "1.00 nFarad" },
    };
    for (const auto& test : cases)
    {
        auto& dialog = openFor (schematicElementKind::capacitor, "C1", test.stored);
        EXPECT_EQ (getChoices (dialog), test.choices);
        EXPECT_TRUE (shows (dialog, test.result));
        dialog.closeDone();
    }

    auto& dialog = openFor (schematicElementKind::capacitor, "C1", 1e-7);
    // The trim is set first and has to survive both choices: 2.20 uF less 5% is 2.09 uF.
    getAll<juce::Slider> (dialog)[0]->setValue (-100, juce::sendNotificationSync);
    choose (dialog, "2.20");
    choose (dialog, "uF");
    EXPECT_TRUE (shows (dialog, "2.09 uFarad"));
    const auto value = close (dialog, "C1");
    // Unlike resistors, capacitors are stored in 32 bits. The trim byte 0x9c sets the top bit, so
    // the stored number is negative and the expected code is cast the same way.
    EXPECT_TRUE (value.isInt());
    EXPECT_EQ (int (value), int (0x9c060802));
    EXPECT_EQ (panel->heard[0], "tweak_capacitor C1");
}

TEST_F (ComponentDialogsTest, ModelsAreChosenByTheirNamesAndStoredByTheLibrarys)
{
    using enum schematicElementKind;
    // Where nothing is chosen, the dialog is merely opened and closed, and the stored text must
    // come back letter for letter, even if no model has that name or the library spells it
    // differently.
    const struct
    {
        schematicElementKind kind;
        const char *stored, *shown, *chosen, *model;
    } cases[]{
        { diode, "1N4007", "1N4007", "Generic diode", "D" },
        { diode, "1N4148", "1N914 / 1N4148", nullptr, "1N4148" }, // who only looks changes nothing
        { diode, "unheard of", "Please select a diode!", nullptr, "unheard of" },
        { triode, "no tube", "", nullptr, "no tube" },
        { triode, "12AX7A_QX", "12AX7A_qx", nullptr, "12AX7A_QX" },
        { tetrode, "6l6gc_kv", "6L6GC", "EL34", "el34_kv" },
    };
    for (const auto& test : cases)
    {
        SCOPED_TRACE (test.stored);
        auto& dialog = openFor (test.kind, "X1", test.stored);
        const auto* list = getAll<juce::ComboBox> (dialog)[0];
        // An unknown model selects no entry, and the list then shows its placeholder text.
        EXPECT_EQ (list->getSelectedId() != 0 ? list->getText() : list->getTextWhenNothingSelected(), test.shown);
        if (test.chosen != nullptr)
            choose (dialog, test.chosen);
        EXPECT_EQ (close (dialog, "X1").toString(), test.model);
    }
    EXPECT_EQ (panel->heard[0], "tweak_diode X1");
    EXPECT_EQ (panel->heard[panel->heard.size() - 1], "tweak_tetrode X1");
}

TEST_F (ComponentDialogsTest, AFilterIsTunedWhileItPlays)
{
    // The filter's parameters are named after the part with an ending for each, so F1 has its type
    // in F1-cType and its frequency in F1-freq.
    circuit.declareParameter ("F1-cType", "LP", true);
    circuit.declareParameter ("F1-freq", 800.0, true);
    auto& dialog = openFor (schematicElementKind::secondOrderFilter, "F1");
    EXPECT_EQ (getChoices (dialog), "Low Pass");
    choose (dialog, "High Pass v2");
    // The choice is in the circuit at once, under its short stored name and not the one shown.
    EXPECT_EQ (circuit.getParameterRaw ("F1-cType").toString(), "hpm");

    auto* frequency = getAll<jControlHSlider> (dialog)[0];
    EXPECT_EQ (double (frequency->getValue ("freq")), 800.0);
    frequency->setValue ("freq", 1200.0);
    frequency->sendValue();
    EXPECT_EQ (double (circuit.getParameterRaw ("F1-freq")), 1200.0) << "before the dialog closes";
    dialog.closeDone();
    // Everything has already been stored by then, so closing sends a plain "Done" and no message
    // about a tweaked part.
    EXPECT_EQ (panel->heard.joinIntoString (","), "Done");

    circuit.declareParameter ("F1-cType", "xyz", true);
    circuit.setParameterTransformation ("F1-db", "2*x", true);
    auto& first = openFor (schematicElementKind::firstOrderFilter, "F1");
    EXPECT_EQ (getChoices (first), "Unknown filter type \"xyz\"");
    juce::String enabled;
    for (auto* slider : getAll<jControlHSlider> (first))
        enabled << (slider->isEnabled() ? "1" : "0");
    // The digits follow the order of the sliders: the first and the last can be moved, the two
    // between them are locked.
    EXPECT_EQ (enabled, "1001") << "Q is fixed, the gain is defined by its transformation";
}

TEST_F (ComponentDialogsTest, ExposedValuesKeepTheirKind)
{
    using enum schematicElementKind;
    // The kind of the element decides how the typed text is stored: "7" becomes an integer and
    // "0.75" a double. An empty integer counts as 0.
    const struct
    {
        schematicElementKind kind;
        juce::var stored;
        const char* typed;
        juce::var result;
    } cases[]{
        { exposedInteger, 3, "7", 7 },
        { exposedInteger, 3, "", 0 },
        { exposedFloat, 0.5, "0.75", 0.75 },
        { exposedString, "old", "new one", "new one" },
    };
    for (const auto& test : cases)
    {
        auto& dialog = openFor (test.kind, "value", test.stored);
        const auto editors = getAll<juce::TextEditor> (dialog);
        EXPECT_EQ (editors[1]->getText(), test.stored.toString());
        EXPECT_EQ (shows (dialog, "N/A"), test.kind == exposedString);
        // The first editor holds the name of the knob and the second the value.
        editors[0]->setText ("KNOB");
        editors[1]->setText (test.typed);
        // Compares the type too, because 7 as text or as a double would otherwise pass for the
        // integer.
        EXPECT_TRUE (close (dialog, "value").equalsWithSameType (test.result));
        EXPECT_EQ (circuit.getMappedName ("value"), "KNOB");
    }

    auto& block = openFor (exposedMemoryBlock, "value");
    // Only the name can be edited here, so the text from the last case above has to be left as it
    // was.
    ASSERT_EQ (getAll<juce::TextEditor> (block).size(), 1u) << "its value is only read";
    getAll<juce::TextEditor> (block)[0]->clear();
    EXPECT_EQ (close (block, "value").toString(), "new one");
    EXPECT_TRUE (circuit.getParameterMap().empty());
    EXPECT_EQ (panel->heard[0], "tweak_exposed_value value");
}

TEST_F (ComponentDialogsTest, NumbersWithoutSenseAreRefused)
{
    auto& dialog = openFor (schematicElementKind::exposedFloat, "fCircuitGainAdjustDB", 6.0);
    auto* const editor = getAll<juce::TextEditor> (dialog)[1];
    const MessageCollector told;
    // "1000" is a proper number but beyond what this gain allows, so it is refused with a
    // different message. The others can't be read as numbers at all.
    for (const juce::String typed : { "1000", "4,200", "1.2.3", "8k", "-" })
    {
        editor->clear();
        editor->insertTextAtCaret (typed);
        // A refused value keeps the dialog open and puts the old number back, which is why the
        // same editor serves every round.
        EXPECT_EQ (double (close (dialog, "fCircuitGainAdjustDB")), 6.0) << typed;
        EXPECT_TRUE (panel->heard.isEmpty()) << typed << ": it is still open";
        EXPECT_EQ (editor->getText().getDoubleValue(), 6.0);
        wait (20);
        // The collector keeps the messages of all rounds; looking for the quoted text finds the
        // one that belongs to this round.
        EXPECT_EQ (told.texts.joinIntoString (" ").contains (typed.quoted() + " can't be read as a number"),
                   typed != "1000");
    }
    editor->clear();
    editor->insertTextAtCaret ("-1.2e1");
    // Exponents are allowed: -1.2e1 is -12, and this time the dialog really closes.
    EXPECT_EQ (double (close (dialog, "fCircuitGainAdjustDB")), -12.0);

    // The stored 1000 is as far out of range as the one refused above, but it wasn't typed. The
    // two messages come from the close before and from this one.
    auto& other = openFor (schematicElementKind::exposedFloat, "fCircuitGainAdjustDB", 1000.0);
    close (other, "fCircuitGainAdjustDB");
    EXPECT_EQ (panel->heard.size(), 2) << "who only looks at what a preset brought is left alone";

    struct Stage : Adder<double>
    {
        using Adder<double>::Adder;
        bool isSpiceCircuit() const override { return true; }
    };
    auto& stage = module.add<Stage>();
    stage.declareParameter ("iImpedanceAlgorithm", 2, true);
    auto* const algorithm = openComponentDialog (schematicElementKind::exposedInteger,
                                                 { stage, "iImpedanceAlgorithm", &window, panel.get() });
    // The order matters: 4 and -1 are refused and leave the dialog open for the next try, while 3
    // is accepted and closes it. TearDown only clears the dialogs of the other circuit.
    for (const auto& [typed, kept] : { std::pair ("4", 2), std::pair ("-1", 2), std::pair ("3", 3) })
    {
        getAll<juce::TextEditor> (*algorithm)[1]->setText (typed);
        algorithm->closeDone();
        EXPECT_EQ (int (stage.getParameterRaw ("iImpedanceAlgorithm")), kept) << typed;
    }
}

TEST_F (ComponentDialogsTest, NamesAndEquationsChangeWhileTheEngineIsHeld)
{
    const ComponentPlace place{ circuit, "x", &window, panel.get() };
    auto* const value = new exposedvalue_popup_expanded (place, ExposedKind::decimal);
    getAll<juce::TextEditor> (*value)[0]->setText ("KNOB");
    value->closeDone();
    // The first round adds an equation and the second takes it away again with an empty text.
    for (const auto* text : { "1-x", "" })
    {
        auto* const equation = new parametertransformation_popup_expanded (place);
        getAll<juce::TextEditor> (*equation)[0]->setText (text);
        equation->closeDone();
    }
    // Three changes make three pairs of notes. The first pair is empty and then x=KNOB, the second
    // adds x=1-x, and the third removes it while the name stays.
    EXPECT_EQ (module.notes.joinIntoString (","), ",x=KNOB,x=KNOB,x=KNOB x=1-x,x=KNOB x=1-x,x=KNOB");

    (new exposedvalue_popup_expanded (place, ExposedKind::decimal))->closeDone();
    // Still the six notes from above.
    EXPECT_EQ (module.notes.size(), 6) << "nothing changed, so nobody stops the sound";
}

TEST_F (ComponentDialogsTest, TheButtonsBesideAValueOpenWhatBelongsToIt)
{
    const auto countDialogs = [this] { return window.getNumChildComponents(); };
    const auto add = [&] (juce::Component& button)
    {
        button.setBounds (10, 10, 24, 24);
        window.addAndMakeVisible (button);
        // Counted after the button itself was added, so that only a dialog can raise the number.
        const int before = countDialogs();
        mouse.click (button);
        return countDialogs() > before;
    };

    circuit.declareParameter ("x", 0.5, true);
    const ComponentPlace place{ circuit, "x", &window, panel.get() };
    parametermap_popup_button map (place);
    EXPECT_TRUE (add (map));
    auto* const popup = findComponent<exposedvalue_popup_expanded> ([] (auto&) { return true; });
    ASSERT_NE (popup, nullptr);
    // The first dialog has to be out of the way before the next button is clicked.
    popup->closeDone();
    // Closing without a change must not turn the double into an integer or text.
    EXPECT_TRUE (circuit.getParameterRaw ("x").isDouble());

    parametertransformation_popup_button transformation (place);
    EXPECT_TRUE (add (transformation));
    ComponentDialog::abandonAllOf (circuit);

    // A panel that does nothing is enough here; what counts is that the circuit was given one.
    struct LockedPanel
    {
        LockedPanel (const juce::String&, II_circuit*) {}
    };
    circuit.createCircuitPanel<LockedPanel> (true);
    // The same button opened a dialog before. With the circuit's own panel in place it opens none,
    // and its tooltip gives the reason.
    EXPECT_FALSE (add (transformation));
    EXPECT_TRUE (transformation.getTooltip().contains ("belong to the module"));
}
