#include "gui/framework/control/valueentry.h"
#include "gui/framework/panelfixture.h"

namespace
{
class knob : public jControl
{
    void renderControl() override {}
    bool isContinuous() const override { return true; }
    controltype getAutomationType() const override { return controltype::continuous; }
};

class MenuTest : public panelfixture
{
protected:
    MenuTest() { addKnob(); }

    void addKnob()
    {
        open ("");
        const auto xml = juce::parseXML ("<knob MapName='GAIN' fMin='0' fMax='1' fInitialValue='0.5' fTipMax='10'/>");
        control = &panel->addControlFromXml (std::make_unique<knob>(), xml.get());
        control->setBounds (50, 50, 60, 60);
    }

    /** The window of the menu that is open, or null. */
    juce::Component* getMenu() { return juce::Component::getCurrentlyModalComponent(); }

    template <typename type>
    type* findIn (juce::Component& component)
    {
        if (auto* found = dynamic_cast<type*> (&component))
            return found;
        for (auto* child : component.getChildren())
            if (auto* found = findIn<type> (*child))
                return found;
        return nullptr;
    }

    void openMenu()
    {
        mouse.rightClick (*control);
        ASSERT_TRUE (waitUntil ([&] { return getMenu() != nullptr; }));
        wait (300); // a menu ignores the first moments
    }

    jControl* control = nullptr;
};
} // namespace

TEST_F (MenuTest, ThePlayerTypesAValue)
{
    for (const auto& [typed, value] : { std::pair{ "2.5", "GAIN=0.25" }, { "77", "GAIN=1.0" } })
    {
        openMenu();
        auto* editor = findIn<juce::TextEditor> (*getMenu());
        ASSERT_NE (editor, nullptr);
        EXPECT_EQ (editor->getText(), panel->heard.isEmpty() ? "5" : "2.5");
        mouse.click (*editor);
        wait (50);
        EXPECT_TRUE (editor->hasKeyboardFocus (true));
        editor->setText (typed);
        editor->keyPressed (juce::KeyPress (juce::KeyPress::returnKey));
        EXPECT_TRUE (waitUntil ([&] { return panel->heard.contains (value); })) << typed;
    }
}

TEST_F (MenuTest, TheControlMayGoWhileItsMenuIsOpen)
{
    openMenu();
    panel = nullptr;
    juce::PopupMenu::dismissAllActiveMenus();
    EXPECT_TRUE (waitUntil ([&] { return getMenu() == nullptr; }));

    addKnob();
    openMenu();
    juce::PopupMenu::dismissAllActiveMenus();
    wait (50);
}

TEST_F (MenuTest, AHostOrAMidiControllerCanFollow)
{
    using key = juce::KeyPress;
    panel->values["midi_mapping_enabled"] = 1;

    // From the last line upwards stand the two kinds of mapping, each with a menu of its own.
    const auto choose = [this] (const char* midiMapping, std::initializer_list<int> keys)
    {
        panel->heard.clear();
        panel->midiMapping = midiMapping;
        openMenu();
        for (const auto code : keys)
        {
            getMenu()->keyPressed (key (code));
            wait (50);
        }
        waitUntil ([this] { return !panel->heard.isEmpty(); });
        return panel->heard.joinIntoString (" ");
    };

    const auto up = key::upKey, down = key::downKey, right = key::rightKey, enter = key::returnKey;
    EXPECT_EQ (choose ("", { up, right, enter }), "create midi mapping GAIN 0");
    EXPECT_EQ (choose ("CC 7", { up, right, enter }), "remove midi mapping GAIN");
    EXPECT_EQ (choose ("", { up, up, right, down, enter }), "set automation type GAIN 1");
    panel->hostSlot = 1;
    EXPECT_EQ (choose ("", { up, up, right, enter }), "remove automation type GAIN");
}
