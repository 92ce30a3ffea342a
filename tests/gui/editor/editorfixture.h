/*
 * Runs the real editor on a temporary data folder and works it with a simulated mouse, as a player
 * would. The folder is built once for the whole program and becomes the shared folder before a
 * test's processor is created; open() then puts the editor into a window, which the helpers for
 * panels, menus and dialogs need. Those that wait for something on the screen throw if it doesn't
 * come, so a test ends with a message and not with a null pointer. What the program tells or asks
 * the player lands in door->heard, where tests read it.
 */
#pragma once

#include "common/userdoor.h"
#include "engine/core/audioprocessor.h"
#include "engine/jcengine/jcengine.h"
#include "engine/modules/modulecatalogue.h"
#include "engine/modules/moduleworld.h"
#include "folders.h"
#include "gui/editor/module/jmodulegui.h"
#include "gui/editor/title/jtitlegui.h"
#include "gui/editor/window/editorsize.h"
#include "gui/editor/window/jenginegui.h"
#include "gui/framework/dialogs/dialogoverlay.h"
#include "gui/hand.h"
#include "gui/menus.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchivecreate.h"

#include <gtest/gtest.h>

/** A player's data folder with the installed modules and a split of two ways ("Fork"), for as long as the test program
    runs. What tests save there is gone afterwards. */
inline const juce::File& getDataFolder()
{
    // Mostly links to the built content, which spares copying it. Folders in which tests or this
    // constructor write are real ones, so that new files don't end up in the build.
    struct DataFolder
    {
        DataFolder()
        {
            const auto installed = getBuildFolder().getChildFile ("content");
            const auto modules = path.getChildFile ("modules");
            modules.createDirectory();
            // The link is made at the path in the argument and points to the folder on which it is
            // called. The installed modules thus appear one level down, beside the archives
            // written below.
            installed.getChildFile ("modules").createSymbolicLink (modules.getChildFile ("installed"), true);
            for (const auto& entry : installed.findChildFiles (juce::File::findFilesAndDirectories, false))
                if (const auto name = entry.getFileName();
                    name != "modules" && name != "presets" &&
                    name != "profiles") // other tests, which play from there, share the latter two
                    entry.createSymbolicLink (path.getChildFile (name), true);
            // A real folder with just the templates linked into it: profiles that a test saves
            // stay here and go with the rest.
            path.getChildFile ("profiles").createDirectory();
            installed.getChildFile ("profiles/coract_templates")
                .createSymbolicLink (path.getChildFile ("profiles/coract_templates"), true);
            // Input and output share the node "in", so the signal passes unchanged. Both ways of
            // the fork are such wires; "Fork" itself takes their signals as a and b and adds them
            // up to out.
            const auto wire = ModuleWorld::network ({ "moduleinput:MODULEINPUT=in", "moduleoutput:MODULEOUTPUT=in" });
            addMarker (modules, "Fork [1]", wire);
            addMarker (modules, "Fork [2]", wire);
            addMarker (
                modules, "Fork",
                ModuleWorld::network ({ "moduleinput:MODULEINPUT=a", "summation_2:In0=a In1=b Out=out",
                                        "moduleoutput:MODULEOUTPUT=out", "moduleinput secondary:MODULEINPUT=b" }));
        }
        // Links are not followed by default when deleting, so the installed content stays.
        ~DataFolder() { path.deleteRecursively(); }

        // Writes a module as an archive with its description, network, panel and a plain brown
        // face. The UUID is the MD5 of the name, so it is the same in each run and differs between
        // the three modules.
        static void addMarker (const juce::File& folder, const juce::String& name, const juce::String& network)
        {
            jSimpleArchiveCreate archive (folder.getChildFile (name + ".sa"));
            const auto addText = [&archive] (const char* entry, const juce::String& text) {
                // The size leaves out the terminating zero, so the entry holds the text alone.
                archive.addItem (entry, { text.toRawUTF8(), text.getNumBytesAsUTF8() });
            };
            addText ("meta.xml", "<module name='" + name + "' UUID='" + juce::MD5 (name.toUTF8()).toHexString() +
                                     "' categories='Pedals'/>");
            addText ("circuitnetwork.xml", network);
            addText ("gui_pedal.xml", "<jControlPanel background='face.png'/>");

            juce::Image face (juce::Image::ARGB, 100, 288, true);
            face.clear (face.getBounds(), juce::Colours::brown);
            juce::MemoryOutputStream png;
            juce::PNGImageFormat().writeImageToStream (face, png);
            archive.addItem ("face.png", png.getMemoryBlock());
            // An exception here leaves the static folder uninitialised, so the next call of
            // getDataFolder() tries to build it again.
            if (const auto written = archive.write(); written.failed())
                throw std::runtime_error (written.getErrorMessage().toStdString());
        }

        const juce::File path = juce::File::createTempFile ("data");
    };
    static const DataFolder folder;
    return folder.path;
}

