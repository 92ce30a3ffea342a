// The browser of banks and presets, and that of recordings.

#include "common/startfolder.h"
#include "gui/editor/browser/bankbackgroundpanel.h"
#include "gui/editor/browser/bankstrip.h"
#include "gui/editor/browser/preset_metainfo.h"
#include "gui/editor/browser/presetmanager.h"
#include "gui/editor/browser/presetsearch.h"
#include "gui/editor/browser/presetstrip.h"
#include "gui/editor/editorfixture.h"

namespace
{
// Drives the browser with mouse and keys, and compares what it shows with what the store holds.
// Strips are looked up by name again for nearly every step, because the list may be rebuilt in
// between.
class Browser : public EditorFixture
{
protected:
    Browser()
    {
        // The store outlives a single test, so banks of an earlier one may still be there. Those
        // that can't be written to stay, and some tests rely on finding one of them in front.
        store.refresh();
        for (const auto& bank : store.getBanks())
            if (bank.writable)
                store.deleteBank (bank.path);
    }

    /** With presets "One" and so on, of the rig as it is. */
    juce::String makeBank (const juce::String& name, const juce::StringArray& presets)
    {
        const auto id = store.createBank (name);
        // For One and Two this saves Two and then One, so that the bank reads One, Two, as in the
        // list given.
        for (int i = presets.size(); --i >= 0;) // the newest comes first
            getEngine().savePresetToBank (id, presets[i], true);
        return id;
    }

    juce::String listPresets (const juce::String& bankId)
    {
        // Reads the store and not the strips, so a test sees what was really kept, in the order of
        // the bank.
        juce::StringArray names;
        for (const auto& preset : store.getPresets (bankId))
            names.add (preset.getName());
        return names.joinIntoString (", ");
    }

    void openBrowser()
    {
        open();
        openDialog<presetmanagerPRESETS> ("presetmanager");
    }

    /** Every part of a kind that the browser shows. */
    template <typename Part>
    std::vector<Part*> findAll (juce::Component* parent = nullptr)
    {
        // Goes depth first through the children, so front() is the first in their order. Without a
        // parent it starts at the open dialog, which must exist then.
        std::vector<Part*> found;
        for (auto* const child : (parent != nullptr ? parent : findDialog())->getChildren())
        {
            // A hidden component is left out together with everything inside it, even if those
            // parts are flagged visible themselves.
            if (!child->isVisible())
                continue;
            if (auto* const part = dynamic_cast<Part*> (child))
                found.push_back (part);
            // A part that matches is searched as well, so parts nested in one of the same kind are
            // found too.
            for (auto* const inside : findAll<Part> (child))
                found.push_back (inside);
        }
        return found;
    }

    // Compares the value of the control that holds the name. If several strips have that name, the
    // first one wins; null means that none is shown, which tests also use to check that something
    // has gone.
    template <typename Strip>
    Strip* findStrip (const juce::String& nameControl, const juce::String& name)
    {
        for (auto* const strip : findAll<Strip>())
            if (strip->getValue (nameControl).toString() == name)
                return strip;
        return nullptr;
    }
    // Waits for the strip, since the list may follow a change with some delay. It throws if the
    // strip doesn't come, because a reference can't tell of a failure. Unlike getBank, it doesn't
    // scroll.
    presetstrip& getPreset (const juce::String& name)
    {
        if (!waitUntil ([&] { return findStrip<presetstrip> ("presetname", name) != nullptr; }))
            throw std::runtime_error ((name + " isn't listed").toStdString());
        return *findStrip<presetstrip> ("presetname", name);
    }
    bankstrip& getBank (const juce::String& name)
    {
        auto& view = *findAll<bankbackgroundpanel>().front()->findParentComponentOfClass<juce::Viewport>();
        wait (50); // it may be building the list
        // A bank that is already found leaves the view where it is. Otherwise the view goes down
        // from the top in steps of 100 until the strip turns up. With a content 250 high it tries
        // 0, 100 and 200, and gives up at 300.
        for (int y = 0; findStrip<bankstrip> ("bankname", name) == nullptr; y += 100)
        {
            if (y > view.getViewedComponent()->getHeight())
                throw std::runtime_error ((name + " isn't listed").toStdString());
            view.setViewPosition (0, y);
        }
        return *findStrip<bankstrip> ("bankname", name);
    }
    void unfold (const juce::String& bank)
    {
        // A bank that is unfolded already gets no further click, so tests can call this without
        // knowing its state.
        if ((int) getBank (bank).getValue ("unfold") == 1)
            return;
        mouse.doubleClick (getBank (bank));
        wait (600); // else the next click is a part of it
    }

