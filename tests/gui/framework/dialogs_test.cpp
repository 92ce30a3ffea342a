/*
 * Checks the dialogs that live inside the editor's window and the message boxes that stand on
 * their own. A dialog is opened over the fixture's window, left by a button, a click beside it or
 * a call, and then reports to a listener that writes down every word; the tests compare these
 * words and ask whether a dialog is still open. Closing may finish later on the message thread,
 * hence the short waits before looking. The message boxes report through callbacks and show one
 * box at a time.
 */
#include "common/userdoor.h"
#include "gui/framework/control/guiscale.h"
#include "gui/framework/dialogs/coveredareas.h"
#include "gui/framework/dialogs/jcontrolfileselector_expanded.h"
#include "gui/framework/dialogs/messagedialogs.h"
#include "gui/framework/panelfixture.h"

#include <thread>

namespace
{
class DialogTest : public PanelFixture
{
protected:
    /** Writes down what a dialog says, and may act on it. */
    struct Ear : genericlistener
    {
        juce::StringArray heard;
        std::function<void()> onSay;

        void say (const juce::String& name, const juce::var& a, const juce::var& b, const juce::var& c) override
        {
            // Name and values in one line, without the void ones: "jControl" with "yes" becomes
            // "jControl yes".
            auto words = name;
            for (const auto& value : { a, b, c })
                if (!value.isVoid())
                    words << " " << value.toString();
            heard.add (words);
            // Comes last, since it may remove the window from which the dialog is speaking.
            if (onSay)
                onSay();
        }
        juce::var ask (const juce::String&, const juce::var&, const juce::var&, const juce::var&) override
        {
            return {};
        }
    };

    // The dialog belongs to the window's side and deletes itself when it closes, so the reference
    // must not be used after that.
    jpseudomodaldialog& openDialog (const jpseudomodaldialog::Buttons& choices)
    {
        auto* dialog = new jpseudomodaldialog (&window, &listener, nullptr, "Title", choices);
        dialog->centreInParent (200, 100);
        return *dialog;
    }

    // Throws when there is none, so a test can click the result without checking it.
    juce::Button& getButton (const juce::Component& parent, const juce::String& label)
    {
        if (auto* button = findButton (parent, label))
            return *button;
        throw std::runtime_error (label.toStdString() + " isn't there");
    }

    // Goes through the whole tree, since a dialog's buttons lie in components of its own. The text
    // must match exactly.
    static juce::Button* findButton (const juce::Component& parent, const juce::String& label)
    {
        for (auto* child : parent.getChildren())
        {
            auto* button = dynamic_cast<juce::Button*> (child);
            if (button != nullptr && button->getButtonText() == label)
                return button;
            if (auto* inside = findButton (*child, label))
                return inside;
        }
        return nullptr;
    }

    Ear listener;
};
} // namespace

TEST_F (DialogTest, EachWayOutSaysOneResultAndRemovesTheDialog)
{
    open ("");
    using Button = jpseudomodaldialog::Button;
    const std::vector<Button> yesNo = { { "Yes", "yes" }, { "No", "no" } };
    struct WayOut
    {
        std::vector<Button> choices;
        juce::String press, result;
    };
    // Without choices there is a Close button. That one, a single button whatever its value, and a
    // second button named "close" all say just Done. Otherwise the value of the button is said
    // after jControl.
    for (const auto& way :
         { WayOut{ {}, "Close", "Done" }, WayOut{ { { "OK", "fine" } }, "OK", "Done" },
           WayOut{ yesNo, "No", "jControl no" }, WayOut{ { { "Yes", "yes" }, { "close", "no" } }, "close", "Done" } })
    {
        listener.heard.clear();
        openDialog (way.choices);
        EXPECT_TRUE (isAnyPseudoModalDialogOpen());
        mouse.click (getButton (window, way.press));
        wait (20);
        EXPECT_EQ (listener.heard.joinIntoString (", "), way.result);
        EXPECT_FALSE (isAnyPseudoModalDialogOpen());
    }

    listener.heard.clear();
    openDialog (yesNo);
    // This point is outside the box of 200 by 100 in the middle, and a click there counts as
    // closing without an answer.
    mouse.moveTo (window, { 5, 5 }); // the dimmed window
    mouse.press();
    mouse.release();
    EXPECT_EQ (listener.heard.joinIntoString (", "), "Done");
    EXPECT_FALSE (isAnyPseudoModalDialogOpen());
}

