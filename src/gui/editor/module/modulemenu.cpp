// The menu of a module, and its presets.

#include "common/openexternally.h"
#include "common/userdoor.h"
#include "engine/core/optionstore.h"
#include "engine/jcengine/jcengine.h"
#include "engine/modules/modulecatalogue.h"
#include "gui/circuiteditor/tweakui.h"
#include "gui/editor/module/filebrowser.h"
#include "gui/editor/module/jmodulegui.h"
#include "gui/editor/picker/moduleselectoverlay.h"
#include "gui/editor/window/jenginegui.h"
#include "gui/framework/control/besidemouse.h"

namespace
{
/** There is one menu at a time, for all modules. It counts as open until JUCE lets go of it, in whatever way. */
std::weak_ptr<int> menuOnScreen;
} // namespace

// Shows a menu without waiting for it and passes the chosen id on later. If any module's menu is
// still open, the call is dropped and whenChosen never runs. A menu that is dismissed without a
// choice gives 0, which whenChosen must be able to take.
void jModuleGUI::openMenu (juce::PopupMenu menu, const juce::PopupMenu::Options& options,
                           std::function<void (int)> whenChosen)
{
    if (!menuOnScreen.expired())
        return;
    auto token = std::make_shared<int>();
    // Only weak references are kept here. Once this function returns, the callback is the token's
    // sole owner, so the menu stops counting as open when JUCE destroys the callback, even if
    // nothing was ever chosen.
    ownMenu = menuOnScreen = token;
    menu.showMenuAsync (besideMouse (options.withTargetComponent (getTopLevelComponent())),
                        [panel = SafePointer (this), token, whenChosen = std::move (whenChosen)] (int id) mutable
                        {
                            token.reset(); // what is chosen may open the next menu
                            // The panel may have been deleted while the menu was open. The
                            // SafePointer is null then, and the choice is dropped, because
                            // whenChosen usually works on the panel.
                            if (panel != nullptr)
                                whenChosen (id);
                        });
}

/** The lines of a module's menu, each with what it does. */
class jModuleGUI::modulecommands
{
public:
    // Keeps bare references, so nothing here may run once the panel or its module is gone.
    // openMenu sees to that by checking the panel before it passes on an id.
    explicit modulecommands (jModuleGUI& p) : panel (p), module (p.getModule()), engine (p.getEngine()) {}

    // Fills the menu and the table of lines together, so it is meant to run once per object.
    // Submenus share the one numbering, in the order in which lines are added: for a free module
    // without the schematic line, Delete, Move and Replace get 1 to 3, the presets 4 to 7, and
    // "Expand GUI" gets 8.
    juce::PopupMenu createMenu()
    {
        // Null for a module that the catalogue doesn't list. The lines that hang on the entry's
        // flags are then left out.
        const auto* const entry = moduleCatalogue::getInstance().findByUuid (module.getUuid());
        const bool isFree = module.getSplitRole() == 0; // the markers of a split stay where they are

        juce::PopupMenu menu;
        menu.addItem (heading, "Options specific for this module", false);
        menu.addSeparator();
        // Posted, not done at once, so the command is handled after the menu's callback has
        // returned and the panel isn't deleted beneath it. The preset is marked as changed
        // straight away, before the module goes.
        add (menu, { "Delete this module", [this] { panel.postCommandMessage (deleteCommand); } });
        // Moving and replacing only open a chooser here, and nothing has changed if the player
        // backs out. That is why they don't mark the preset.
        add (menu, { .text = "Move this module...",
                     .act = [this] { startMoving(); },
                     .isEnabled = isFree,
                     .changesPreset = false });
        add (menu, { .text = "Replace this module...",
                     .act = [this] { panel.getEditor().requestReplaceModule (module); },
                     .isEnabled = isFree,
                     .changesPreset = false });
        if (entry != nullptr && entry->enableSchematicView)
            addQuietly (menu, "Tweak schematic...", [this] { panel.openTweakUI(); });
        if (isFree)
            menu.addSubMenu ("Module presets...", createPresetMenu());

        menu.addSeparator();
        add (menu, { "Expand GUI", [this] { panel.fold (false); }, !module.isFoldedUp() });
        add (menu, { "Fold up GUI", [this] { panel.fold (true); }, module.isFoldedUp() });
        if (isFree)
        {
            menu.addSeparator();
            menu.addSubMenu ("Quality mode...", createQualityMenu());
        }

        menu.addSeparator();
        add (menu, { "Bypass module", [this] { enable (false); }, !module.isEnabled() });
        add (menu, { "Enable module", [this] { enable (true); }, module.isEnabled() });
        if (entry != nullptr && entry->enableStereoProcessing)
        {
            menu.addSeparator();
            const int channels = module.getChannelsInUse();
            add (menu, { "Run in mono", [this] { module.setChannelsInUse (1); }, channels == 1 });
            add (menu, { "Run in stereo", [this] { module.setChannelsInUse (2); }, channels == 2 });
        }
        // The parameter comes as a var, and the submenu appears only when it holds an int. A
        // module that answers with nothing, or with text, doesn't get it.
        if (const auto algorithm = module.getCircuitParameter (impedanceAlgorithm); algorithm.isInt())
        {
            menu.addSeparator();
            menu.addSubMenu ("Cabinet impedance interaction...", createImpedanceMenu (algorithm));
        }

        menu.addSeparator();
        menu.addSubMenu ("Look of this module...", createLookMenu());
        return menu;
    }