    /** A button, which may have to be scrolled into view. */
    juce::TextButton& getButton (const juce::String& button)
    {
        juce::TextButton* found = nullptr;
        // Searches the whole editor and not just the dialog, so that the buttons of a question are
        // found as well. The first match is kept, and later rounds don't replace it.
        const auto isThere = [&]
        {
            for (auto* const candidate : findAll<juce::TextButton> (editor.get()))
                if (found == nullptr && candidate->getButtonText() == button)
                    found = candidate;
            return found != nullptr;
        };
        if (!waitUntil (isThere))
            throw std::runtime_error ((button + " isn't there").toStdString());
        // Scrolls only if some part of the button is out of view, and then puts its middle in the
        // middle of the view. With the middle at 500 and a view 300 high, the view starts at 350.
        if (auto* const view = found->findParentComponentOfClass<juce::Viewport>())
            if (const auto area = view->getViewedComponent()->getLocalArea (found, found->getLocalBounds());
                !view->getViewArea().contains (area))
                view->setViewPosition (0, area.getCentreY() - view->getHeight() / 2);
        return *found;
    }
    void press (const juce::String& button) { mouse.click (getButton (button)); }

    /** The field in which a name is written, with the keyboard. */
    jTextEditor* findNameEditor()
    {
        // The field must lie directly in a strip and have the focus, so neither the search field
        // nor a text about a preset is mistaken for a name unless it sits in a strip too.
        for (auto* const editing : findAll<jTextEditor>())
            if (dynamic_cast<BrowserStrip*> (editing->getParentComponent()) != nullptr &&
                editing->hasKeyboardFocus (true))
                return editing;
        return nullptr;
    }
    // The keys go to whatever has the focus, so the field must be open already. Return finishes
    // the text and escape drops it, while the right arrow only moves the caret and leaves the text
    // unfinished.
    void type (const juce::String& text, int lastKey = juce::KeyPress::returnKey)
    {
        for (const auto key : text)
            editor->getPeer()->handleKeyPress ((int) key, key);
        editor->getPeer()->handleKeyPress (lastKey, 0);
        wait (100);
    }

    /** Holds a preset until it is carried, and lets it go over something else. */
    void drag (juce::Component& from, juce::Component& to, int keys = 0)
    {
        mouse.moveTo (from, { 200, 15 });
        mouse.press();
        const auto& banks = *findAll<bankbackgroundpanel>().front();
        // Carrying starts some time after the press, so the mouse must not move on before. A
        // failure here leaves only this helper, and the test goes on with its own checks.
        ASSERT_TRUE (waitUntil ([&] { return banks.getDrag().carried.preset.isNotEmpty(); }));
        // The keys go down once the preset is carried and stay down until it is dropped, so they
        // count for the drop and not for the press.
        mouse.hold (keys);
        mouse.moveTo (to, { 220, to.getHeight() / 2 });
        mouse.release();
        mouse.hold (0);
        wait (200);
    }

    // The one instance for the whole program, so what a test does here is also what the browser
    // gets to see.
    jPresetManager& store = jPresetManager::getInstance();
};
} // namespace

TEST_F (Browser, LoadsSavesAndCreates)
{
    // The effect is there when both presets are saved and is cleared afterwards, so its return
    // shows that a preset was loaded.
    add ("Verdell", jEngineGUI::stomps);
    const auto bank = makeBank ("Mine", { "One", "Two" });
    getEngine().clearEverythingRelatedToPreset();
    openBrowser();
    unfold ("Mine");

    mouse.doubleClick (getPreset ("Two"));
    EXPECT_EQ (list (jEngineGUI::stomps), "Verdell");
    EXPECT_EQ (getEngine().getCurrentPresetIds().bank, bank);

    press ("Save as new preset");
    ASSERT_TRUE (waitUntil ([&] { return findNameEditor() != nullptr; }));
    type ("Three");
    editor->getPeer()->handleKeyPress (juce::KeyPress::returnKey, 0); // one too many makes no further preset
    wait (50);
    EXPECT_EQ (listPresets (bank), "Three, One, Two");
    // Only the beginning is compared, as a mark and the origin may follow the name.
    EXPECT_TRUE (getEngine().getPresetNameWithModifiedMark().startsWith ("Three"));

    press ("Create new bank");
    ASSERT_TRUE (waitUntil ([&] { return findNameEditor() != nullptr; }));
    type ("Lead sounds");
    // Throws if the bank isn't listed, so the call is a check in itself.
    getBank ("Lead sounds");
    EXPECT_EQ (store.getBanks().back().getName(), "Lead sounds");
}

