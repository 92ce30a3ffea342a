#pragma once

#include "app/standalone/audiodevices.h"
#include "app/standalone/gigpanel.h"
#include "engine/core/audioprocessorgig.h"
#include "gui/editor/module/filebrowser.h"

/** The main window: the editor below a menu bar, and in gig mode the gig's panel over it. The processor's requests to
    the program arrive here. */
class theWindow : public juce::DocumentWindow,
                  private juce::MenuBarModel,
                  public genericlistener,
                  private juce::ComponentListener
{
public:
    /** All three outlive the window. */
    theWindow (jAudioProcessorGigEnabled& processor, juce::AudioProcessorEditor& editor, SoundDevices& devices);
    ~theWindow() override;

    void say (const juce::String& name, const juce::var& value1, const juce::var& value2,
              const juce::var& value3) override;
    juce::var ask (const juce::String& name, const juce::var&, const juce::var&, const juce::var&) override;
    void handleCommandMessage (int commandId) override;
    void closeButtonPressed() override;
    /** The desktop has changed, as when a laptop is docked. */
    void parentSizeChanged() override;
    /** A message box, which has a window of its own, has come or gone. */
    void activeWindowStatusChanged() override;
    void paintOverChildren (juce::Graphics&) override;

    /** Writes what plays now, so that the next start brings it back. The old file stays until the new one is whole. */
    juce::Result saveLivePreset();

private:
    enum MenuItem
    {
        audioAndMidiDevices = 1,
        exitProgram = 2,
        about = 3,
        userGuide = 4,
        webSite = 5,
        loadGigItem = 8,
        saveGigItem = 9
    };

    juce::StringArray getMenuBarNames() override;
    juce::PopupMenu getMenuForIndex (int index, const juce::String& name) override;
    void menuItemSelected (int item, int index) override;

    void componentMovedOrResized (juce::Component&, bool wasMoved, bool wasResized) override;
    void fitEditor();

    void setGigMode (bool isOn);
    void toggleGigMode();
    void refreshGigSlots();
    void showAudioSettings();
    void loadGig();
    void saveGig();

    jAudioProcessorGigEnabled& processor;
    SoundDevices& devices;
    juce::AudioProcessorEditor& shown;
    jEngineGUI* const editor; ///< the same; null where the data folder is missing

    juce::Component content;
    std::unique_ptr<gigPanel> gig;
    FileBrowser gigFiles;
    juce::Component::SafePointer<jAudioDevices> deviceDialog;
};

/** Where the live preset lies. */
juce::File getLivePresetFile();
/** Says whether it holds changes that weren't saved in its own preset. */
constexpr auto livePresetModifiedOption = "livepreset_modified";
