/*
 * Drives lists, file selectors, text editors, the cabinet and picture controls with real files in
 * a temporary shared folder or with entries of the archive. A test opens its markup, then acts as
 * the player with the mouse or sets values as the program would. What the controls report is
 * gathered in panel->heard as NAME=value, so an exact match there also proves that nothing else
 * was said. Menus are compared as one line of text made by describe.
 */
#include "engine/core/optionstore.h"
#include "gui/framework/controls/fields/jcontrolcombofolderwildcard.h"
#include "gui/framework/controls/fields/jcontrolfileselector.h"
#include "gui/framework/controls/fields/jcontroltexteditor.h"
#include "gui/framework/dialogs/actbrowser.h"
#include "gui/framework/dialogs/jpseudomodaldialog.h"
#include "gui/framework/panelfixture.h"

namespace
{
class FieldsTest : public PanelFixture
{
protected:
    FieldsTest()
    {
        shared.createDirectory();
        setSharedFolder (shared);
    }
    ~FieldsTest() override { shared.deleteRecursively(); }

    void write (const juce::String& name, const juce::String& text)
    {
        const auto file = shared.getChildFile (name);
        file.getParentDirectory().createDirectory();
        file.replaceWithText (text);
    }

    template <typename control>
    control& getAs (const juce::String& mapName)
    {
        return dynamic_cast<control&> (get (mapName));
    }

    /** "Hall* [Amps: Clean Lead*] -": a star for what is chosen. */
    static juce::String describe (const juce::PopupMenu& menu)
    {
        juce::StringArray items;
        for (juce::PopupMenu::MenuItemIterator i (menu); i.next();)
        {
            const auto& item = i.getItem();
            // An exclamation mark means that the item can't be chosen. A submenu's own marks stay
            // before its colon, as in [X*: A C*].
            auto text = (item.isSeparator ? "-" : item.text) + (item.isTicked ? "*" : "") + (item.isEnabled ? "" : "!");
            if (item.subMenu != nullptr)
                text = "[" + text + ": " + describe (*item.subMenu) + "]";
            items.add (text);
        }
        return items.joinIntoString (" ");
    }
    static juce::String describe (const ComboBoxWithPopups& box)
    {
        juce::PopupMenu menu;
        box.fillPopupMenu (menu);
        return describe (menu);
    }

    const juce::File shared = juce::File::createTempFile ("shared");
};
} // namespace

TEST_F (FieldsTest, AListGathersItsGroupsAndSaysWhatIsChosen)
{
    open ("<jControlComboBoxText MapName='ROOM' cTopLabel='Hall&#10;&#10;Plate' x='10' y='10'/>");
    auto& box = getAs<jControlComboBoxText> ("ROOM").box;
    EXPECT_EQ (describe (box), "Hall Plate");
    // The blank line between the two takes no number.
    EXPECT_EQ (box.getItems().back().id, 2);
    panel->setValue ("ROOM", "Plate");
    look();
    EXPECT_EQ (describe (box), "Hall Plate*");
    panel->setValue ("ROOM", "Cellar");
    look();
    EXPECT_EQ (box.getText(), "Cellar");

    box.clear();
    EXPECT_EQ (describe (box), "(no choices)!");
    for (const auto& [text, group] : { std::pair{ "A", "X" }, { "B", "" }, { "C", "X" }, { "-separator-", "" } })
        box.addItem (text, group);
    box.addItem ("D", "Y", false);
    box.showText ("C");
    // Groups come first, in the order they were met, then the items without one. C is chosen, so
    // its group X gets a star as well.
    EXPECT_EQ (describe (box), "[X*: A C*] [Y: D!] B -");

    // Numbers follow the order of adding, not that of the menu: A is 1, B is 2.
    box.setSelectedId (2);
    wait (20);
    // The setValue, clear and showText calls above have left nothing here; the choice by number is
    // what gets reported.
    EXPECT_EQ (panel->heard.joinIntoString (" "), "ROOM=B");
}