TEST_F (Browser, SavesARigOfTheFactoryAsThePlayersOwn)
{
    // The constructor has deleted every writable bank, so the first one left is taken as the
    // factory's.
    const auto factory = store.getBanks().front();
    getEngine().loadPreset ({ factory.getId(), factory.presets.front().id });
    openBrowser();
    auto& field = *findAll<juce::TextEditor> (findAll<PresetSearchComponent>().front()).front();
    mouse.click (field);
    // The browser is closed with a search that matches nothing, so that saving afterwards has to
    // work although nothing was listed last.
    type ("nothing is called so");
    findDialog()->closeDone();
    // Leaves no bank that could take the preset, so saving has to come up with a writable one, as
    // checked at the end.
    for (const auto& bank : store.getBanks())
        if (bank.writable)
            store.deleteBank (bank.path);

    mouse.click (getTitleControl ("savecurrentpreset"));
    // Saving opens the browser here instead of writing, since what plays belongs to a factory
    // bank.
    ASSERT_TRUE (waitUntil ([this] { return findDialog<presetmanagerPRESETS>() != nullptr; }));
    wait (100);
    press ("Save as new preset");
    ASSERT_TRUE (waitUntil ([&] { return findNameEditor() != nullptr; }));
    type ("Mine");
    ASSERT_TRUE (store.getBanks().back().writable);
    EXPECT_EQ (listPresets (store.getBanks().back().getId()), "Mine");
    EXPECT_TRUE (door->heard.isEmpty());
}

TEST_F (Browser, ABankUnfoldsAndItsNameOpensOnTime)
{
    makeBank ("Mine", { "One" });
    getEngine().clearEverythingRelatedToPreset();
    openBrowser();
    mouse.click (getBank ("Mine"));
    getPreset ("One");
    // Long enough for the next click to count as a new one, which folds the bank again, and not as
    // the second half of a double click.
    wait (700);
    mouse.click (getBank ("Mine"));
    EXPECT_TRUE (waitUntil ([this] { return findStrip<presetstrip> ("presetname", "One") == nullptr; }));

    // Only its name opens at a slow second click.
    for (const int pause : { 700, 0 })
    {
        // The bank is folded at this point. The first click on its name unfolds it; the second,
        // 700 ms later, opens the name and doesn't fold it. No pause is needed after that, as the
        // wait below follows.
        auto& bank = getBank ("Mine");
        mouse.moveTo (bank, bank.findControl ("bankname")->getPosition().translated (10, 5));
        mouse.press();
        mouse.release();
        wait (pause);
    }
    EXPECT_TRUE (waitUntil ([this] { return findNameEditor() != nullptr; }));
    getPreset ("One"); // is still listed
}

TEST_F (Browser, ADoubleClickLoadsNoPresetThatComesBelowItsBank)
{
    // Enough presets to fill the space below the head, so that a row can come to lie under the
    // mouse when the bank unfolds.
    makeBank ("Mine", juce::StringArray::fromTokens ("1 2 3 4 5 6 7 8 9 10 11 12", false));
    getEngine().clearEverythingRelatedToPreset();
    openBrowser();
    auto& head = getBank ("Mine");
    // Scales the place with the width of the head: 510 at a width of 598, 1020 at twice that.
    mouse.moveTo (head, { 510 * head.getWidth() / 598, 20 }); // where presets have their triangle
    const auto isUnderMouse = [] (const presetstrip& row)
    { return row.getScreenBounds().contains (juce::Desktop::getMousePosition()); };
    ASSERT_TRUE (mouse.clickAgainWhen ([&] { return findComponent<presetstrip> (isUnderMouse) != nullptr; }))
        << "nothing to be hit";
    const auto isLoaded = [this] { return getEngine().getCurrentPresetIds().preset.isNotEmpty(); };
    EXPECT_FALSE (isLoaded());

    catchSecondClick (*editor); // for as long as usual
    // Each round clicks once and then looks whether a preset is loaded, so the protection may last
    // for some rounds but has to end.
    EXPECT_TRUE (waitUntil ([&] { return mouse.click(), isLoaded(); })) << "a later one is meant";
}

TEST_F (Browser, TellsADoubleClickFromASecondOneOnTime)
{
    add ("Verdell", jEngineGUI::stomps);
    makeBank ("Mine", { "One" });
    getEngine().clearEverythingRelatedToPreset();
    openBrowser();
    unfold ("Mine");

    // The strip is looked up before each click. The last pause gives a late reaction, such as the
    // name opening, time to show before the test checks that it didn't happen.
    const auto clickTwice = [&] (int pause)
    {
        mouse.click (getPreset ("One"));
        wait (pause);
        mouse.click (getPreset ("One"));
        wait (800);
    };
    // Three pauses, three meanings: after 2500 ms the second click is unrelated to the first,
    // after 700 ms it opens the name, and after 250 ms it loads the preset.
    clickTwice (2500);
    EXPECT_EQ (findNameEditor(), nullptr);
    EXPECT_EQ (list (jEngineGUI::stomps), "");

    // Keeps the first click of the next pair apart from the last one of this pair.
    wait (1500);
    clickTwice (700);
    ASSERT_TRUE (waitUntil ([&] { return findNameEditor() != nullptr; }));
    // Escape has to drop the text, so the preset is still called One afterwards.
    type ("Nonsense", juce::KeyPress::escapeKey);
    EXPECT_EQ (findNameEditor(), nullptr);
    getPreset ("One");

    wait (1500);
    clickTwice (250);
    EXPECT_EQ (findNameEditor(), nullptr);
    EXPECT_EQ (list (jEngineGUI::stomps), "Verdell");
}

