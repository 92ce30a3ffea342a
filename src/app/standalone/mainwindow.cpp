/*
 * Puts the editor into a window with a menu bar, lays the gig panel over it, and saves and loads
 * what the player has set up. Wishes arrive as menu items, as names through say() and ask(), or as
 * posted command messages, and several of these ways end in the same private methods. A resize of
 * the editor goes through a posted message to fitEditor(), which fits the window and builds the
 * gig panel anew. Where the editor isn't a jEngineGUI, both editor and gig stay null, and gig mode
 * can't be entered.
 */
#include "app/standalone/mainwindow.h"

#include "common/atomicfile.h"
#include "common/foreignxml.h"
#include "common/machinesettings.h"
#include "common/openexternally.h"
#include "common/userdoor.h"
#include "engine/jcengine/jcengine.h"
#include "gui/editor/title/jtitlegui.h"
#include "gui/editor/window/jenginegui.h"
#include "gui/framework/lookandfeel/lookandfeel.h"
#include "storage/jpresetmanager.h"
#include "storage/sharedfolder.h"

namespace
{
// Shares its numbers with requestedSlotChanged and gigPanel::exitCommand. handleCommandMessage()
// tests those two first, so an equal value there would keep fitEditor() from being called.
constexpr int editorResizedCommand = 1;

juce::File getGigFolder()
{
    const auto folder = getSharedFile ("presets/gigs");
    folder.createDirectory(); // else the chooser opens somewhere else
    return folder;
}
} // namespace

juce::File getLivePresetFile() { return getSharedFile ("K5_livepreset.dat"); }

// The last argument of the base class holds back the desktop window until the title bar and the
// size are settled below.
theWindow::theWindow (jAudioProcessorGigEnabled& p, juce::AudioProcessorEditor& e, SoundDevices& d)
    : juce::DocumentWindow ("Corvane", juce::Colours::lightgrey, minimiseButton | closeButton, false), processor (p),
      devices (d), shown (e), editor (dynamic_cast<jEngineGUI*> (&e))
{
    setGuiPlatform (*this, getGuiPlatform (&shown));
    content.addAndMakeVisible (shown);
    gigFiles.replacesExtension = true;
    processor.setMainWindow (this);

    setUsingNativeTitleBar (true); // its frame is no part of the size
    setContentNonOwned (&content, true);
    fitEditor();
    shown.addComponentListener (this);
    addToDesktop(); // it has its size now: window managers may keep the first one that they see
    // With the first painting JUCE places a window once more, to where a manager may just be moving it from.
    getPeer()->repaint (getLocalBounds());
    // Done before setVisible(), so that this painting and the placing that comes with it are over
    // before the window shows.
    getPeer()->performAnyPendingRepaintsNow();
    setVisible (true);
}

theWindow::~theWindow()
{
    // The editor and the processor outlive the window, so both have to forget it, or they would go
    // on calling a dead object.
    shown.removeComponentListener (this);
    processor.setMainWindow (nullptr);
    // The window is its own menu model, and that base class is destroyed before DocumentWindow,
    // which owns the bar. So the bar must let go of the model here.
    setMenuBar (nullptr);
    clearContentComponent();
}

// Size
void theWindow::fitEditor()
{
    // The scale comes first, since the menu bar and the panel are measured by it: at 1.5 the bar
    // is 36 pixels high and the panel starts 54 pixels below the editor's top.
    const auto scale = getGuiScaling (&shown);
    setGuiScaling (*this, scale);
    setMenuBar (nullptr); // one that is there keeps its height
    setMenuBar (this, (int) (24 * scale));
    // The window follows the size of its content, as the constructor asked, so the line below
    // already centres it with the new width and height.
    content.setSize (shown.getWidth(), shown.getHeight());
    centreWithSize (getWidth(), getHeight());
    if (editor == nullptr)
        return;

    // Has to be read before the old panel goes, because the new one is added hidden.
    const bool isInGigMode = gig != nullptr && gig->isVisible();
    gig = std::make_unique<gigPanel> (*editor, processor, *this);
    gig->setBounds (editor->getLocalBounds().withTrimmedTop ((int) (36 * scale)));
    editor->addChildComponent (*gig);
    gig->showPlayingSlot();
    gig->setVisible (isInGigMode);
}

void theWindow::componentMovedOrResized (juce::Component&, bool, bool wasResized)
{
    // Several resizes in a row post several messages. Each fits the window to the size that the
    // editor has by then, so the last one settles it.
    if (wasResized)
        postCommandMessage (editorResizedCommand); // it is still being built
}

