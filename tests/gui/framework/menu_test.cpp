/*
 * Checks the menu that a right click on a control opens: typing a value, mapping to a host or a
 * MIDI controller, and closing in awkward moments. The fixture makes a panel with one knob, and
 * choose opens its menu, runs the test's action on it and returns what the panel has heard. An
 * action may run several times, because choose tries again until something is heard.
 */
#include "gui/framework/control/valueentry.h"
#include "gui/framework/panelfixture.h"
#include "messagecollector.h"

namespace
{
// The least that the menu needs: a continuous control that a host can automate and that draws
// nothing.
class Knob : public jControl
{
    void renderControl() override {}
    bool isContinuous() const override { return true; }
    ControlType getAutomationType() const override { return ControlType::continuous; }
};

class MenuTest : public PanelFixture
{
protected:
    MenuTest() { addKnob(); }

    void addKnob()
    {
        // This replaces the panel and destroys the controls of the old one, so the pointer below
        // has to be set anew each time.
        open ("");
        // The value runs from 0 to 1 but is shown up to 10, so 0.5 reads as "5".
        const auto xml = juce::parseXML ("<knob MapName='GAIN' fMin='0' fMax='1' fInitialValue='0.5' fTipMax='10'/>");
        control = &panel->addControlFromXml (std::make_unique<Knob>(), xml.get());
        control->setBounds (50, 50, 60, 60);
    }

    /** The window of the menu that is open, or null. */
    juce::Component* getMenu() { return juce::Component::getCurrentlyModalComponent(); }

    template <typename type>
    type* findIn (juce::Component& component)
    {
        // The component itself comes first, then its children, depth first.
        if (auto* found = dynamic_cast<type*> (&component))
            return found;
        for (auto* child : component.getChildren())
            if (auto* found = findIn<type> (*child))
                return found;
        return nullptr;
    }

    /** Opens the menu and lets the player act on it, until the panel hears of something. A desktop that is very busy
       may take a menu away too early: then the player tries again. */
    template <typename function>
    juce::String choose (function act)
    {
        panel->heard.clear();
        for (int attempt = 0; attempt < 20 && panel->heard.isEmpty(); ++attempt)
        {
            giveKeyboard (window);
            mouse.rightClick (*control);
            waitUntil ([this] { return getMenu() != nullptr; });
            wait (300); // a menu ignores the first moments
            // The menu may have gone during the wait; then the action is left out and the next
            // attempt opens it again.
            if (getMenu() != nullptr)
                act();
            waitUntil ([this] { return getMenu() == nullptr; });
            wait (50);
        }
        // After 20 vain attempts this is empty, and the comparison in the test fails.
        return panel->heard.joinIntoString (" ");
    }

    jControl* control = nullptr;
};
} // namespace

TEST_F (MenuTest, ThePlayerTypesAValue)
{
    const auto type = [this] (const juce::String& shown, const juce::String& typed, bool clicksFirst)
    {
        return choose (
            [&]
            {
                // The editor goes together with the menu, even in the middle of a wait, so it is
                // held by a pointer that turns null.
                const juce::Component::SafePointer<juce::TextEditor> editor (findIn<juce::TextEditor> (*getMenu()));
                // A failed ASSERT leaves only this inner function, so choose goes on and tries
                // again.
                ASSERT_NE (editor, nullptr);
                EXPECT_EQ (editor->getText(), shown);
                EXPECT_NE (getBubble(), nullptr); // tells what the other items are for
                if (clicksFirst)
                {
                    mouse.click (*editor);
                    waitUntil ([&] { return editor == nullptr || editor->hasKeyboardFocus (true); });
                }
                // The keys go to the window of the plug-in, not to the menu, and still have to
                // reach the editor.
                for (auto letter = typed.getCharPointer(); !letter.isEmpty();)
                    window.getPeer()->handleKeyPress (0, letter.getAndAdvance());
                window.getPeer()->handleKeyPress (juce::KeyPress::returnKey, 0);
            });
    };
    EXPECT_EQ (type ("5", "2,5", true), "GAIN=0.25");
    EXPECT_EQ (type ("2.5", "77", true), "GAIN=1.0");
    EXPECT_EQ (type ("10", "3", false), "GAIN=0.3");

    const MessageCollector told;
    for (const juce::String typed : { "1,000", "8k" })
    {
        // Text that can't be read leaves the value at 0.3, and the player is told which text it
        // was.
        EXPECT_EQ (type ("3", typed, false), "GAIN=0.3");
        EXPECT_TRUE (told.texts.joinIntoString (" ").contains (typed.quoted() + " can't be read"));
    }
}

TEST_F (MenuTest, WhereThereIsNothingToChooseNoHelpStaysBehind)
{
    panel->isInHost = false;
    control->setValue ("GAIN", 1); // a switch
    mouse.rightClick (*control);
    wait (50);
    // No menu opens here, so nothing would close a bubble that had been shown for it.
    EXPECT_EQ (getBubble(), nullptr);
}

TEST_F (MenuTest, TheControlMayGoWhileItsMenuIsOpen)
{
    choose (
        [this]
        {
            // The entry keeps choose from trying again, which would click on the deleted control.
            panel->heard.add ("deleted");
            panel->deleteControl ("GAIN");
            juce::PopupMenu::dismissAllActiveMenus();
        });
    EXPECT_TRUE (panel->getControls().empty());

    // The old pointer is dead, so a new knob is needed to show that menus still open afterwards.
    addKnob();
    EXPECT_EQ (choose (
                   [this]
                   {
                       panel->heard.add ("opened");
                       juce::PopupMenu::dismissAllActiveMenus();
                   }),
               "opened");
}

TEST_F (MenuTest, AHostOrAMidiControllerCanFollow)
{
    using Key = juce::KeyPress;
    panel->values["midi_mapping_enabled"] = 1;

    // From the last line upwards stand the two kinds of mapping, each with a menu of its own.
    const auto press = [this] (const char* midiMapping, std::initializer_list<int> keys)
    {
        panel->midiMapping = midiMapping;
        return choose (
            [&]
            {
                for (const auto code : keys)
                    if (auto* const menu = getMenu())
                    {
                        menu->keyPressed (Key (code));
                        wait (50);
                    }
            });
    };

    const auto up = Key::upKey, down = Key::downKey, right = Key::rightKey, enter = Key::returnKey;
    // Without a mapping the first item of the inner menu creates one; with "CC 7" the same keys
    // find the item that removes it.
    EXPECT_EQ (press ("", { up, right, enter }), "create midi mapping GAIN 0");
    EXPECT_EQ (press ("CC 7", { up, right, enter }), "remove midi mapping GAIN");
    // One line further up is the automation. The extra step down picks the second slot, which is
    // number 1; once the control has a slot, the first item removes it.
    EXPECT_EQ (press ("", { up, up, right, down, enter }), "set automation type GAIN 1");
    panel->hostSlot = 1;
    EXPECT_EQ (press ("", { up, up, right, enter }), "remove automation type GAIN");
}