TEST_F (FieldsTest, AListOfAFolderKeepsItsOrderForThoseWhoStepThroughIt)
{
    write ("amps/Loud.wav", "");
    write ("amps/Clean/meta.xml", "<amp sort='Quiet' description='for Sundays'/>");
    write ("amps/notes.txt", "");
    write ("amps/sort.txt", "Old");
    open ("<jControlComboFolderWildcard MapName='AMP' cTopLabel='/amps' bUseInfo4='1'/>"
          "<jControlComboFolderWildcard MapName='FILE' cTopLabel='amps' cBottomLabel='*.wav' bToggle='0' y='30'/>"
          "<jControlComboFolderWildcard MapName='OUTSIDE' cTopLabel='../' bUseInfo4='1' y='60'/>");
    // The folder Clean goes under the sort name in its meta.xml, files lose their extensions, and
    // sort.txt is left out though it lies beside them.
    EXPECT_EQ (describe (getAs<jControlComboBoxText> ("AMP").box), "[Quiet: Clean] Loud notes");
    EXPECT_EQ (getAs<jControlComboBoxText> ("AMP").box.getItems()[0].remark, "for Sundays");
    EXPECT_EQ (describe (getAs<jControlComboBoxText> ("FILE").box), "Loud.wav");
    EXPECT_EQ (describe (getAs<jControlComboBoxText> ("OUTSIDE").box), "(no choices)!");

    const auto order = shared.getChildFile ("amps/sort.txt");
    // Opening the list has replaced Old with the order of the menu, one name a line.
    EXPECT_EQ (order.loadFileAsString(), "Clean\r\nLoud\r\nnotes");
    const juce::Time longAgo (2020, 1, 1, 0, 0);
    // An old date shows whether reloading writes: with an unchanged order the file must stay
    // untouched.
    order.setLastModificationTime (longAgo);
    panel->reloadControl ("AMP");
    EXPECT_EQ (order.getLastModificationTime(), longAgo);
}

TEST_F (FieldsTest, AListOfProfilesShowsThoseMadeMeanwhileAndKeepsTheChoice)
{
    write ("profiles/Bass.actprofile", "");
    open ("<jControlComboFolderWildcard MapName='P' cTopLabel='profiles' cBottomLabel='*.actprofile' x='10' y='10'/>");
    panel->setValue ("P", "Bass");
    look();
    // Written after the list was made, so it can be in the menu only if the folder is read again.
    write ("profiles/Axe.actprofile", "");
    auto& box = getAs<jControlComboBoxText> ("P").box;
    mouse.click (box);
    EXPECT_TRUE (waitUntil ([] { return juce::Component::getCurrentlyModalComponent() != nullptr; }));
    EXPECT_EQ (describe (box), "Axe Bass*");
    juce::PopupMenu::dismissAllActiveMenus();
    EXPECT_TRUE (waitUntil ([] { return juce::Component::getCurrentlyModalComponent() == nullptr; }));
    EXPECT_EQ (box.getText(), "Bass");
    EXPECT_TRUE (panel->heard.isEmpty());
}

TEST_F (FieldsTest, TheMicrophoneStandsWhereThePlayerPutsIt)
{
    write ("composite ir/cabs/Box/meta.xml",
           "<cabinet><recording number='0' pos='30, 70'/><recording number='1' "
           "pos='50, 50' distance='2'/><recording number='2' percent_x='90'/></cabinet>");
    addPicture ("generic_speaker_cone.png", 100, 50);
    open ("<jControlCab MapName='CAB' MapName2nd='PLACE' cTopLabel='/' bUseInfo2='1' x='100' y='100' cx='200' "
          "cy='200'/>");
    panel->values = { { "CAB", "Box" }, { "PLACE", 1 } };
    panel->refreshControls();
    look();

    auto& cabinet = get ("CAB");
    // 60 of 200 is 30 % across and 70 of 100 is 70 % down, the place of recording 0.
    mouse.moveTo (cabinet, { 60, 50 + 70 }); // the picture is 200 x 100, in the middle
    mouse.press();
    mouse.release();
    EXPECT_EQ (panel->heard.joinIntoString (" "), "PLACE=0");
    // 52 % across is 4 pixels beside recording 1 at 50, 50, which is near enough. At 120 it is 20
    // pixels away, so the bubble goes and a click reports nothing.
    mouse.moveTo (cabinet, { 104, 100 });
    wait (50);
    EXPECT_NE (getBubble(), nullptr); // tells of the place
    mouse.moveTo (cabinet, { 120, 100 });
    EXPECT_EQ (getBubble(), nullptr);
    mouse.press();
    mouse.release();
    EXPECT_EQ (panel->heard.size(), 1);
}