/** The editor in a window, an engine behind it, and a hand. What the program tells or asks the player is kept. */
class EditorFixture : public testing::Test
{
protected:
    // Stands in for the player. Notices and questions share one list in the order in which they
    // come, without the notices' first argument. A question is answered before ask() returns, with
    // -1 unless the test has set another answer.
    struct KeepingDoor : UserDoor
    {
        juce::StringArray heard, withdrawn;
        std::function<int (const UserQuestion&)> answer = [] (const UserQuestion&) { return -1; };

        void notify (const juce::String&, const juce::String& text) override { heard.add (text); }
        void withdraw (const juce::String& text) override { withdrawn.add (text); }
        void ask (const UserQuestion& question, UserDoor::Answer whenAnswered) override
        {
            heard.add (question.text);
            whenAnswered (answer (question));
        }
    };

    EditorFixture()
    {
        // Has to come before the processor is made, so that it finds the test's folder from the
        // start. Later tests in the same run find it set already.
        if (getSharedFolder() != getDataFolder())
            setSharedFolder (getDataFolder());
        installEngineEditor();
        processor = std::make_unique<jAudioProcessor>();
    }

    // The editor must go before its processor, on which it depends. The former door comes back
    // last, so that whatever is said during the shutdown is still kept here and reaches no real
    // player.
    ~EditorFixture() override
    {
        close();
        processor = nullptr;
        setUserDoor (otherDoor);
    }

    jcEngine& getEngine() const { return processor->getEngine(); }

    /** Puts a module behind those that are there. */
    jcModule& add (const juce::String& name, int subChain, int chain = 0)
    {
        // The name is turned into a UUID first, as insertModule() knows modules by that. A name
        // that can't be inserted ends the test with a message.
        auto* const module =
            getEngine().insertModule (moduleCatalogue::getInstance().getUuidByName (name), chain, subChain);
        if (module == nullptr)
            throw std::runtime_error ((name + " isn't installed").toStdString());
        return *module;
    }

    // Call close() before opening again: createEditorIfNeeded() returns an editor that still
    // exists, and this fixture owns it already.
    jEngineGUI& open()
    {
        editor.reset (dynamic_cast<jEngineGUI*> (processor->createEditorIfNeeded()));
        openWindow (*editor);
        return *editor;
    }

    // May be called with no editor open, as the destructor does after tests that have closed
    // theirs.
    void close() { editor = nullptr; }

    /** What stands in a part of the chains, in order. */
    juce::String list (int subChain, int chain = 0) const
    {
        juce::StringArray names;
        for (int i = 0; i < getEngine().getModuleCount (chain, subChain); ++i)
            names.add (getEngine().getModule (chain, subChain, i)->getDisplayText());
        return names.joinIntoString (", ");
    }

    // Needs an open editor, as the module has to have its panel. A panel of another type throws
    // std::bad_cast.
    static jModuleGUI& getPanel (const jcModule& module) { return dynamic_cast<jModuleGUI&> (*module.getGUI()); }

    static jControl& getControl (const jcModule& module, const juce::String& mapName)
    {
        return *findControlByMapName (getPanel (module), mapName, true);
    }
    jControl& getTitleControl (const juce::String& mapName) const
    {
        return *editor->getTitleBar()->findControl (mapName);
    }

