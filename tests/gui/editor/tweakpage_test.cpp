// The inside of an amplifier: parts are swapped while it plays, and the rig may change meanwhile.

#include "gui/circuiteditor/componentdialog.h"
#include "gui/circuiteditor/schematicworkarea.h"
#include "gui/circuiteditor/tweak_resistor.h"
#include "gui/circuiteditor/tweakui.h"
#include "gui/editor/editorfixture.h"
#include "storage/memoryarchive.h"

namespace
{
// The tests open the page of an amplifier's circuits, click parts on it and change them in their
// dialogs. They then compare what the processor plays, the module's state tree, or whether the
// preset counts as modified. The helpers build on each other: openLoad uses clickPart, which needs
// the page from openPage.
class TweakPage : public EditorFixture
{
protected:
    // The work area belongs to the dialog, so the reference is good only until the page closes.
    SchematicWorkarea& openPage (jcModule& module)
    {
        getPanel (module).openTweakUI();
        return findDialog<TweakUI>()->getWorkarea();
    }

    /** Clicks a part of a circuit. */
    void clickPart (SchematicWorkarea& page, const juce::String& circuit, const juce::String& part)
    {
        // Element areas are in the coordinates of their panel, so the mouse is moved relative to
        // that panel. The first element that matches both names is clicked, and a missing one
        // throws.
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

    /** Opens the page, and on it the dialog of the first tube's load, and chooses its decade. */
    tweak_resistor& openLoad (jcModule& amp, const char* decade)
    {
        clickPart (openPage (amp), "tubecircuit_standard_01", "R4");
        auto& dialog = *findDialog<tweak_resistor>();
        // The dialog may hold several boxes, and the one for the decade is known by a text such as
        // "100k".
        auto* const decades =
            findComponent<juce::ComboBox> ([] (auto& box) { return box.getText().endsWith ("k"); }, &dialog);
        if (decades == nullptr)
            throw std::runtime_error ("The load has no decades");
        // Sent synchronously, so the dialog has taken in the choice before this returns and the
        // caller can close it at once.
        decades->setText (decade, juce::sendNotificationSync);
        return dialog;
    }

    /** How loud the rig answers to a tone. */
    double listen()
    {
        juce::AudioBuffer<float> block (2, 512);
        juce::MidiBuffer midi;
        double sum = 0;
        // Of the 100 blocks the first 50 only let the sound settle. The result is the average RMS
        // level of the first channel over the other 50.
        for (int i = 0; i < 100; ++i)
        {
            // The block is filled anew each time, as processBlock writes its output into it. The
            // sample count runs on across blocks (block 1 starts at 512), so the tone has no jump
            // at their borders.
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

TEST_F (TweakPage, OpensAtAPlainButtonOfTheSkin)
{
    auto& amp = add ("Jackdaw 15", jEngineGUI::amps);
    open();
    editor->setShownView (0, jEngineGUI::amps);
    // A skin with nothing but one button replaces the panel's own, so the page can only be opened
    // by that button.
    MemoryArchive skin;
    skin.add ("inside.xml",
              juce::String ("<jControlPanel><TextButton label='Inside' cx='80' cy='30'/></jControlPanel>"));
    getPanel (amp).loadFromXml (skin, "inside.xml");
    // The click is carried out later by the message loop, hence the waiting.
    findButton ("Inside")->triggerClick();
    EXPECT_TRUE (waitUntil ([this] { return findDialog<TweakUI>() != nullptr; }));
}

TEST_F (TweakPage, ANewResistorIsHeardAndStaysInThePreset)
{
    auto& amp = add ("Jackdaw 15", jEngineGUI::amps);
    open();
    editor->setShownView (0, jEngineGUI::amps);
    processor->setPlayConfigDetails (2, 2, 48000, 512);
    processor->prepareToPlay (48000, 512);
    // The level of the untouched amplifier is the measure for the rest of the test, since absolute
    // levels depend on the whole rig.
    const auto before = listen();

    openLoad (amp, "1k").closeDone();
    auto& page = findDialog<TweakUI>()->getWorkarea();
    EXPECT_EQ (page.getPanels().size(), amp.getCircuits().size());
    EXPECT_GE (page.getBackground().getWires().size(), 9u);

    const auto changed = listen();
    // A load of the 1k decade must more than halve the level, so that the change can't be mistaken
    // for noise in the measurement.
    EXPECT_LT (changed, 0.5 * before);
    juce::MemoryBlock preset;
    getEngine().getPresetFromEngine (preset);
    // Loading replaces the modules, so amp and page must not be used after this. The level may
    // differ by one percent from the one before the preset was saved.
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
    // The test takes 100k as the decade the load already has, so choosing it again must not count
    // as a change.
    openLoad (amp, "100k").closeDone();
    findDialog<TweakUI>()->closeDone();
    EXPECT_FALSE (getEngine().isPresetModified());

    auto state = amp.getStateTree ({});
    auto& page = openPage (amp);
    int looks = 0;
    // The elements are walked in a copy, so the loop stays valid even if closing a dialog fills
    // the panel's list anew.
    for (const auto& panel : page.getPanels())
        for (const auto& element : std::vector (panel->getElements()))
        {
            if (element.area.isEmpty())
                continue;
            mouse.moveTo (*panel, element.area.getCentre().toInt());
            mouse.press();
            mouse.release();
            auto* const dialog = findDialog<ComponentDialog>();
            // Some parts open no dialog when they are clicked, and they are passed over.
            if (dialog == nullptr)
                continue;
            ++looks;
            dialog->closeDone();
            // state takes the new tree and before gets the old one. Each part is thus compared
            // with the state just before its own dialog, and the message names the part that
            // caused a difference.
            const auto before = std::exchange (state, amp.getStateTree ({}));
            EXPECT_TRUE (state.isEquivalentTo (before))
                << panel->getName() << " " << element.instanceName;
        }
    // Guards against a loop that passes because no dialog ever opened.
    EXPECT_GT (looks, 50);
    findDialog<TweakUI>()->closeDone();
    EXPECT_FALSE (getEngine().isPresetModified());
}

TEST_F (TweakPage, WhatWasChangedIsKnownBeforeThePageCloses)
{
    // Stands in for the host and remembers whether it was told that something other than a
    // parameter has changed.
    struct Host : juce::AudioProcessorListener
    {
        void audioProcessorParameterChanged (juce::AudioProcessor*, int, float) override {}
        void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails& details) override
        {
            // Once true it stays true until settle() clears it, so a later notice of another kind
            // can't wipe out the news.
            isTold = isTold || details.nonParameterStateChanged;
        }
        bool isTold = false;
    } host;
    auto& amp = add ("Jackdaw 15", jEngineGUI::amps);
    processor->addListener (&host);
    const auto expectNews = [&] (const char* when)
    {
        EXPECT_TRUE (getEngine().isPresetModified()) << when;
        // The engine knows of the change at once, but the host may be told a little later.
        EXPECT_TRUE (waitUntil ([&host] { return host.isTold; })) << when;
    };
    // Opening the editor can cause notices of its own. They get time to arrive before isTold is
    // cleared, which has to come last.
    const auto settle = [&]
    {
        open();
        editor->setShownView (0, jEngineGUI::amps);
        wait (500);
        getEngine().setPresetModified (false);
        wait (500);
        host.isTold = false;
    };

    settle();
    openLoad (amp, "10k").closeDone();
    expectNews ("the page is still open");
    close();

    settle();
    openLoad (amp, "1k");
    // Taken after the decade was chosen but before the dialog closes. That the state differs
    // afterwards shows that closing the window still carries the choice into the module.
    const auto before = amp.getStateTree ({});
    close();
    expectNews ("a dialog was open with its window");
    EXPECT_FALSE (amp.getStateTree ({}).isEquivalentTo (before));
    // host lives in this function, so the processor must forget it before the function ends.
    processor->removeListener (&host);
}

TEST_F (TweakPage, ClosesWithItsDialogsWhenAnotherPresetLoads)
{
    add ("Jackdaw 15", jEngineGUI::amps);
    juce::MemoryBlock preset;
    getEngine().getPresetFromEngine (preset);
    open();
    editor->setShownView (0, jEngineGUI::amps);
    // Two dialogs are now open, the page and the resistor's on top of it. The check at the end
    // asks for a dialog of any type, so both must be gone.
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
    // Called for its effect on the scale of the tip window; the text it returns doesn't matter
    // here.
    tips.getTipFor (*editor);
    const auto usual = tips.getDesktopScaleFactor();
    tips.getTipFor (*page.getPanels()[0]);
    EXPECT_EQ (tips.getDesktopScaleFactor(), usual);
}
