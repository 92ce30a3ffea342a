#pragma once

#include "engine/core/engineeditor.h"
#include "gui/framework/skin/jcontrolpanel.h"

#include <memory>
#include <vector>

class FileBrowser;
class jcEngine;
class jEngineGUI;
class jpseudomodaldialog;

/** The face of one module: the panel of its skin, whose controls read and set the module's parameters.

    The module owns it and may go at any moment, with the panel: the player's host, a MIDI program change or a click
    loads another preset. Whatever a panel opens is told to closeWithPanel(), and its answers then go nowhere. */
class jModuleGUI : public jControlPanel, public ModuleView, public touchResponse, protected juce::MultiTimer
{
public:
    /** Makes the panel that the module needs. */
    static std::unique_ptr<jModuleGUI> create (jcModule& module, jcEngine& engine, jEngineGUI& editor,
                                               ModuleViewKind kind);
    ~jModuleGUI() override;

    jcModule& getModule() const { return module; }
    jcEngine& getEngine() const { return engine; }
    jEngineGUI& getEditor() const { return editor; }

    /** Has the editor build the view anew, after the panel's look has changed. */
    void postViewRefresh();
    /** Folded panels are a strip, which a click opens; those of pedals never are. */
    void fold (bool shouldBeFolded);
    void applyFoldedHeight();

    /** The dialog closes without an answer when the panel goes. Menus take the panel as their deletion check. */
    void closeWithPanel (jpseudomodaldialog& dialog);

    // The module's menu and its presets
    void showModuleMenu (const juce::MouseEvent&);
    void openModulePresetBrowser (bool save);
    /** Looks inside the module. */
    void openTweakUI();

    // How the player dresses the module: for all views of its kind, or only for the one that is shown
    void customizeBackgroundImage (bool forAllViews, bool refresh);
    void customizeKnobs (bool forAllViews, bool refresh);
    void customizeBackgroundPanel (bool refresh);
    void customizeColour();
    /** Puts on what was chosen last, for whichever module. */
    void pasteLook();
    static void forgetLook();
    void resetLook();

    // genericlistener: the controls and the dialogs
    void say (const juce::String& name, const juce::var& value1, const juce::var& value2,
              const juce::var& value3) override;
    juce::var ask (const juce::String& name, const juce::var& value1, const juce::var& value2,
                   const juce::var& value3) override;

    // ModuleView
    juce::Component& getComponent() override { return *this; }
    /** The dialogs of circuits open over the whole window: a panel may be small, or out of sight. */
    juce::Component* getOuterComponent() override;
    /** A panel that nobody sees waits with it until it is shown. */
    void refreshControls() override;
    /** Also when the player has dressed the module. */
    bool needsReload() override { return chooseViewFile() != viewFileName || readLook() != shownLook; }
    std::optional<ControlRange> findControl (const juce::String& mapName) override;
    void customiseBackground (int refresh) override { customizeBackgroundImage (true, refresh != 0); }
    void customiseControls (int refresh) override { customizeKnobs (true, refresh != 0); }
    void customiseSkin (int refresh) override { customizeBackgroundPanel (refresh != 0); }

    // automationlistener
    void beginGesture (int slot) override;
    void valueChanged (int slot, float value0to1) override;
    void endGesture (int slot) override;
    bool isAutomationAvailable() const override;

    // juce::Component and touchResponse
    bool hitTest (int x, int y) override;
    void handleCommandMessage (int commandId) override;
    void visibilityChanged() override;
    void paintOverBackground (juce::Graphics&) override;
    void paintOverChildren (juce::Graphics&) override;
    /** The plain buttons of a skin lead inside the module. */
    void buttonClicked (juce::Button*) override { openTweakUI(); }
    /** Also of clicks on labels and decoration. */
    void mouseDown (const juce::MouseEvent& event) override { showModuleMenu (event); }
    void mouseUp (const juce::MouseEvent&) override;

protected:
    enum Commands
    {
        refreshCommand = 1,
        deleteCommand = 11,
        loadPresetCommand = 12,
        resetCommand = 13
    };
    enum Timers
    {
        outputActCheck = 1
    };

    jModuleGUI (jcModule&, jcEngine&, jEngineGUI&, ModuleViewKind);
    void timerCallback (int timerId) override;
    /** Opens a menu, unless another one of a module is open. It closes with the panel, and then nobody is called. */
    void openMenu (juce::PopupMenu menu, const juce::PopupMenu::Options& options,
                   std::function<void (int id)> whenClosed);

private:
    class modulecommands;

    struct Look
    {
        juce::String replacedKnobs, knobs, knobBackground, background, colour;
        bool operator== (const Look&) const = default;
    };

    juce::String chooseViewFile() const;
    Look readLook() const;
    juce::String makeViewFileName (const juce::var& channel, const juce::var& view) const;
    void loadSkin();
    bool isStrip() const;
    void reloadWhenNeeded();

    void browse (const juce::String& title, const juce::String& extension, const juce::String& wildcard, bool save,
                 const juce::File& startFolder, std::function<void (const juce::String& path)> callback);
    const juce::String& getLookFileName (bool forAllViews) const { return forAllViews ? baseFileName : viewFileName; }
    void dress (const juce::String& property, const juce::String& value);
    void wearScale (const juce::String& name);
    void storeBackgroundImage (const juce::File& picture, bool forAllViews, bool refresh);
    void choosePicture (const std::vector<std::pair<juce::String, juce::Image>>& pictures,
                        std::function<void (const juce::String& name)> whenChosen);

    jcModule& module;
    jcEngine& engine;
    jEngineGUI& editor;
    const int viewKind;              ///< 0 on the pedal board, 1 among the amplifiers, 2 in the rack
    const juce::String baseFileName; ///< "gui_pedal.xml" or "gui_rack.xml"
    juce::String viewFileName;       ///< the skin that is loaded; it may be that of a channel or of a special view
    Look shownLook;
    int unfoldedHeight = 0;
    bool isSteppingAside = false; ///< silent while the output ACT plays
    bool isStale = false;

    std::vector<SafePointer<jpseudomodaldialog>> dialogs;
    std::unique_ptr<FileBrowser> fileBrowser;
    std::weak_ptr<int> ownMenu; ///< while it is open

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jModuleGUI)
};

/** The first control of that name, in any case; without display-only ones it is the one that sets the value. */
jControl* findControlByMapName (const jControlPanel& panel, const juce::String& name, bool skipDisplayOnly);