TEST_F (Browser, CarriesPresetsWithinAndBetweenBanks)
{
    const auto first = makeBank ("First", { "A", "B", "C" }), second = makeBank ("Second", { "X" });
    openBrowser();
    unfold ("First");

    // A preset dropped on another takes its place, and the other moves down; one dropped on the
    // head of a bank goes to its end, as the next step shows.
    drag (getPreset ("C"), getPreset ("A"));
    EXPECT_EQ (listPresets (first), "C, A, B");

    drag (getPreset ("A"), getBank ("Second"));
    EXPECT_EQ (listPresets (first), "C, B");
    EXPECT_EQ (listPresets (second), "X, A");

    // With Ctrl the preset is copied, so it stays in the first bank.
    drag (getPreset ("B"), getBank ("Second"), juce::ModifierKeys::ctrlModifier);
    EXPECT_EQ (listPresets (first), "C, B");
    EXPECT_EQ (listPresets (second), "X, A, B");
    // Both banks end with B now. The copy needs an id of its own, or the two couldn't be told
    // apart.
    EXPECT_NE (store.getPresets (first).back().id, store.getPresets (second).back().id);

    drag (getPreset ("B"), getBank ("First")); // where it is already
    drag (getPreset ("B"), getPreset ("B"));
    EXPECT_EQ (listPresets (first), "C, B");
    EXPECT_TRUE (door->heard.isEmpty());
}

TEST_F (Browser, WhatPlaysMayMoveToAnotherBank)
{
    makeBank ("First", { "A", "B" });
    const auto second = makeBank ("Second", { "X" });
    openBrowser();
    unfold ("First");
    mouse.doubleClick (getPreset ("A"));
    // Changes the rig after loading, which puts the asterisk behind the name below. The move must
    // not lose this change or its mark.
    getEngine().setValue ("chain_mix", 0.1, true, true);

    drag (getPreset ("A"), getBank ("Second"));
    EXPECT_EQ (getEngine().getPresetNameWithModifiedMark(), "A *^The preset originates from the bank:\nSecond");
    // The browser has to follow too, otherwise it would go on looking for the playing preset in
    // the first bank.
    EXPECT_EQ (findAll<bankbackgroundpanel>().front()->getPlaying().bank, second);
    findDialog()->closeDone();

    EXPECT_EQ (getEngine().getCurrentPresetTitle(), "\"A\" (Bank: \"Second\")");
    // Saving must reach the preset in its new bank. A second A there would show that it was added
    // and not overwritten.
    ASSERT_TRUE (getEngine().saveOverCurrentPreset());
    EXPECT_EQ (listPresets (second), "X, A");
    EXPECT_TRUE (waitUntil ([this] { return getTitleControl ("PRESETSTEP").isEnabled(); }));
    // A is at index 1 of the second bank, so one step back leads to X at index 0. In the old bank
    // there would be no such neighbour.
    getEngine().loadNeighbourPreset (-1);
    EXPECT_EQ (getEngine().getCurrentPresetIds().preset, store.getPresetIdAt (second, 0));
}

TEST_F (Browser, ShowsWhatOtherWindowsHaveDone)
{
    const auto old = makeBank ("Old", { "A" });
    openBrowser();
    findDialog()->closeDone();
    // The store is changed directly, past the browser, just as another window would do it. This
    // happens first while the browser is closed and later while it is open.
    const auto created = makeBank ("New", { "B" });
    store.deleteBank (store.findBank (old)->path);
    openDialog<presetmanagerPRESETS> ("presetmanager");
    getBank ("New");
    EXPECT_EQ (findStrip<bankstrip> ("bankname", "Old"), nullptr);

    unfold ("New");
    // From here on the browser stays open and has to notice each change by itself, hence the
    // waiting.
    const auto third = makeBank ("Third", {});
    ASSERT_TRUE (waitUntil ([this] { return findStrip<bankstrip> ("bankname", "Third") != nullptr; }));
    getPreset ("B"); // its bank is still unfolded
    store.renameBank (*store.findBank (third), "Last");
    EXPECT_TRUE (waitUntil ([this] { return findStrip<bankstrip> ("bankname", "Last") != nullptr; }));
    auto renamed = store.getPresets (created).front();
    store.setPresetName (renamed, "C");
    getPreset ("C");
}

