/*
 * Asks the player for folders, stores them and runs the scanner on a thread of its own while a
 * window shows the progress. scanForPlugins() fills a FolderWindow from StoredFolders, and the
 * answer writes the folders back before a RunningScan starts, since the scanner takes them from
 * there. The thread leaves windows alone and posts to the message thread, where a finished scan
 * also deletes itself. The windows and the scan outlive the call that opens them, so they hold
 * copies and safe pointers.
 */
#include "gui/editor/plugins/scanforplugins.h"

#include "common/scannerfiles.h"
#include "common/userdoor.h"
#include "engine/hosting/scannerruns.h"
#include "gui/editor/plugins/pluginsearchpathlist.h"
#include "gui/framework/control/guiscale.h"
#include "gui/framework/dialogs/filechoosers.h"
#include "storage/sharedfolder.h"

namespace
{
/** The scanner at work, and the window that shows it. It belongs to itself. The player goes on as soon as he cancels,
    while the scanner may still have a plug-in to look at. */
class RunningScan : private juce::Thread, private juce::DeletedAtShutdown
{
public:
    RunningScan (juce::Component* component, ScannerRuns::Choice chosen, std::function<void()> whenDone)
        : juce::Thread ("Plug-in scan"), choice (std::move (chosen)), done (std::move (whenDone))
    {
        window = new juce::AlertWindow (TRANS ("Scanning for plugins..."),
                                        TRANS ("Searching for possible plugin files.") + "\n" +
                                            TRANS ("Files that crash or hang will be blacklisted."),
                                        juce::MessageBoxIconType::InfoIcon, component);
        window->addButton ("Cancel", 0, juce::KeyPress (juce::KeyPress::escapeKey));
        window->enterModalState (true,
                                 juce::ModalCallbackFunction::create (
                                     [runs = runs, done = done] (int)
                                     {
                                         // A cancel and the normal end both come through here. The
                                         // callback has its own copies of runs and done, because
                                         // the scan may be deleted before it is called.
                                         runs->stop();
                                         done();
                                     }),
                                 true);
        startThread();
    }

    /** The program ends: the scanner finds out by itself. */
    ~RunningScan() override
    {
        // This has to come first: stopThread (-1) waits without a limit for run(), which doesn't
        // go on until runs->run() returns.
        runs->leave();
        stopThread (-1);
    }

private:
    void run() override
    {
        const auto result = runs->run (choice,
                                       [this] (const juce::String& line)
                                       {
                                           // The window belongs to the message thread, so the line
                                           // is posted there. By the time it arrives, a cancel may
                                           // have deleted the window.
                                           juce::MessageManager::callAsync (
                                               [w = window, line]
                                               {
                                                   if (w != nullptr)
                                                       w->setMessage (line);
                                               });
                                       });
        // At shutdown the destructor is waiting for this thread, so no message that uses the scan
        // may be posted any more.
        if (threadShouldExit())
            return;
        juce::MessageManager::callAsync (
            [this, result]
            {
                const std::unique_ptr<RunningScan> self (this);
                // A window that is still open calls done() through its modal callback. After a
                // cancel it is gone and has called done() already, but the scanner may have found
                // a plug-in since.
                if (window != nullptr)
                    window->exitModalState (0);
                else
                    done(); // once more, with the last plug-in
                if (result.failed())
                    notifyUser (result.getErrorMessage());
            });
    }

    const ScannerRuns::Choice choice;
    const std::function<void()> done;
    const std::shared_ptr<ScannerRuns> runs = std::make_shared<ScannerRuns> (getSharedFile ("probehost"));
    juce::Component::SafePointer<juce::AlertWindow> window;
};

/** The folders that the scanner reads, one list for each format. */
class StoredFolders
{
public:
    explicit StoredFolders (const juce::String& format) : file (getSharedFile (scannerfiles::getFolders (format)), {})
    {
    }

    juce::FileSearchPath get() const
    {
        juce::FileSearchPath folders;
        // A format without an entry falls back to what has been collected so far. After store()
        // both entries hold the same text, so a stored folder A comes out as A, A; setFolders() of
        // the list component drops the second.
        for (const auto* const format : juceFormats)
            folders.addPath (file.getValue (scannerfiles::getFoldersProperty (format), folders.toString()));
        return folders;
    }

