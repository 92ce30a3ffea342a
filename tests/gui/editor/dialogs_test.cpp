// The preferences, and the dialogs of circuits at work.

#include "circuit/standard_digital.h"
#include "engine/core/optionstore.h"
#include "gui/editor/dialogs/optionsdialog.h"
#include "gui/editor/dialogs/rtgui_generic.h"
#include "gui/editor/editorfixture.h"

namespace
{
class Preferences : public EditorFixture
{
protected:
    // The editor goes first, because closing it with the preferences open saves them and would
    // bring the file back. The path is deleted recursively since one test puts a folder there.
    // Reading the options last makes the settings in memory follow the missing file, so that the
    // next test doesn't inherit them.
    ~Preferences() override
    {
        close();
        file.deleteRecursively();
        marker.deleteFile();
        readOptionsFile();
    }

    // Throws where findButton() would return null, so a changed label fails the test by name and
    // doesn't crash it.
    juce::Button& getButton (const juce::String& text)
    {
        auto* const button = findButton (text);
        if (button == nullptr)
            throw std::runtime_error (text.toStdString() + " isn't there");
        return *button;
    }

    juce::String getStored (const char* attribute) { return loadOptions().getStringAttribute (attribute); }

    /** Opens the preferences, presses buttons and closes them; the answer is the size that they showed. */
    juce::String usePreferences (const juce::StringArray& buttons = {})
    {
        openDialog<OptionsDialogViewport> ("options");
        juce::String size;
        // The texts of all buttons that are on are joined, so "Medium" also proves that the other
        // two are off: two at once would give "SmallMedium", none an empty string.
        for (const auto* const text : { "Small", "Medium", "Large" })
            if (getButton (text).getToggleState())
                size << text;
        for (const auto& text : buttons)
            mouse.click (getButton (text));
        mouse.click (*findButton ("Close"));
        // Checked without waiting, so the dialog has to be gone by the time the click returns.
        EXPECT_EQ (findDialog(), nullptr);
        return size;
    }

    const juce::File file = getDataFolder().getChildFile ("K5_options.xml"),
                     marker = getDataFolder().getChildFile ("keepguisettings");
    // Compared with whole messages, so it has to match the program's text to the letter.
    const juce::String relaunch = "The GUI scaling will be applied when Corvane is relaunched.";
};

class RealtimeDialog : public EditorFixture
{
protected:
    // A circuit that does no more than write down what the dialog reports, as "name=value" in
    // order of arrival.
    struct WorkingCircuit : standard_digital<float>
    {
        WorkingCircuit() : standard_digital<float> (CircuitSetup()) {}
        void declareParameters() override {}
        void initFromParameters() override {}
        bool parameterChanged (const juce::String& name, const juce::var& value) override
        {
            heard.add (name + "=" + value.toString());
            return true;
        }
        juce::StringArray heard;
    };

    WorkingCircuit circuit;
};
} // namespace

TEST_F (Preferences, KeepTheScaleAndAskForARelaunch)
{
    open();
    // The sizes are stored as 1.0, 1.5 and 2.0. A relaunch is announced when the stored value
    // changes, with no file counting as 1.5; the marker is there afterwards unless the new value
    // is 1.5. So "1.2" shows as Medium, although 1.0 is nearer, and pressing Medium stores 1.5:
    // announced, but not marked. An unusable "nan" shows as Medium too.
    struct
    {
        const char *stored, *shown, *pressed, *storedThen;
        bool isAnnounced, isMarked;
    } const cases[] = {
        { nullptr, "Medium", "Medium", "1.5", false, false }, { "0.8", "Small", "Small", "1.0", true, true },
        { "1.2", "Medium", "Medium", "1.5", true, false },    { "1.75", "Large", "Large", "2.0", true, true },
        { "nan", "Medium", "Large", "2.0", true, true },      { "2.0", "Large", "Medium", "1.5", true, false },
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE (c.stored != nullptr ? c.stored : "no file");
        // The file is made anew for each row, but the marker stays from the row before: the third
        // row also proves that going back to 1.5 removes the one that the second left.
        file.deleteFile();
        // The attribute "theirs" belongs to none of these settings and has to survive the saving.
        if (c.stored != nullptr)
            file.replaceWithText ("<options gui_scaling=\"" + juce::String (c.stored) + "\" theirs=\"kept\"/>");
        door->heard.clear();
        EXPECT_EQ (usePreferences ({ c.pressed }), c.shown);
        EXPECT_EQ (getStored ("gui_scaling"), c.storedThen);
        EXPECT_EQ (getStored ("theirs"), c.stored != nullptr ? "kept" : "");
        EXPECT_EQ (door->heard.contains (relaunch), c.isAnnounced);
        EXPECT_EQ (marker.exists(), c.isMarked);
    }
}