TEST_F (Browser, StaysAsThePlayerLeftItWhileOthersChangeTheBanks)
{
    // Sixteen presets make the content higher than the view, which the scrolling further down
    // needs.
    const auto mine =
        makeBank ("Mine", juce::StringArray::fromTokens ("1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16", false));
    openBrowser();
    unfold ("Mine");
    auto& view = *getPreset ("1").findParentComponentOfClass<juce::Viewport>();
    // Both references are used across all the changes below, so the list has to be updated within
    // the same content component.
    const auto& content = *view.getViewedComponent();

    // A name that is half written when the player looks at another window
    int height = content.getHeight();
    getPreset ("1").startRename();
    ASSERT_TRUE (waitUntil ([this] { return findNameEditor() != nullptr; }));
    type ("So", juce::KeyPress::rightKey);
    editor->getPeer()->handleFocusLoss();
    store.createBank ("Other");
    // Time enough for the browser to notice the new bank. If it rebuilt the list now, the
    // half-written name would be lost.
    wait (1500);
    editor->getPeer()->handleFocusGain();
    // Completes So to Solo, which works only if the field and its text are still there.
    type ("lo");
    EXPECT_EQ (store.getPresets (mine).front().getName(), "Solo");
    ASSERT_TRUE (waitUntil ([&] { return content.getHeight() > height; })) << "the new bank isn't listed";

    mouse.moveTo (getPreset ("Solo"));
    mouse.click (*getPreset ("Solo").findControl ("unfold"));
    ASSERT_TRUE (waitUntil ([this] { return !findAll<preset_metainfo>().empty(); }));
    height = content.getHeight();
    // Scrolls to the very end. When the list grows, the view must stay at this position, although
    // the new end lies further down.
    view.setViewPosition (0, height - view.getHeight());
    store.createBank ("Another");
    ASSERT_TRUE (waitUntil ([&] { return content.getHeight() > height; }));
    EXPECT_EQ (view.getViewPositionY(), height - view.getHeight());
    EXPECT_EQ (findAll<preset_metainfo>().size(), 1u);
}

TEST_F (Browser, AHeadThatFloatsOverItsPresetsTakesWhatIsDroppedOnIt)
{
    const auto upper = makeBank ("Upper", { "A", "B", "C", "D" });
    makeBank ("Lower", juce::StringArray::fromTokens ("1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16", false));
    openBrowser();
    unfold ("Upper");
    unfold ("Lower");
    auto& view = *getBank ("Upper").findParentComponentOfClass<juce::Viewport>();
    // Scrolls three rows past the top of the upper bank, so that its head would be out of view if
    // it didn't float.
    view.setViewPosition (0, getBank ("Upper").getParentComponent()->getY() + 3 * getPreset ("A").getHeight());
    // Makes sure of the situation to be tested: the head has left its place above the first preset
    // and covers some of the rows.
    ASSERT_GT (getBank ("Upper").getY(), getPreset ("A").getY());
    // The head takes the drop, not the row beneath it, so the preset goes to the end of the bank
    // and not between its presets.
    drag (getPreset ("1"), getBank ("Upper"));
    EXPECT_EQ (listPresets (upper), "A, B, C, D, 1");
}

TEST_F (Browser, KeepsWhatWasWrittenAboutAPreset)
{
    const auto bank = makeBank ("Mine", { "One", "Two" });
    openBrowser();
    unfold ("Mine");
    // Returns the text field about the preset that is unfolded. It waits, as the field appears
    // some time after the click, and throws if it never comes.
    const auto getInfo = [&]() -> jTextEditor&
    {
        if (!waitUntil ([&] { return !findAll<preset_metainfo>().empty(); }))
            throw std::runtime_error ("nothing more is told");
        return *findAll<jTextEditor> (findAll<preset_metainfo>().front()).front();
    };

    mouse.moveTo (getPreset ("One"));
    mouse.click (*getPreset ("One").findControl ("unfold"));
    mouse.click (getInfo());
    // The right arrow leaves the text unfinished, so exporting has to store it first.
    type ("For the intro", juce::KeyPress::rightKey);
    mouse.click (*getPreset ("One").findControl ("export_preset")); // which takes it along
    EXPECT_TRUE (
        waitUntil ([&] { return store.getPresetDescription (store.getPresets (bank).front()) == "For the intro"; }));
    press ("Cancel");
    wait (100);

    // Sets the text without a key that finishes it. Both this text and the new name are pending
    // when the browser closes, and neither may overwrite the other.
    getInfo().setText ("For the solo");
    getPreset ("One").startRename(); // rename it while the text isn't stored
    ASSERT_TRUE (waitUntil ([&] { return findNameEditor() != nullptr; }));
    type ("Solo");
    findDialog()->closeDone();
    close();
    EXPECT_EQ (store.getPresets (bank).front().getName(), "Solo");
    EXPECT_EQ (store.getPresetDescription (store.getPresets (bank).front()), "For the solo");

    // Nothing is written about a preset that has gone.
    openBrowser();
    unfold ("Mine");
    mouse.moveTo (getPreset ("Two"));
    mouse.click (*getPreset ("Two").findControl ("unfold"));
    getInfo().setText ("Too late");
    // Two is deleted past the browser while its text still waits to be stored. Closing must
    // neither bring it back nor complain to the player.
    store.deletePreset ({ bank, store.getPresets (bank).back().id });
    close();
    EXPECT_EQ (listPresets (bank), "Solo");
    EXPECT_TRUE (door->heard.isEmpty());
}