    bool store (const juce::FileSearchPath& folders)
    {
        for (const auto* const format : juceFormats)
            file.setValue (scannerfiles::getFoldersProperty (format), folders.toString());
        // Written at once, because the scanner is started next and the player must hear of a
        // failure before that.
        return file.saveIfNeeded();
    }

private:
    static constexpr const char* juceFormats[] = { "VST", "VST3" };
    juce::PropertiesFile file;
};

/** Asks where to look. It goes with the component over which it opens. */
class FolderWindow : public juce::AlertWindow, private juce::ComponentListener
{
public:
    enum Answer
    {
        cancel = 0,
        rescanAll = 1,
        scanNew = 2
    };

    FolderWindow (juce::Component& component, const juce::String& format, const juce::FileSearchPath& folders)
        : AlertWindow (TRANS ("Select folders to scan..."), {}, juce::MessageBoxIconType::NoIcon, &component),
          host (&component), scale (getGuiScaling (&component)), list (format)
    {
        component.addComponentListener (this);
        // JUCE makes the window no wider than 7/10 of the screen, and leaves it 8/10 of that, with the less air the
        // higher it is.
        const auto listScale = std::min (scale, 0.7 * 0.8 * getParentWidth() / 500);
        // In a parent 1000 wide the limit is 560 / 500 = 1.12, so a scale of 2 comes down to that.
        // The list keeps its plain size and is enlarged by the transform, while the frame has the
        // scaled size, with 20 plain units to spare below the list.
        list.setSize (500, 300);
        list.setTransform (juce::AffineTransform::scale ((float) listScale));
        list.setFolders (folders);
        frame.addAndMakeVisible (list);
        frame.setSize ((int) (500 * listScale), (int) (320 * listScale));
        addCustomComponent (&frame);
        addButton ("Rescan all...", rescanAll);
        addButton ("Scan new...", scanNew, juce::KeyPress (juce::KeyPress::returnKey));
        addButton ("Cancel", cancel, juce::KeyPress (juce::KeyPress::escapeKey));

        // The keyboard goes to the first button, and with it Return.
        for (auto* const child : getChildren())
            if (child->getName() != "Scan new..." && dynamic_cast<juce::Button*> (child) != nullptr)
                child->setExplicitFocusOrder (2);
    }

    ~FolderWindow() override
    {
        if (host != nullptr)
            host->removeComponentListener (this);
    }

    const juce::FileSearchPath& getFolders() const { return list.getFolders(); }
    // The list opens its choosers with its top-level component as parent, so one may turn up as a
    // child of this window.
    void childrenChanged() override { dressFileChoosers (*this, scale); }

private:
    /** A chooser that is still open when a host unloads us would take the host with it. */
    void componentBeingDeleted (juce::Component&) override { delete this; }

    const SafePointer<juce::Component> host;
    const double scale;
    juce::Component frame;
    PluginSearchPathListComponent list;
};
} // namespace

void scanForPlugins (juce::Component& component, const juce::String& format, std::function<void()> whenDone)
{
    if (!format.equalsIgnoreCase ("VST"))
        return;

    auto* const window = new FolderWindow (component, format, StoredFolders (format).get());
    // The player may take his time, and the component can be gone when the scan starts; the safe
    // pointer is null then.
    const auto start = [place = juce::Component::SafePointer (&component), format,
                        whenDone = std::move (whenDone)] (bool clearsKnown, bool clearsBlacklist) {
        new RunningScan (place, { format, clearsKnown, clearsBlacklist }, whenDone);
    };
    const auto whenAnswered = [window, format, start] (int answer)
    {
        // This stands before any use of the window: when the window is deleted together with its
        // component, the callback still comes, with 0. After any other answer the window lives
        // until the callback has returned.
        if (answer == FolderWindow::cancel)
            return;
        if (!StoredFolders (format).store (window->getFolders()))
            notifyUser ("The folders could not be saved, so the scanner looks where it looked last.");
        if (answer == FolderWindow::scanNew)
            return start (false, false);
        // A rescan forgets the known plug-ins in either case; the first button, number 0, clears
        // the blacklist as well.
        askUser ({ "Corvane", "Clear blacklisted plug-ins?", { "Yes", "No" } },
                 [start] (int button) { start (true, button == 0); });
    };
    window->enterModalState (true, juce::ModalCallbackFunction::create (whenAnswered), true);
}