    /** Takes the id of the chosen line, or 0. */
    void run (int id)
    {
        // Ids count from 1, so id 1 is lines[0] and 0 means that nothing was chosen. The upper
        // bound also keeps out the id of headings.
        if (id <= 0 || id > (int) lines.size())
            return;
        auto& played = engine; // the module, its panel and this may go
        // Read before the line acts, as the table may go together with this object.
        const bool changesPreset = lines[(size_t) id - 1].changesPreset;
        lines[(size_t) id - 1].act();
        if (changesPreset)
            played.setPresetModified (true);
    }

private:
    // Shared by the greyed texts that can't be chosen. It has to stay above the number of lines,
    // or it would stand for one of them.
    static constexpr int heading = 1000;
    static constexpr auto impedanceAlgorithm = "iImpedanceAlgorithm";

    // Written in braces without names, the third value is the tick. A line marks the preset as
    // changed unless it says otherwise, so one that merely opens something has to set
    // changesPreset to false.
    struct Line
    {
        juce::String text;
        std::function<void()> act;
        bool isTicked = false, isEnabled = true, changesPreset = true;
    };

    // The id is taken before the line is stored: with three lines in the table the next one gets
    // id 4 and lands at index 3, where run() looks for it.
    void add (juce::PopupMenu& menu, Line added)
    {
        menu.addItem ((int) lines.size() + 1, added.text, added.isEnabled, added.isTicked);
        lines.push_back (std::move (added));
    }

    /** A line that opens something, or that tells by itself when it has changed the preset. */
    void addQuietly (juce::PopupMenu& menu, const char* text, std::function<void()> act)
    {
        add (menu, { .text = text, .act = std::move (act), .changesPreset = false });
    }

    juce::PopupMenu createPresetMenu()
    {
        juce::PopupMenu menu;
        addQuietly (menu, "Load...", [this] { panel.openModulePresetBrowser (false); });
        addQuietly (menu, "Save...", [this] { panel.openModulePresetBrowser (true); });
        addQuietly (menu, "Reset", [this] { engine.resetModule (&module); });
        menu.addSeparator();
        addQuietly (menu, "Explore preset folder...",
                    [this]
                    {
                        // Looked up when the line is chosen, not when the menu is built. The
                        // folder may well be lacking, since openModulePresetBrowser() creates it
                        // only when someone loads or saves.
                        const auto folder = module.getPresetFolder();
                        if (folder.isDirectory())
                            openExternally (folder.getFullPathName(), "Could not open " + folder.getFullPathName());
                        else
                            notifyUser ("There is currently no preset folder for this module. There are no presets.");
                    });
        return menu;
    }

    juce::PopupMenu createQualityMenu()
    {
        juce::PopupMenu menu;
        // The menu is captured by reference because addMode is used only within this function. The
        // action runs long after it has returned, and therefore takes the mode by value.
        const auto addMode = [&] (const char* text, int mode)
        {
            add (menu, { text, [this, mode] { module.setPreferedResampling (mode); },
                         module.getResamplePreference() == mode });
        };
        addMode ("Never resample", 0);
        // Only the wording follows the global option. The module gets mode 1 either way.
        addMode (getQualityModeIgnoreSR() ? "Upsample, always" : "Upsample, if SR is less than 88kHz", 1);
        addMode ("Downsample, if SR is higher than 22kHz", 2);
        menu.addSeparator();
        addMode ("Reset quality mode to factory default", -1);
        return menu;
    }