TEST_F (Browser, KeepsTheNameThatIsBeingWritten)
{
    // Leaves the name unfinished, so that each of the three ways to leave the browser has to store
    // it: its button, a click beside it, and the end of the editor.
    const auto write = [this] (const juce::String& text)
    {
        ASSERT_TRUE (waitUntil ([&] { return findNameEditor() != nullptr; }));
        type (text, juce::KeyPress::rightKey);
    };
    const auto bank = makeBank ("Mine", {});
    openBrowser();
    unfold ("Mine");
    mouse.moveTo (getButton ("Save as new preset"));
    // As those do who double-click everything.
    ASSERT_TRUE (mouse.clickAgainWhen ([&] { return findNameEditor() != nullptr; }));
    write ("Solo");
    press ("Close");
    EXPECT_EQ (listPresets (bank), "Solo");
    EXPECT_TRUE (getEngine().getPresetNameWithModifiedMark().startsWith ("Solo"));

    wait (600);
    openDialog<presetmanagerPRESETS> ("presetmanager");
    press ("Create new bank");
    write ("Lead");
    mouse.moveTo (*editor, { 5, 5 }); // beside the browser
    mouse.press();
    mouse.release();
    ASSERT_EQ (findDialog(), nullptr);
    EXPECT_EQ (store.getBanks().back().getName(), "Lead");

    wait (600);
    openDialog<presetmanagerPRESETS> ("presetmanager");
    press ("Create new bank");
    write ("Rhythm");
    close(); // as the program or the host does when it ends
    EXPECT_EQ (store.getBanks().back().getName(), "Rhythm");
    EXPECT_TRUE (door->heard.isEmpty());
}

TEST_F (Browser, ImportsTellWhenTheyHaveEnded)
{
    const auto bank = makeBank ("Mine", { "One" });
    const juce::TemporaryFile file (".korbank.sa");
    getEngine().exportBank (bank, file.getFile());
    const auto import = [&]
    {
        // Stays at -1 until the import reports, then becomes 0 or 1. That tells a failed import
        // from one that never ends.
        int result = -1;
        getEngine().importBank (file.getFile(), [&] (bool isImported) { result = isImported; });
        EXPECT_TRUE (waitUntil ([&] { return result >= 0; }));
        return result == 1;
    };
    // The first import meets no bank of that kind. The second one does, so a question comes up
    // that needs the answer set below.
    store.deleteBank (store.findBank (bank)->path);
    EXPECT_TRUE (import());
    EXPECT_EQ (listPresets (bank), "One");
    door->answer = [] (const UserQuestion&) { return 1; }; // replaces it
    EXPECT_TRUE (import());
    // A file that can't be read has to report its end as well, with false.
    file.getFile().replaceWithText ("damaged");
    EXPECT_FALSE (import());
}

TEST_F (Browser, ShowsThePresetThatWasImported)
{
    const auto bank = makeBank ("Mine", { "1", "2", "3", "4", "5", "6", "7", "8", "9", "10", "11", "12", "13", "14" });
    const juce::TemporaryFile file (".korpreset.sa");
    // A copy of the list, against which the imported preset is found later.
    const auto before = store.getPresets (bank);
    getEngine().exportPreset ({ bank, before.front().id }, file.getFile());
    openBrowser();
    unfold ("Mine");
    door->answer = [] (const UserQuestion&) { return 1; }; // keeps both
    press ("Import preset");
    chooseFile (file.getFile());
    ASSERT_TRUE (waitUntil ([&] { return store.getPresets (bank).size() > before.size(); }));
    wait (100);
    juce::String name;
    // The new preset is recognised by its id, since its name may equal an old one or have been
    // changed on import.
    for (const auto& preset : store.getPresets (bank))
        if (std::none_of (before.begin(), before.end(), [&preset] (const auto& old) { return old.id == preset.id; }))
            name = preset.getName();
    const auto& imported = getPreset (name);
    const auto& view = *imported.findParentComponentOfClass<juce::Viewport>();
    // Getting listed isn't enough: with this many presets the list must have scrolled until the
    // whole strip is in view.
    EXPECT_TRUE (view.getLocalBounds().contains (view.getLocalArea (&imported, imported.getLocalBounds())));
}

