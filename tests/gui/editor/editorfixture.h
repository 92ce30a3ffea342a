#pragma once

#include "common/userdoor.h"
#include "engine/core/audioprocessor.h"
#include "engine/core/engine.h"
#include "engine/modules/modulecatalogue.h"
#include "gui/editor/module/jmodulegui.h"
#include "gui/editor/title/jtitlegui.h"
#include "gui/editor/window/editorsize.h"
#include "gui/editor/window/jenginegui.h"
#include "gui/framework/dialogs/dialogoverlay.h"
#include "gui/hand.h"
#include "storage/sharedfolder.h"

#include <gtest/gtest.h>

/** A player's data folder with the installed modules, for as long as the test program runs. What tests save there is
    gone afterwards. */
inline const juce::File& getDataFolder()
{
    struct datafolder
    {
        datafolder()
        {
            path.createDirectory();
            for (const auto& entry :
                 juce::File (CORVANE_BUILD_DIR "/content").findChildFiles (juce::File::findFilesAndDirectories, false))
                entry.createSymbolicLink (path.getChildFile (entry.getFileName()), true);
        }
        ~datafolder() { path.deleteRecursively(); }
        const juce::File path = juce::File::createTempFile ("data");
    };
    static const datafolder folder;
    return folder.path;
}

/** The editor in a window, an engine behind it, and a hand. What the program tells or asks the player is kept. */
class editorfixture : public testing::Test
{
protected:
    struct keepingdoor : userdoor
    {
        juce::StringArray heard;
        std::function<int (const userquestion&)> answer = [] (const userquestion&) { return -1; };

        void notify (const juce::String&, const juce::String& text) override { heard.add (text); }
        void ask (const userquestion& question, userdoor::answer whenAnswered) override
        {
            heard.add (question.text);
            whenAnswered (answer (question));
        }
    };

    editorfixture()
    {
        if (getSharedFolder() != getDataFolder())
            setSharedFolder (getDataFolder());
        installEngineEditor();
        processor = std::make_unique<jAudioProcessor>();
    }

    ~editorfixture() override
    {
        close();
        processor = nullptr;
        setUserDoor (otherDoor);
    }

    jcEngine& getEngine() const { return processor->getEngine(); }

    /** Puts a module behind those that are there. */
    jcModule& add (const juce::String& name, int subChain, int chain = 0)
    {
        auto* const module =
            getEngine().insertModule (moduleCatalogue::getInstance().getUuidByName (name), chain, subChain);
        if (module == nullptr)
            throw std::runtime_error ((name + " isn't installed").toStdString());
        return *module;
    }

    jEngineGUI& open()
    {
        editor.reset (dynamic_cast<jEngineGUI*> (processor->createEditorIfNeeded()));
        openWindow (*editor);
        return *editor;
    }

    void close() { editor = nullptr; }

    /** What stands in a part of the chains, in order. */
    juce::String list (int subChain, int chain = 0) const
    {
        juce::StringArray names;
        for (int i = 0; i < getEngine().getModuleCount (chain, subChain); ++i)
            names.add (getEngine().getModule (chain, subChain, i)->getDisplayText());
        return names.joinIntoString (", ");
    }

    static jModuleGUI& getPanel (const jcModule& module) { return dynamic_cast<jModuleGUI&> (*module.getGUI()); }

    static jControl& getControl (const jcModule& module, const juce::String& mapName)
    {
        return *findControlByMapName (getPanel (module), mapName, true);
    }
    jControl& getTitleControl (const juce::String& mapName) const
    {
        return *editor->getTitleBar()->findControl (mapName);
    }

    /** The dialog that lies over the editor, or null. */
    template <typename Dialog = jpseudomodaldialog>
    Dialog* findDialog() const
    {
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
        if (!waitUntil ([this] { return findDialog<Dialog>() != nullptr; }))
            throw std::runtime_error ((button + " opens no dialog").toStdString());
        return *findDialog<Dialog>();
    }

    std::shared_ptr<keepingdoor> door = std::make_shared<keepingdoor>();
    std::shared_ptr<userdoor> otherDoor = setUserDoor (door);
    std::unique_ptr<jAudioProcessor> processor;
    std::unique_ptr<jEngineGUI> editor;
    hand mouse;
};