void theWindow::parentSizeChanged()
{
    juce::DocumentWindow::parentSizeChanged();
    takeOverDesktopScale(); // at once, before JUCE moves a window by the new one
    if (editor != nullptr)
        editor->followScale();
}

void theWindow::activeWindowStatusChanged()
{
    juce::DocumentWindow::activeWindowStatusChanged();
    // Brings paintOverChildren() to run again, which puts the dimming on or takes it off.
    repaint();
}

/** Dims what lies behind a message box, as our own dialogs do. */
void theWindow::paintOverChildren (juce::Graphics& g)
{
    if (dynamic_cast<juce::AlertWindow*> (getCurrentlyModalComponent()) != nullptr)
        g.fillAll (juce::Colours::black.withAlpha (0.5f));
}

void theWindow::closeButtonPressed() { juce::JUCEApplication::getInstance()->systemRequestedQuit(); }

// What the engine and the gig's panel want
void theWindow::say (const juce::String& name, const juce::var&, const juce::var&, const juce::var&)
{
    if (name == "autosave")
    {
        if (const auto saved = saveLivePreset(); saved.failed())
            notifyUser (saved.getErrorMessage());
        // Also after a failed write: the slots depend on the engine's current preset, not on the
        // live preset's file.
        refreshGigSlots();
    }
    else if (name == "toggle_gigmode")
        toggleGigMode();
    else if (name == "audioMidiSettings")
        showAudioSettings();
}

juce::var theWindow::ask (const juce::String& name, const juce::var&, const juce::var&, const juce::var&)
{
    return name == "missingMidi" ? juce::var (devices.explainMissingMidi()) : juce::var();
}

void theWindow::handleCommandMessage (int commandId)
{
    if (commandId == jAudioProcessorGigEnabled::requestedSlotChanged && gig != nullptr)
        gig->showPlayingSlot();
    else if (commandId == gigPanel::exitCommand)
        toggleGigMode();
    else if (commandId == editorResizedCommand)
        fitEditor();
}

juce::Result theWindow::saveLivePreset()
{
    if (editor == nullptr)
        return juce::Result::ok(); // nothing was loaded: what was saved last stays, should its folder come meanwhile

    const auto folder = getSharedFolder();
    const juce::String complaint ("What you play could not be saved for the next start. ");
    if (!isDataFolderThere (folder))
        return juce::Result::fail (complaint + "The folder " + folder.getFullPathName() + " isn't there any more.");

    // The preset itself isn't saved by this: its star stays, also over the next start.
    auto& engine = processor.getEngine();
    // Read before getStateInformation() and set again after it, so that whatever this call does to
    // the flag leaves no trace.
    const bool isModified = engine.isPresetModified();
    juce::MemoryBlock state;
    processor.getStateInformation (state);
    engine.setPresetModified (isModified);
    const auto written = writeFileAtomically (getLivePresetFile(), state);
    // Only after the file is written: if that fails, the old file and the old flag still belong
    // together.
    if (written.wasOk())
        writeOptionFlag (livePresetModifiedOption, isModified);
    return written.wasOk()
               ? written
               : juce::Result::fail (complaint + "The last saved state is still there.\n" + written.getErrorMessage());
}

// The menu
juce::StringArray theWindow::getMenuBarNames() { return { "File", "Help" }; }

juce::PopupMenu theWindow::getMenuForIndex (int index, const juce::String&)
{
    juce::PopupMenu menu;
    // The index follows the order in getMenuBarNames(): 0 is File, and anything else is taken for
    // Help.
    if (index == 0)
    {
        // Outside gig mode both gig items are disabled. This also keeps loadGig() from being
        // chosen without a panel, which it needs.
        const bool isInGigMode = gig != nullptr && gig->isVisible();
        menu.addItem (audioAndMidiDevices, "Audio and Midi Devices...");
        menu.addSeparator();
        menu.addItem (loadGigItem, "Load gig", isInGigMode);
        menu.addItem (saveGigItem, "Save gig", isInGigMode);
        menu.addSeparator();
        menu.addItem (exitProgram, "Exit");
    }
    else
    {
        menu.addItem (about, "About...");
        menu.addSeparator();
        menu.addItem (userGuide, "User Guide");
        menu.addItem (webSite, "Web site");
    }
    return menu;
}