TEST_F (Browser, PresetsOfAnyNameCanBeExportedAsSuggested)
{
    // Names that make awkward file names: one means the parent folder, one would give a hidden
    // file, and one is empty.
    const juce::StringArray names{ "~Ambient~", "..", ".Hidden", "" };
    const auto bank = makeBank ("Mine", names);
    openBrowser();
    unfold ("Mine");
    for (const auto& name : names)
    {
        mouse.click (*getPreset (name.isEmpty() ? "Unnamed preset" : name).findControl ("export_preset"));
        const auto find = [] { return findComponent<juce::FileBrowserComponent> ([] (auto&) { return true; }); };
        ASSERT_TRUE (waitUntil ([&] { return find() != nullptr; }));
        const auto suggested = find()->getSelectedFile (0);
        // A name such as ".." taken as it is would lead out of the folder.
        EXPECT_EQ (suggested.getParentDirectory(), getDocumentsFolder()) << name;
        EXPECT_FALSE (suggested.isHidden()) << name;
        // The press of this class hides that of the fixture, so it has to be named in full.
        EditorFixture::press ("Cancel");

        // Only provides an unused name. A folder is made of it, which has to be deleted with its
        // content at the end of the round.
        const juce::TemporaryFile folder;
        const auto file = folder.getFile().getChildFile (suggested.getFileName() + ".korpreset.sa");
        folder.getFile().createDirectory();
        const auto id = store.getPresetIdAt (bank, names.indexOf (name));
        store.exportPreset ({ bank, id }, file);
        // The archive keeps the preset under its id, so the name can't do harm inside it.
        EXPECT_EQ (jSimpleArchive (file.getFullPathName()).getTopLevelFolders()[0], id) << name;
        folder.getFile().deleteRecursively();
    }
}

TEST_F (Browser, ABankThatComesBackBringsTheNameOfWhatPlays)
{
    // The preset saved here is also the one that plays, and it goes on playing when its bank is
    // deleted.
    const auto bank = makeBank ("Mine", { "One" });
    const juce::TemporaryFile file (".korbank.sa");
    getEngine().exportBank (bank, file.getFile());
    store.deleteBank (store.findBank (bank)->path);
    getEngine().describePresetOrigin();
    openBrowser();
    press ("Import bank");
    chooseFile (file.getFile());
    EXPECT_TRUE (waitUntil ([this] { return getEngine().getPresetNameWithModifiedMark().startsWith ("One"); }));
}

TEST_F (Browser, OpensAsBeforeOnceTheDataFolderIsBack)
{
    makeBank ("Mine", { "One" });
    open();
    const auto folder = getDataFolder(), away = folder.getSiblingFile (folder.getFileName() + " away");
    ASSERT_TRUE (folder.moveFileTo (away));
    mouse.click (getTitleControl ("presetmanager"));
    wait (100);
    // The folder is put back before anything is checked, so a failed expectation doesn't leave it
    // moved for the tests that follow.
    ASSERT_TRUE (away.moveFileTo (folder));
    EXPECT_EQ (findDialog(), nullptr) << "it would be empty";
    EXPECT_EQ (door->heard.size(), 1);

    openDialog<presetmanagerPRESETS> ("presetmanager");
    getBank ("Mine");
}

TEST_F (Browser, FindsWhatItIsAskedFor)
{
    const auto bank = makeBank ("Mine", { "One", "Two" });
    makeBank ("Others", { "Three" });
    auto two = store.getPresets (bank).back();
    ASSERT_TRUE (store.setPresetDescription (two, "For the zebra song"));
    openBrowser();

    auto& field = *findAll<juce::TextEditor> (findAll<PresetSearchComponent>().front()).front();
    mouse.click (field);
    // Neither name contains the word, so it has to be found in the description, and regardless of
    // capitals.
    type ("ZEBRA"); // no preset of the factory is for that
    getPreset ("Two");
    // The hit is listed although its bank was never unfolded.
    EXPECT_EQ (findAll<presetstrip>().size(), 1u);
    EXPECT_EQ (findStrip<bankstrip> ("bankname", "Others"), nullptr);

    // The button in the search field ends the search: all banks are back, and folded as before.
    mouse.click (*findAll<juce::DrawableButton> (findAll<PresetSearchComponent>().front()).front());
    getBank ("Others");
    EXPECT_TRUE (findAll<presetstrip>().empty());
}

TEST_F (Browser, DeletesOnlyAfterAsking)
{
    const auto bank = makeBank ("Mine", { "One", "Two" });
    openBrowser();
    unfold ("Mine");
    // Clicks the strip only once and doesn't touch it after the answer, since it may be gone by
    // then.
    const auto tryToDelete = [&] (jControlPanel& strip, const char* answer)
    {
        mouse.click (*strip.findControl ("delete"));
        wait (300);
        press (answer);
        wait (100);
    };
    tryToDelete (getPreset ("One"), "Cancel");
    EXPECT_EQ (listPresets (bank), "One, Two");
    tryToDelete (getPreset ("One"), "Delete");
    EXPECT_EQ (listPresets (bank), "Two");
    EXPECT_EQ (findAll<presetstrip>().size(), 1u);
    // The bank still holds Two, which goes with it.
    tryToDelete (getBank ("Mine"), "Delete");
    EXPECT_FALSE (store.findBank (bank).has_value());
    EXPECT_EQ (findStrip<bankstrip> ("bankname", "Mine"), nullptr);
}

namespace
{
/** Whoever opened a browser, and what he heard. */
struct ListeningOwner : genericlistener
{
    juce::StringArray heard;