    // The position of a text is the value that is stored: choosing "Compressed bass, smooth high
    // end (*)", the third, sets 2. Reordering the texts, or putting one in between, would change
    // what stored settings mean.
    juce::PopupMenu createImpedanceMenu (int current)
    {
        juce::PopupMenu menu;
        int algorithm = 0;
        for (const auto* const text : { "Dynamic bass, clear high end", "Compressed bass, clear high end",
                                        "Compressed bass, smooth high end (*)", "Louder bass, clear high end" })
        {
            // Captured by value, as the counter moves on for the next text.
            add (menu, { text,
                         [this, algorithm]
                         {
                             module.setCircuitParameter (impedanceAlgorithm, algorithm);
                             module.reprepare();
                         },
                         current == algorithm });
            ++algorithm;
        }
        menu.addSeparator();
        menu.addItem (heading, "(*) means \"electrically correct\"", false);
        return menu;
    }

    juce::PopupMenu createLookMenu()
    {
        juce::PopupMenu menu;
        addQuietly (menu, "Background image...", [this] { panel.customizeBackgroundImage (true, true); });
        addQuietly (menu, "Knobs...", [this] { panel.customizeKnobs (true, true); });
        addQuietly (menu, "Scales around the knobs...", [this] { panel.customizeBackgroundPanel (true); });
        addQuietly (menu, "Colour of texts and drawings...", [this] { panel.customizeColour(); });
        menu.addSeparator();
        addQuietly (menu, "Use the look that was chosen last", [this] { panel.pasteLook(); });
        addQuietly (menu, "Forget the look that was chosen last", [] { forgetLook(); });
        menu.addSeparator();
        add (menu, { "Back to the original look", [this] { panel.resetLook(); } });
        return menu;
    }

    // Does nothing if the catalogue has no entry to hand to setupMove(), or if the module has left
    // the engine while the menu was open.
    void startMoving()
    {
        const auto* const entry = moduleCatalogue::getInstance().findByUuid (module.getUuid());
        if (entry == nullptr || !engine.containsModule (&module))
            return;
        auto& editor = panel.getEditor();
        auto* const overlay = new moduleselectoverlay (editor, &panel, &editor.getArchive());
        overlay->setupMove (*entry);
        panel.closeWithPanel (*overlay);
    }

    // The change goes directly to the module, past the panel's controls, so they are refreshed
    // afterwards.
    void enable (bool shouldPlay)
    {
        module.setEnabled (shouldPlay);
        panel.refreshControls();
    }

    jModuleGUI& panel;
    jcModule& module;
    jcEngine& engine;
    std::vector<Line> lines; ///< by their ids, from 1
};

// openMenu() returns while the menu is still on the screen. The callback therefore shares
// ownership of the lines, which keeps them and their actions alive until a choice is made or the
// menu is dismissed.
void jModuleGUI::showModuleMenu (const juce::MouseEvent& event)
{
    if (!event.mods.isRightButtonDown())
        return;
    const auto lines = std::make_shared<modulecommands> (*this);
    openMenu (lines->createMenu(), {}, [lines] (int id) { lines->run (id); });
}

void jModuleGUI::openTweakUI()
{
    closeWithPanel (*new TweakUI (&editor, this, module.getArchive(), module.getCircuits()));
}

// The folder is created for loading as well, so that the browser has a place to start from. If
// that fails, the player is told why and no browser opens.
void jModuleGUI::openModulePresetBrowser (bool save)
{
    const auto folder = module.getPresetFolder();
    if (const auto created = folder.createDirectory(); created.failed())
        return editor.showNotification ("Could not create folder for module presets.\n" + created.getErrorMessage());

    browse ("Module presets", ".kormodule", "*.*", save, folder,
            [this, save] (const juce::String& path)
            {
                // Nothing of this panel may be touched after the load, which is why only the
                // branch that saves goes on to report a failure through the editor.
                if (!save)
                    engine.loadModulePreset (&module, path); // this panel goes with the old settings
                else if (const auto saved = engine.saveModulePreset (&module, path); saved.failed())
                    editor.showNotification (saved.getErrorMessage());
            });
}

// The panel owns the browser and keeps one at a time: another call replaces the last one.
// Callbacks that capture the panel rely on this ownership.
void jModuleGUI::browse (const juce::String& title, const juce::String& extension, const juce::String& wildcard,
                         bool save, const juce::File& startFolder, std::function<void (const juce::String&)> callback)
{
    fileBrowser = std::make_unique<FileBrowser>();
    fileBrowser->browse (&editor, title, extension, wildcard, save, startFolder, std::move (callback));
}