TEST_F (DialogTest, AnswersThatPersistKeepItOpen)
{
    open ("");
    // What follows "persist:" is said as a name of its own, without jControl, and the dialog
    // stays. With a second colon in it, nothing is said.
    openDialog ({ { "Reload", "persist:reload" }, { "Odd", "persist:a:b" } });
    mouse.click (getButton (window, "Reload"));
    mouse.click (getButton (window, "Odd"));
    wait (20);
    EXPECT_EQ (listener.heard.joinIntoString (", "), "reload");
    EXPECT_TRUE (isAnyPseudoModalDialogOpen());
}

TEST_F (DialogTest, AnotherThreadClosesItOnce)
{
    open ("");
    auto& dialog = openDialog ({ { "Yes", "yes" }, { "No", "no" } });
    std::thread other (
        [&dialog]
        {
            // Called twice from outside the message thread. Nothing may be heard until the
            // messages run, and then Done just once.
            dialog.closeAsync ({});
            dialog.closeAsync ({});
        });
    other.join();
    EXPECT_TRUE (listener.heard.isEmpty());
    wait (50);
    EXPECT_EQ (listener.heard.joinIntoString (", "), "Done");
    EXPECT_FALSE (isAnyPseudoModalDialogOpen());
}

TEST_F (DialogTest, TheListenerMayRemoveTheWindow)
{
    open ("");
    auto host = std::make_unique<juce::Component>();
    window.addAndMakeVisible (*host);
    host->setBounds (window.getLocalBounds());
    new mindlessQuestionDialog (host.get(), &listener, nullptr, "Really?", "Question", { "Yes", "yes" },
                                { "No", "no" });
    // The host goes in the middle of the dialog's answer, so the dialog can't rely on its parent
    // or itself once it has spoken.
    listener.onSay = [&host] { host.reset(); };
    mouse.click (getButton (window, "Yes"));
    wait (20);
    EXPECT_EQ (listener.heard.joinIntoString (", "), "jControl yes");
    EXPECT_FALSE (isAnyPseudoModalDialogOpen());
}

TEST_F (DialogTest, AKeptDialogIsShownAgain)
{
    open ("");
    jpseudomodaldialog dialog (&window, &listener, nullptr, "Kept", {});
    // Necessary here, because the dialog lives on the stack and must not delete itself.
    dialog.setDeleteOnClose (false);
    dialog.centreInParent (100, 50);
    dialog.closeDone();
    dialog.closeDone(); // is closed
    EXPECT_FALSE (dialog.isShowing());
    // A kept dialog is hidden after closing but still counts as open.
    EXPECT_TRUE (isAnyPseudoModalDialogOpen());
    dialog.reshowAndRefresh();
    EXPECT_TRUE (dialog.isShowing());
    // The second closeDone has said nothing, and neither has showing it again.
    EXPECT_EQ (listener.heard.size(), 1);
}

TEST_F (DialogTest, TakesItsSizeAndHidesWhatLiesBehind)
{
    open ("<control/>", "cx='800' cy='600'");
    setGuiScaling (window, 1.5);
    juce::Component behind, beside;
    window.addAndMakeVisible (behind);
    window.addAndMakeVisible (beside);
    // One component in the middle of the window, where the dialog will be, and one in the corner,
    // where it won't.
    behind.setBounds (390, 290, 20, 20);
    beside.setBounds (0, 0, 20, 20);

    auto* dialog = new jpseudomodaldialog (&window, &listener, nullptr, "Title");
    auto* content = new juce::Slider(); // left to the dialog
    dialog->addAndMakeVisible (content);
    content->setBounds (10, 20, 201, 60);
    // Sizes grow by the scaling of 1.5, so 201 becomes 301.5 and is rounded up to 302. The space
    // at the left and top is repeated at the right and bottom: 15 + 302 + 15 = 332 and 30 + 90 +
    // 30 = 150.
    dialog->fitToContent (true, true);
    EXPECT_EQ (content->getBounds(), juce::Rectangle (15, 30, 302, 90));
    // withPosition sets the corner that counts: the middle of the window less half the size, 234
    // and 225.
    EXPECT_EQ (dialog->getBounds(), juce::Rectangle (334, 225, 332, 150).withPosition (400 - 166, 300 - 75));

    look(); // the panel is known when it was painted
    EXPECT_TRUE (isCoveredByPseudoModalOverlay (behind));
    EXPECT_FALSE (isCoveredByPseudoModalOverlay (beside));
    EXPECT_FALSE (isCoveredByPseudoModalOverlay (*content));
    dialog->closeDone();
    EXPECT_FALSE (isCoveredByPseudoModalOverlay (behind));
}