void theWindow::menuItemSelected (int item, int)
{
    // Leaves the work to the title bar, as if its own button had been pressed. Without an editor
    // nothing happens.
    const auto press = [this] (const char* titleButton)
    {
        if (editor != nullptr)
            editor->getTitleBar()->say ("jControl", titleButton);
    };
    switch (item)
    {
        case audioAndMidiDevices:
            return showAudioSettings();
        case loadGigItem:
            return loadGig();
        case saveGigItem:
            return saveGig();
        case exitProgram:
            return closeButtonPressed();
        case about:
            return press ("about");
        case userGuide:
            return press ("open_user_guide");
        case webSite:
        {
            // The setting holds the bare host, since the scheme and the path are added below.
            const auto site = readMachineSetting ("SupportSite");
            if (site.isEmpty())
                return notifyUser (
                    "No web site is set for this installation. The user guide in this menu is always there.");
            return openExternally ("https://" + site + "/en/support/home",
                                   "Could not open the web site. Unknown reason.");
        }
        default:
            return;
    }
}

void theWindow::showAudioSettings()
{
    // The pointer becomes null by itself when the dialog is deleted, so a second request opens no
    // second dialog, and a later one makes a new one.
    if (deviceDialog == nullptr)
        deviceDialog = new jAudioDevices (&content, devices, &processor.getEngine().getArchive());
}

// Gig mode
void theWindow::setGigMode (bool isOn)
{
    // Needs both the editor and the panel. toggleGigMode() sees to that: it checks the panel,
    // which is built only where there is an editor.
    processor.setGigMode (isOn);
    editor->setGigMode (isOn);
    if (isOn)
        gig->toFront (false); // views may have been built since
    gig->setVisible (isOn);
    // The gig items are enabled by the panel's visibility, so the menu is told after that has
    // changed.
    menuItemsChanged();
}

void theWindow::toggleGigMode()
{
    if (gig == nullptr)
        return;
    // Leaving gig mode is possible without sound, too. Only entering it needs a streaming audio
    // device.
    if (gig->isVisible() || (int) processor.getEngine().getValue ("audio_is_streaming") != 0)
        setGigMode (!gig->isVisible());
    else
        notifyUser ("Please select an audio interface to enable gig mode.");
}

/** A preset that was saved anew sounds so in its slots, too, unless one is playing it. */
void theWindow::refreshGigSlots()
{
    // Slots are compared by the ids of the current preset. If those with index 0, 3 and 5 hold it
    // and 3 is the requested one, 0 and 5 are loaded again.
    const auto saved = processor.getEngine().getCurrentPresetIds();
    for (int i = 0; i < jAudioProcessorGigEnabled::slotCount; ++i)
        if (const auto& slot = processor.getSlot (i);
            slot.engine != nullptr && slot.getPresetIds() == saved && i != processor.getRequestedSlot())
            processor.loadGigSlot (i, saved);
}

void theWindow::loadGig()
{
    gigFiles.browse (editor, "Load gig-file", ".xml", "*.xml", false, getGigFolder(),
                     [this] (const juce::String& path)
                     {
                         // The message promises untouched slots, so setGigFromXml() has to refuse
                         // a file before it changes any of them.
                         const auto xml = parseForeignXml (juce::File (path));
                         if (xml == nullptr || !processor.setGigFromXml (*xml))
                             return notifyUser (juce::File (path).getFileName() +
                                                " is not a gig file. Your slots are as they were.");
                         gig->refreshControls (false);
                     });
}

/** They still play what no file can bring back. */
static juce::String listLostSlots (const jAudioProcessorGigEnabled& processor)
{
    // Slots without a preset are no loss and are left out. The numbers count from 1, as for a
    // player: the indices 0 and 4 give "1, 5".
    juce::StringArray lost;
    for (int i = 0; i < jAudioProcessorGigEnabled::slotCount; ++i)
        if (const auto ids = processor.getSlot (i).getPresetIds();
            ids.preset.isNotEmpty() && !jPresetManager::getInstance().findPreset (ids))
            lost.add (juce::String (i + 1));
    return lost.joinIntoString (", ");
}

void theWindow::saveGig()
{
    gigFiles.browse (editor, "Save gig-file", ".xml", "*.xml", true, getGigFolder().getChildFile ("My gig"),
                     [this] (const juce::String& path)
                     {
                         // The XML is made when the path is known, so it holds the gig as it is
                         // then. Lost slots are mentioned only after a successful write, because
                         // their message says that the gig was saved.
                         const auto text = processor.createGigXml()->toString();
                         if (const auto saved = writeFileAtomically (juce::File (path), text); saved.failed())
                             notifyUser ("The gig was not saved.\n" + saved.getErrorMessage());
                         else if (const auto lost = listLostSlots (processor); lost.isNotEmpty())
                             notifyUser (
                                 "The gig was saved, but some of its presets were deleted from your banks. These "
                                 "slots will be empty when you load it: " +
                                 lost);
                     });
}