    void say (const juce::String& name, const juce::var& a, const juce::var& b, const juce::var& c) override
    {
        // Empty values leave blanks at the end, which are trimmed: a name with no values is logged
        // as the name alone.
        heard.add ((name + " " + a.toString() + " " + b.toString() + " " + c.toString()).trimEnd());
    }
    juce::var ask (const juce::String&, const juce::var& name, const juce::var&, const juce::var&) override
    {
        // Gives 2 as the present routing, a value other than the 0 which the browser sets, so that
        // a test can see it being restored. Other questions get no value.
        return name == juce::var ("global_streaming_routing") ? juce::var (2) : juce::var();
    }
};
} // namespace

TEST_F (Browser, OnlyPicksForWhoeverAsks)
{
    ListeningOwner owner;
    const auto bank = makeBank ("Mine", { "One" });
    const auto preset = store.getPresets (bank).front().id;
    getEngine().clearEverythingRelatedToPreset();
    open();
    new presetmanagerPRESETS (editor.get(), &getEngine(), &owner);
    unfold ("Mine");
    mouse.doubleClick (getPreset ("One"));
    // With an owner, a double click only reports the ids of bank and preset. The engine loads
    // nothing by itself, as the next check shows.
    EXPECT_EQ (owner.heard.joinIntoString (", "), "load preset " + bank + " " + preset);
    EXPECT_EQ (getEngine().getCurrentPresetIds().preset, "");
}

TEST_F (Browser, ListsRecordingsOfLibraries)
{
    const auto folder = getDataFolder().getChildFile ("profiles/input/Old bass");
    const auto put = [&folder] (const char* file, const char* text)
    {
        folder.createDirectory();
        folder.getChildFile (file).replaceWithText (text);
    };
    put ("meta.xml", R"(<library description="A bass with flat strings."/>)");
    // The recordings are empty files, as only their names and the texts beside them matter here.
    put ("slow_pick.opus", "");
    put ("slow_pick.txt", "Near the bridge.");
    put ("fast.wav", "");
    put ("02. Mr. Solo.wav", "");
    getDataFolder().getChildFile ("profiles/input/No library").createDirectory();

    ListeningOwner owner;
    open();
    auto* const browser = new presetmanagerACT (editor.get(), nullptr, &owner, "profiles/input", 0);
    // The folder without any recording isn't listed.
    EXPECT_EQ (findAll<bankstrip>().size(), 1u);
    unfold ("Old bass");
    // Only the last extension is cut off; the other dots belong to the name.
    getPreset ("02. Mr. Solo");
    EXPECT_LT (getPreset ("fast").getY(), getPreset ("slow_pick").getY());

    mouse.moveTo (getPreset ("slow_pick"));
    mouse.click (*getPreset ("slow_pick").findControl ("unfold"));
    ASSERT_TRUE (waitUntil ([&] { return !findAll<preset_metainfo>().empty(); }));
    // Three sources come together: the description of the library, the text file named like the
    // recording, and a sentence drawn from "pick" in the file's name.
    EXPECT_EQ (findAll<jTextEditor>().front()->getText(),
               "A bass with flat strings.\n\nNear the bridge.\n\nPlayed with a pick. ");

    wait (600);
    mouse.doubleClick (getPreset ("fast"));
    browser->closeDone();
    // The order matters: the routing is set to 0 before the recording is handed over, and on
    // closing it goes back to the 2 that the owner gave, followed by an empty path.
    EXPECT_EQ (owner.heard.joinIntoString ("\n"), "jControl global_streaming_routing 0\n"
                                                  "quick compute Old bass fast.wav " +
                                                      folder.getChildFile ("fast.wav").getFullPathName() +
                                                      "\n"
                                                      "jControl global_streaming_routing 2\n"
                                                      "jControl audition_absolute_path");
    // The constructor clears only banks, so these recordings would still be there for later tests.
    getDataFolder().getChildFile ("profiles/input").deleteRecursively();
}

TEST_F (Browser, EachRecordingBrowserMarksItsOwnTarget)
{
    open();
    ListeningOwner owner;
    // Both settings are made before the first browser opens, so one that looked at the wrong
    // setting would mark the wrong file.
    for (const auto& [setting, folder] :
         { std::pair ("pickupprofilefilename", "profiles/input"), { "profilefilename", "profiles/output" } })
        getEngine().setValue (setting, juce::String (folder) + "/Mine/" + setting + ".opus", true, true);
    for (const auto& [setting, folder] :
         { std::pair ("pickupprofilefilename", "profiles/input"), { "profilefilename", "profiles/output" } })
    {
        auto* const browser = new presetmanagerACT (editor.get(), &getEngine(), &owner, folder, -1);
        EXPECT_EQ (findAll<bankbackgroundpanel>().front()->getPlaying().preset, juce::String (setting) + ".opus");
        browser->closeDone();
        // The dialog may take a while to go, and the next round must not find the old one.
        ASSERT_TRUE (waitUntil ([this] { return findDialog() == nullptr; }));
    }
}