TEST_F (DialogTest, ADoubleClickOpensItToo)
{
    open ("");
    struct Part : juce::Component
    {
        std::function<void()> whenPressed;
        void mouseDown (const juce::MouseEvent&) override { whenPressed(); }
    } opener;
    // The dialog opens with the first press, so the second click falls on the dimmed window beside
    // its box. There a click normally closes it, but this one belongs to the opening.
    opener.whenPressed = [this] { openDialog ({}); };
    window.addAndMakeVisible (opener);
    opener.setBounds (0, 0, 20, 20);
    mouse.doubleClick (opener);
    EXPECT_TRUE (isAnyPseudoModalDialogOpen());
}

TEST_F (DialogTest, IsNeverLargerThanItsHost)
{
    open ("<control/>", "cx='800' cy='600'");
    setGuiScaling (window, 2);
    // Too tall, too wide, and one that fits the window of 800 by 600 even at double size.
    for (const auto size : { juce::Point (100, 700), juce::Point (1000, 100), juce::Point (100, 100) })
    {
        auto* dialog = new jpseudomodaldialog (&window, &listener, nullptr, "Title");
        dialog->centreInParent (size.x, size.y);
        auto& button = getButton (window, "Close");
        // Goes through any transformation of the dialog, so this is the place of the button as it
        // is seen.
        const auto seen = window.getLocalArea (&button, button.getLocalBounds());
        EXPECT_TRUE (window.getLocalBounds().contains (seen)) << size.toString();
        // Only the square one fits and keeps its size; the others are shrunk until their button
        // lies within the window.
        EXPECT_EQ (seen.getWidth() == button.getWidth(), size.x == size.y) << size.toString();
        mouse.click (button);
        EXPECT_FALSE (isAnyPseudoModalDialogOpen());
    }
}

TEST_F (DialogTest, NoKeyClosesItOrReachesAnythingBehind)
{
    open ("");
    struct Host : juce::KeyListener
    {
        int heard = 0;
        // Counts the key and takes it, so one that gets through to the window shows up in the
        // number.
        bool keyPressed (const juce::KeyPress&, juce::Component*) override { return ++heard > 0; }
    } host;
    window.addKeyListener (&host);
    juce::TextEditor behind, field;
    window.addAndMakeVisible (behind);
    behind.setBounds (0, 0, 50, 20);
    auto& dialog = openDialog ({});
    dialog.addAndMakeVisible (field);
    field.setBounds (0, 0, 50, 20);

    // Sends the keys to the window's peer, the way the system does, so that the focus decides
    // where they go. Each is preceded by a wait for focus changes to settle.
    const auto press = [&] (const char* moment)
    {
        for (const int key :
             { juce::KeyPress::escapeKey, juce::KeyPress::returnKey, juce::KeyPress::spaceKey, (int) 'a' })
        {
            wait (20);
            window.getPeer()->handleKeyPress (key, key == 'a' ? 'a' : 0);
        }
        wait (20);
        EXPECT_EQ (listener.heard.size(), 0) << moment;
        EXPECT_EQ (host.heard, 0) << moment;
        EXPECT_EQ (behind.getText(), "") << moment;
    };
    press ("at first");
    field.grabKeyboardFocus();
    press ("while something is written in it");
    // Space is sent without a character, so "a" is all that is written. Keys do work inside the
    // dialog, and return and escape still don't close it.
    EXPECT_EQ (field.getText(), "a");
    dialog.removeChildComponent (&field);
    // The keyboard is now with a field behind the dialog, and the dialog has to keep the keys from
    // it all the same.
    behind.grabKeyboardFocus();
    press ("after a menu that closed and gave the keyboard back");
    window.setWantsKeyboardFocus (true);
    window.grabKeyboardFocus();
    press ("after the window's menu bar was used");
    // A point in the component around the button but not on it, so the click doesn't close the
    // dialog.
    mouse.moveTo (*getButton (window, "Close").getParentComponent(), { 2, 2 });
    mouse.press();
    mouse.release();
    press ("after a click beside its button");

    // Keeps the dialog alive over the closing, so that it can be shown again. Its Done is cleared,
    // because press expects that nothing was heard.
    dialog.setDeleteOnClose (false);
    dialog.closeDone();
    listener.heard.clear();
    // The field behind gets the keyboard while the dialog is hidden, and showing it again has to
    // take it away.
    behind.grabKeyboardFocus();
    wait (20);
    dialog.reshowAndRefresh();
    press ("when it is shown again");
    // Back to deleting itself, so that the last closing also removes it.
    dialog.setDeleteOnClose (true);
    dialog.closeDone();
    // The listener is a local object and must be taken off before it goes.
    window.removeKeyListener (&host);
}