    /** Chooses a line of a module's menu, through the menus that lead to it. */
    void choose (const jcModule& module, const juce::StringArray& lines)
    {
        openMenu (module);
        // From the outermost menu inwards: each click opens the menu in which the next line is
        // then awaited.
        for (const auto& text : lines)
            clickMenuLine (text);
    }
    void clickMenuLine (const juce::String& text)
    {
        if (!waitUntil ([&text] { return findMenuLine (text) != nullptr; }))
            throw std::runtime_error ((text + " isn't in the menu").toStdString());
        wait (300); // a menu ignores the first moments
        // Searched again after the pause, since the menu may have changed since the line was first
        // seen.
        mouse.click (*findMenuLine (text));
        wait (50);
    }
    void openMenu (const jcModule& module)
    {
        giveKeyboard (*editor); // as a click does

        auto& panel = getPanel (module);
        // Starts in the middle of the upper edge and goes down a pixel at a time until the panel
        // itself, and no control on it, lies under the point. With a knob from 0 to 39 the click
        // lands at 40. A click on a control would not be one on the panel.
        juce::Point<int> place (panel.getWidth() / 2, 0);
        while (panel.getComponentAt (place) != &panel)
            if (++place.y >= panel.getHeight())
                throw std::runtime_error ("The panel has no free place");
        mouse.moveTo (panel, place);
        mouse.press (juce::ModifierKeys::rightButtonModifier);
        mouse.release();
    }

    static juce::Button* findButton (const juce::String& label)
    {
        return findComponent<juce::Button> ([&label] (juce::Button& button)
                                            { return button.getButtonText() == label; });
    }
    /** Clicks a button, as soon as it is there. */
    void press (const juce::String& label)
    {
        if (!waitUntil ([&label] { return findButton (label) != nullptr; }))
            throw std::runtime_error (("There is no button " + label).toStdString());
        mouse.click (*findButton (label));
        // Gives whatever the button sets off a moment to begin.
        wait (50);
    }

    /** Answers the file chooser that is open. */
    void chooseFile (const juce::File& file)
    {
        const auto find = [] { return findComponent<juce::FileBrowserComponent> ([] (auto&) { return true; }); };
        if (!waitUntil ([&] { return find() != nullptr; }))
            throw std::runtime_error ("No file chooser is open");
        auto* const browser = find();
        // The folder comes first, so that the file can be in the list when it is selected. The
        // list is read in the background, hence the pause before that.
        browser->setRoot (file.getParentDirectory());
        browser->setFileName (file.getFileName());
        wait (100);
        browser->getDisplayComponent()->setSelectedFile (file); // where several may be chosen, nobody types a name
        wait (50);
        // The button carries the chooser's own verb, so this works for opening and for saving.
        press (browser->getActionVerb());
    }

    /** The dialog that lies over the editor, or null. */
    template <typename Dialog = jpseudomodaldialog>
    Dialog* findDialog() const
    {
        // Dialogs lie two levels down, inside a cover that is a child of the editor. A hidden
        // cover doesn't count, nor does a dialog of another type than the one asked for.
        for (auto* const child : editor->getChildren())
            if (dynamic_cast<jInvisibleComponent*> (child) != nullptr && child->isVisible())
                for (auto* const inner : child->getChildren())
                    if (auto* const dialog = dynamic_cast<Dialog*> (inner))
                        return dialog;
        return nullptr;
    }

    /** Presses a button of the title bar, which opens a dialog. */
    template <typename Dialog>
    Dialog& openDialog (const juce::String& button)
    {
        mouse.click (getTitleControl (button));
        // Waits for the type asked for, so a button that opens another dialog fails here too.
        if (!waitUntil ([this] { return findDialog<Dialog>() != nullptr; }))
            throw std::runtime_error ((button + " opens no dialog").toStdString());
        return *findDialog<Dialog>();
    }

    std::shared_ptr<KeepingDoor> door = std::make_shared<KeepingDoor>();
    // Declared after door, which it passes on, and before the processor, so that messages are kept
    // from its creation onwards. It holds the door that was in use before, for the destructor to
    // restore.
    std::shared_ptr<UserDoor> otherDoor = setUserDoor (door);
    std::unique_ptr<jAudioProcessor> processor;
    std::unique_ptr<jEngineGUI> editor;
    Hand mouse;
};
