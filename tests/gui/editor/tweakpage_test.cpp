// The inside of an amplifier: parts are swapped while it plays, and the rig may change meanwhile.

#include "gui/circuiteditor/componentdialog.h"
#include "gui/circuiteditor/schematicworkarea.h"
#include "gui/circuiteditor/tweak_resistor.h"
#include "gui/circuiteditor/tweakui.h"
#include "gui/editor/editorfixture.h"

namespace
{
class TweakPage : public EditorFixture
{
protected:
    SchematicWorkarea& openPage (jcModule& module)
    {
        getPanel (module).openTweakUI();
        return findDialog<TweakUI>()->getWorkarea();
    }

    /** Clicks a part of a circuit. */
    void clickPart (SchematicWorkarea& page, const juce::String& circuit, const juce::String& part)
    {
        for (const auto& panel : page.getPanels())
            for (const auto& element : panel->getElements())
                if (panel->getName() == circuit && element.instanceName == part)
                {
                    mouse.moveTo (*panel, element.area.getCentre().toInt());
                    mouse.press();
                    mouse.release();
                    return;
                }
        throw std::runtime_error ((part + " isn't on the page").toStdString());
    }

    /** Opens the dialog of the first tube's load, perhaps chooses another decade, and closes everything. */
    void visitLoad (jcModule& amp, const char* decade)
    {
        clickPart (openPage (amp), "tubecircuit_standard_01", "R4");
        auto& dialog = *findDialog<tweak_resistor>();
        auto* const decades =
            findComponent<juce::ComboBox> ([] (auto& box) { return box.getText() == "100k"; }, &dialog);
        ASSERT_NE (decades, nullptr);
        decades->setText (decade, juce::sendNotificationSync);
        dialog.closeDone();
        findDialog<TweakUI>()->closeDone();
    }

    /** How loud the rig answers to a tone. */
    double listen()
    {
        juce::AudioBuffer<float> block (2, 512);
        juce::MidiBuffer midi;
        double sum = 0;
        for (int i = 0; i < 100; ++i)
        {
            for (int channel = 0; channel < 2; ++channel)
                for (int n = 0; n < 512; ++n)
                    block.setSample (channel, n, 0.05f * std::sin (0.13f * (float) (i * 512 + n)));
            processor->processBlock (block, midi);
            sum += i < 50 ? 0 : block.getRMSLevel (0, 0, 512);
        }
        return sum / 50;
    }
};
} // namespace

TEST_F (TweakPage, ANewResistorIsHeardAndStaysInThePreset)
{
    auto& amp = add ("Jackdaw 15", jEngineGUI::amps);
    open();
    editor->setShownView (0, jEngineGUI::amps);
    processor->setPlayConfigDetails (2, 2, 48000, 512);
    processor->prepareToPlay (48000, 512);
    const auto before = listen();

    auto& page = openPage (amp);
    EXPECT_EQ (page.getPanels().size(), amp.getCircuits().size());
    EXPECT_GE (page.getBackground().getWires().size(), 9u);
    clickPart (page, "tubecircuit_standard_01", "R4"); // the load of the first tube
    auto* const dialog = findDialog<tweak_resistor>();
    ASSERT_NE (dialog, nullptr);
    auto* const decades = findComponent<juce::ComboBox> ([] (auto& box) { return box.getText() == "100k"; }, dialog);
    ASSERT_NE (decades, nullptr);
    decades->setText ("1k", juce::sendNotificationSync);
    dialog->closeDone();

    const auto changed = listen();
    EXPECT_LT (changed, 0.5 * before);
    juce::MemoryBlock preset;
    getEngine().getPresetFromEngine (preset);
    ASSERT_TRUE (getEngine().setPresetToEngine (preset));
    EXPECT_NEAR (listen(), changed, 0.01 * changed);
}

TEST_F (TweakPage, WhoOnlyLooksChangesNothing)
{
    auto& amp = add ("Jackdaw 15", jEngineGUI::amps);
    open();
    editor->setShownView (0, jEngineGUI::amps);
    getEngine().setPresetModified (false);
    openMenu (amp);
    juce::PopupMenu::dismissAllActiveMenus();
    wait (100);
    visitLoad (amp, "100k");
    EXPECT_FALSE (getEngine().isPresetModified());

    auto state = amp.getStateTree ({});
    auto& page = openPage (amp);
    int looks = 0;
    for (const auto& panel : page.getPanels())
        for (const auto& element : std::vector (panel->getElements()))
        {
            if (element.area.isEmpty())
                continue;
            mouse.moveTo (*panel, element.area.getCentre().toInt());
            mouse.press();
            mouse.release();
            auto* const dialog = findDialog<ComponentDialog>();
            if (dialog == nullptr)
                continue;
            ++looks;
            dialog->closeDone();
            const auto before = std::exchange (state, amp.getStateTree ({}));
            EXPECT_TRUE (state.isEquivalentTo (before))
                << panel->getName() << " " << element.instanceName;
        }
    EXPECT_GT (looks, 50);
    findDialog<TweakUI>()->closeDone();
    EXPECT_FALSE (getEngine().isPresetModified());
    visitLoad (amp, "1k");
    EXPECT_TRUE (getEngine().isPresetModified());
}

TEST_F (TweakPage, ClosesWithItsDialogsWhenAnotherPresetLoads)
{
    add ("Jackdaw 15", jEngineGUI::amps);
    juce::MemoryBlock preset;
    getEngine().getPresetFromEngine (preset);
    open();
    editor->setShownView (0, jEngineGUI::amps);
    clickPart (openPage (*getEngine().getModule (0, jEngineGUI::amps, 0)), "tubecircuit_standard_01", "R4");
    ASSERT_NE (findDialog<tweak_resistor>(), nullptr);

    ASSERT_TRUE (getEngine().setPresetToEngine (preset));
    wait (50);
    EXPECT_EQ (findDialog(), nullptr);
}

TEST_F (TweakPage, TipsAreAsLargeAsAnywhereElse)
{
    auto& amp = add ("Jackdaw 15", jEngineGUI::amps);
    open();
    auto& page = openPage (amp);
    singleTooltipWindow tips;
    tips.getTipFor (*editor);
    const auto usual = tips.getDesktopScaleFactor();
    tips.getTipFor (*page.getPanels()[0]);
    EXPECT_EQ (tips.getDesktopScaleFactor(), usual);
}