TEST_F (FieldsTest, AFileSelectorPassesOnWhatItsBrowserSays)
{
    open ("<jControlFileSelector MapName='FILE' cTopLabel='sounds' x='10' y='10' cx='30' cy='30'/>"
          "<jControlFileSelector MapName='ACT' bUseInfo3='1' iEnforceGSR='2' x='50' y='10' cx='30' cy='30'/>");
    auto& selector = getAs<jControlFileSelector> ("FILE");
    mouse.click (selector);
    EXPECT_TRUE (isAnyPseudoModalDialogOpen());
    // done leaves nothing in heard, audition_gain goes on under its own name with its first value,
    // and file passes its last one under the control's MapName.
    selector.say ("done", {}, {}, {});
    selector.say ("audition_gain", 3, {}, {});
    selector.say ("file", "a.wav", "/sounds/a.wav", "sounds/a.wav");
    EXPECT_EQ (panel->heard.joinIntoString (" "), "audition_gain=3 FILE=sounds/a.wav");
    EXPECT_EQ (selector.ask ("file", {}, {}, {}).toString(), "sounds/a.wav");
    EXPECT_TRUE (waitUntil ([] { return !isAnyPseudoModalDialogOpen(); }));

    // The control may go before its browser does.
    jpseudomodaldialog* browser = nullptr;
    // The lambda refers to locals of this test, so it has to be taken out again at the end.
    setActBrowserOpener (
        [&] (const ActBrowserRequest& request)
        {
            EXPECT_EQ (request.routing, 2);
            return browser = new jpseudomodaldialog (request.host, request.listener, &archive, "ACT Browser");
        });
    mouse.click (get ("ACT"));
    ASSERT_NE (browser, nullptr);
    panel->heard.clear();
    // The browser now outlives the control it would report to. Its message must reach nobody, and
    // it still has to close.
    panel->deleteControl ("ACT");
    browser->tellListener ("file", "b", "b", "b");
    EXPECT_TRUE (waitUntil ([] { return !isAnyPseudoModalDialogOpen(); }));
    EXPECT_TRUE (panel->heard.isEmpty());
    setActBrowserOpener ({});
}

TEST_F (FieldsTest, ATextIsReadOrWritten)
{
    archive.add ("story.txt", juce::String ("Once"));
    open ("<jControlTextEditor MapName='STORY' cTopLabel='story.txt' cx='100' cy='50'/>"
          "<jControlTextEditor MapName='NOTES' cBottomLabel='Old' bUseInfo1='0' x='0' y='60' cx='100' cy='50'/>");
    EXPECT_EQ (panel->getValue ("STORY").toString(), "Once");
    EXPECT_TRUE (get ("STORY").isDisplayOnly());
    auto* editor = dynamic_cast<juce::TextEditor*> (get ("NOTES").getChildComponent (0));
    ASSERT_NE (editor, nullptr);
    editor->setText ("New");
    // The editor tells of a new text through the message loop, so the loop has to run before the
    // value is there.
    wait (20);
    EXPECT_EQ (panel->getValue ("NOTES").toString(), "New");
    EXPECT_TRUE (panel->heard.isEmpty());
}