TEST_F (Preferences, HoldAtOnceAndSaySoWhenTheyCantBeSaved)
{
    open();
    usePreferences ({ "3rd party plug-ins are Always On Top", "Sample-Rate normalized IRs." });
    EXPECT_TRUE (getAlwaysOnTopPlugins());
    // One digit for each setting: the first was switched on, the second was pressed too but is on
    // to begin with and so ends at 0, and the third wasn't touched.
    EXPECT_EQ (getStored ("bAlwaysOnTopPlugins") + getStored ("bIRnormalization") + getStored ("bACTcomboDemo"), "100");
    EXPECT_TRUE (door->heard.isEmpty()) << door->heard.joinIntoString (", ");

    file.deleteFile();
    // Creating a file inside makes a folder of the options path. As it isn't empty, it can neither
    // be written as a file nor simply deleted, and saving has to fail.
    file.getChildFile ("in the way").create();
    usePreferences ({ "Force keyboard focus for text editing fields" });
    // The setting holds in the running program even though it didn't reach the disk.
    EXPECT_TRUE (getRetainTextEditorFocus());
    EXPECT_TRUE (door->heard.joinIntoString ("").contains ("could not be saved")) << door->heard.joinIntoString (", ");

    // The window goes while they are open.
    file.deleteRecursively();
    openDialog<OptionsDialogViewport> ("options");
    mouse.click (getButton ("Allow A/B demo in Amp Profiler"));
    close();
    EXPECT_EQ (getStored ("bACTcomboDemo"), "1");
}

TEST_F (Preferences, TheNextEditorThatStaysAsksWhetherTheScaleShall)
{
    open();
    marker.create();
    // Long enough for a question to appear if this editor were going to ask one.
    wait (1200);
    EXPECT_TRUE (marker.exists()) << "that in which it was changed has nothing new to show";
    close();
    open();
    // An editor that is gone at once must not use up the marker, or the one that stays would have
    // nothing to ask.
    close(); // as some hosts do at once
    open();
    EXPECT_TRUE (waitUntil ([&] { return !door->heard.isEmpty(); }));
    EXPECT_TRUE (door->heard.joinIntoString ("").contains ("Do you wish to keep the setting"));
    // The marker goes once the question is put, here with the door's default answer of -1.
    EXPECT_FALSE (marker.exists());
}

TEST_F (RealtimeDialog, ShowsWhatTheCircuitTellsAndReturnsTheButton)
{
    auto& window = open();
    window.openRtGui (circuit, { "measure", {}, "Play the lowest string.", "Go on", "Stop", {} });
    // Sent before the dialog is known to be there, so progress that comes this early must not get
    // lost.
    window.setRtGuiProgress ("measure", "Listening", 5.0, 0.0, 10.0, "%");
    ASSERT_TRUE (waitUntil ([&] { return findDialog<rtgui_generic>() != nullptr; }));
    wait (50);
    auto* const dialog = findDialog<rtgui_generic>();
    const auto scale = window.getArchive().getScale();
    EXPECT_EQ (dialog->getWidth(), (int) (600 * scale));
    const auto withBar = dialog->getHeight();
    EXPECT_GT (withBar, (int) (80 * scale));

    // An empty header and a range from -1 to -1 take the bar away, and the dialog shrinks by it.
    window.setRtGuiProgress ("measure", {}, 5.0, -1.0, -1.0, {});
    EXPECT_TRUE (waitUntil ([&] { return dialog->getHeight() < withBar; })) << "without a header there is no bar";

    mouse.click (*findButton ("Stop"));
    EXPECT_EQ (findDialog(), nullptr);
    // The circuit hears the dialog's id as the parameter and the pressed button's text as the
    // value.
    EXPECT_EQ (circuit.heard.joinIntoString (", "), "measure=Stop");
}

TEST_F (RealtimeDialog, TheCircuitMayCloseItAtAnyMoment)
{
    auto& window = open();
    window.openRtGui (circuit, { "quick", {}, "Done already.", {}, {}, {} });
    // Posted before the message loop has run again, so the dialog must not turn up later and stay.
    // The circuit gets its message all the same.
    window.postRtGuiMessage ("quick", "ready");
    wait (100);
    EXPECT_EQ (findDialog(), nullptr);
    EXPECT_EQ (circuit.heard.joinIntoString (", "), "quick=ready");

    // The other order: here the dialog is on show before the message closes it.
    window.openRtGui (circuit, { "slow", {}, "One moment.", {}, {}, {} });
    ASSERT_TRUE (waitUntil ([&] { return findDialog<rtgui_generic>() != nullptr; }));
    window.postRtGuiMessage ("slow", "ready");
    EXPECT_TRUE (waitUntil ([&] { return findDialog() == nullptr; }));
    EXPECT_EQ (circuit.heard.joinIntoString (", "), "quick=ready, slow=ready");
}
