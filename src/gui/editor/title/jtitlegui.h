#pragma once

#include "gui/framework/dialogs/jpseudomodaldialog.h"
#include "gui/framework/skin/jcontrolpanel.h"

#include <memory>

class jControlImageButton;
class jcEngine;
class jEngineGUI;
class mixerio_forced;
class moduleselect;
class presetmanagerPRESETS;

/** The strip above the chains: presets and tools, the way of the signal, and the buttons that choose what is shown.
   What it doesn't know by name is a value of the engine.

    It opens the dialogs of the program. Some of them are kept, so that they open at once and as they were left. */
class jTitleGUI : public jControlPanel
{
public:
    jTitleGUI (jEngineGUI& editor, jcEngine& engine);
    ~jTitleGUI() override;

    /** A question about the preset closes without an answer: another one has come in its place. */
    void closeQuestion();

    // genericlistener
    void say (const juce::String& name, const juce::var& value1, const juce::var& value2 = {},
              const juce::var& value3 = {}) override;
    juce::var ask (const juce::String& name, const juce::var& value1, const juce::var& value2,
                   const juce::var& value3) override;

    class PresetManagerComponent;
    class StandaloneTempoController;

private:
    struct messages;
    struct ChainButton
    {
        const char* name;
        int chain, viewKind;
    };
    static const ChainButton* findChainButton (const juce::String& name);

    static juce::Rectangle<int> scaled (juce::Rectangle<int> plain, double scale);

    void showView (const ChainButton& chosen);
    void openPresetManager();
    void offerToSaveAsNew();
    void openModulePicker (int indexToReplace);
    void askFirst (const juce::String& text, const juce::String& title, const juce::String& button,
                   const juce::String& messageWhenSure);
    void saveCurrentPreset();
    void toggleGigMode();
    void openUserGuide();

    /** One that is open already stays the only one. */
    template <typename Dialog, typename Opened, typename... Arguments>
    void openOnce (SafePointer<Opened>& opened, Arguments&&... arguments)
    {
        if (opened == nullptr)
            opened = new Dialog (std::forward<Arguments> (arguments)...);
    }

    jEngineGUI& editor;
    jcEngine& engine;

    // Kept
    std::unique_ptr<presetmanagerPRESETS> presetManager;
    std::unique_ptr<moduleselect> modulePickers[3]; ///< for each kind of view

    SafePointer<juce::Component> about, preferences;
    SafePointer<jpseudomodaldialog> question;
    SafePointer<mixerio_forced> inputMixer, outputMixer, instrumentModeler;
    std::unique_ptr<StandaloneTempoController> tempo;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jTitleGUI)
};

/** The program calls it as it starts: there is no host that gives a tempo, and there is a gig mode. */
void setStandaloneMode (bool isStandalone);
bool isStandaloneMode();