TEST_F (FieldsTest, AnEditorKeepsTheKeyboardOnTheDesktop)
{
    // The field takes this setting while it is built: it is off again before the clicks, yet the
    // editor still leaves for the desktop. Switching it back at once keeps it away from other
    // tests.
    setRetainTextEditorFocus (true);
    open ("<jControlTextEditor MapName='NOTES' bUseInfo1='0' x='20' y='60' cx='100' cy='50'/>");
    setRetainTextEditorFocus (false);
    auto& field = get ("NOTES");
    // Turns null when the editor is deleted, which the last check needs; a plain pointer would
    // dangle.
    const juce::Component::SafePointer<juce::Component> editor (field.getChildComponent (0));
    const auto place = editor->getScreenBounds();

    mouse.click (field);
    EXPECT_TRUE (waitUntil ([&] { return editor->isOnDesktop(); }));
    EXPECT_EQ (editor->getScreenBounds(), place);
    wait (50);
    EXPECT_TRUE (editor->hasKeyboardFocus (true));

    // The host takes the keyboard. (A screen without a window manager doesn't always pass that on.)
    editor->getPeer()->handleFocusLoss();
    EXPECT_EQ (editor->getParentComponent(), &field);
    EXPECT_EQ (editor->getBounds(), field.getLocalBounds());

    mouse.click (field);
    EXPECT_TRUE (waitUntil ([&] { return editor->isOnDesktop(); }));
    // While on the desktop the editor is no child of the field, so it must be deleted along with
    // the field all the same.
    panel->deleteControl ("NOTES");
    EXPECT_EQ (editor, nullptr);
}

TEST_F (FieldsTest, AMenuButtonSaysOneClick)
{
    open ("<jControlDropDown MapName='MENU' x='10' y='10'/>");
    mouse.doubleClick (get ("MENU"));
    // Nothing is said at once, and the two clicks end up as a single message.
    EXPECT_TRUE (panel->heard.isEmpty());
    EXPECT_TRUE (waitUntil ([this] { return !panel->heard.isEmpty(); }));
    wait (100); // a second one would come now
    EXPECT_EQ (panel->heard.joinIntoString (" "), "MENU=0");
}

TEST_F (FieldsTest, PicturesComeAndGoWithTheirValues)
{
    addPicture ("dot.png", 10, 10);
    addPicture ("wide.png", 50, 20);
    // The dot leaves after 50 ms without fading; the second slide then stays for 100 s.
    archive.add ("slides.xml", juce::String ("<slideshow><slide filename='dot' display_ms='50' fade_away_ms='0'/>"
                                             "<slide filename='wide' display_ms='100000'/></slideshow>"));
    open ("<jControlDecal MapName='A' bg='dot' iCondition1='3'/>"
          "<jControlDecal MapName='B' bg='dot' cTopLabel='x / 10' x='20'/>"
          "<jControlSlideshow bg='slides.xml' y='20'/>",
          "cx='100' cy='100' col='ff000000'");
    panel->values = { { "A", 3 }, { "B", 5.0 } };
    const auto getBrightness = [this] (int x, int y) { return look().getPixelAt (x, y).getBrightness(); };
    EXPECT_TRUE (waitUntil ([&] { return getBrightness (5, 5) == 1.0f; }));
    EXPECT_TRUE (waitUntil ([&] { return std::abs (getBrightness (25, 5) - 0.5f) < 0.02f; }));
    // Pixel (45, 15) of the slideshow lies outside the 10 x 10 dot but inside the 50 x 20 slide,
    // so light there proves that the second one is up.
    EXPECT_TRUE (waitUntil ([&] { return getBrightness (45, 35) == 1.0f; }));
    panel->values = { { "A", 2 }, { "B", -5.0 } };
    // Brightness is never negative, so a sum of 0 means that both are gone: 2 isn't the wanted 3,
    // and -5 / 10 lies below 0.
    EXPECT_TRUE (waitUntil ([&] { return getBrightness (5, 5) + getBrightness (25, 5) == 0.0f; }));
}