TEST_F (DialogTest, FileSelectorStaysInTheSharedFolder)
{
    open ("");
    const juce::TemporaryFile folder;
    setSharedFolder (folder.getFile());
    folder.getFile().getChildFile ("presets/x/a.txt").create();
    // Lies next to the shared folder, so a root of "/../" would show it if the selector climbed
    // out.
    folder.getFile().getSiblingFile ("secret.txt").create();

    const auto select = [&] (const juce::String& root, int rows)
    {
        auto* selector = new jcontrolfileselector_expanded (root, "*.txt", &window, &listener, nullptr);
        // The tree reads its folder in the background, so its rows need a moment to appear.
        wait (300);
        auto* tree = dynamic_cast<juce::FileTreeComponent*> (selector->getChildComponent (0));
        // The row of the root isn't counted when the tree shows it.
        EXPECT_EQ (tree->getNumRowsInTree() - (tree->isRootItemVisible() ? 1 : 0), rows) << root;
        if (rows > 0)
        {
            mouse.moveTo (*tree, tree->getRootItem()->getSubItem (0)->getItemPosition (true).getCentre()); // opens it
            mouse.press();
            mouse.release();
            wait (300);
            auto* file = tree->getRootItem()->getSubItem (0)->getSubItem (0);
            // A failed ASSERT leaves the lambda before closeDone, and the test goes on after it.
            ASSERT_NE (file, nullptr);
            file->setSelected (true, true);
        }
        selector->closeDone();
    };
    select ("/presets/", 1);
    const auto full = folder.getFile().getChildFile ("presets/x/a.txt").getFullPathName();
    // Said with the file are its path below the chosen root, its full path and its path below the
    // shared folder. Done follows from closing.
    EXPECT_EQ (listener.heard.joinIntoString (", "), "file x/a.txt " + full + " /presets/x/a.txt, Done");
    select ("/../", 0);

    // Stands outside the folder, so deleting the folder doesn't remove it.
    folder.getFile().getSiblingFile ("secret.txt").deleteFile();
    folder.getFile().deleteRecursively();
}

TEST (MessageBoxes, ComeOneAfterTheOther)
{
    const auto boxes = createMessageBoxes();
    juce::StringArray answers;
    for (const juce::String text : { "one", "two" })
        boxes->ask ({ "Corvane", text, { "Yes", "No" } },
                    [&, text] (int button) { answers.add (text + juce::String (button)); });

    for (int answered = 1; answered <= 2; ++answered)
    {
        // Both questions were asked at once, but the second box may come up only after the first
        // is answered.
        ASSERT_EQ (juce::Component::getNumCurrentlyModalComponents(), 1) << "the one in front may be deaf";
        dynamic_cast<juce::AlertWindow&> (*juce::Component::getCurrentlyModalComponent()).triggerButtonClick ("No");
        EXPECT_TRUE (waitUntil ([&] { return answers.size() == answered; }));
    }
    // Buttons are counted from 0, so "No" is 1.
    EXPECT_EQ (answers.joinIntoString (" "), "one1 two1");
    EXPECT_EQ (juce::Component::getNumCurrentlyModalComponents(), 0);
}

TEST (MessageBoxes, GoByThemselvesWhenTheyAreNoLongerTrue)
{
    const auto boxes = createMessageBoxes();
    for (const auto* const text : { "shown", "waiting", "last" })
        boxes->notify (text, text);
    // One that still waits its turn, the one in front, and one that was never announced, which
    // must change nothing. Only "last" is left to be shown.
    for (const auto* const text : { "waiting", "shown", "never said" })
        boxes->withdraw (text);

    const auto getShown = []
    {
        const auto* const box = juce::Component::getCurrentlyModalComponent();
        return box != nullptr ? box->getName() : juce::String();
    };
    EXPECT_TRUE (waitUntil ([&] { return getShown() == "last"; }));
    boxes->withdraw ("last");
    EXPECT_TRUE (waitUntil ([&] { return getShown().isEmpty(); }));
}

TEST (MessageBoxes, NoKeyGivesTheWindowBackWhileWorkGoesOn)
{
    juce::WaitableEvent end;
    bool isDone = false;
    // The work waits for the event, so it lasts until the test ends it.
    createMessageBoxes()->work (
        "Work", [&end] { end.wait(); }, [&isDone] { isDone = true; });
    const auto getWindow = [] { return juce::Component::getCurrentlyModalComponent(); };
    EXPECT_TRUE (waitUntil ([&] { return getWindow() != nullptr; }));
    getWindow()->getPeer()->handleKeyPress (juce::KeyPress::escapeKey, 0);
    // Time for the window to disappear if Escape had closed it.
    wait (50);
    EXPECT_NE (getWindow(), nullptr);
    // Work and callback refer to local variables, so the test must let the work end and wait for
    // its report before it returns.
    end.signal();
    EXPECT_TRUE (waitUntil ([&] { return isDone; }));
}
