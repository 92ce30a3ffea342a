#include "app/standalone/app.h"

#include "common/atomicfile.h"
#include "common/foreignxml.h"
#include "common/readfile.h"
#include "common/screenwords.h"
#include "common/userdoor.h"
#include "engine/jcengine/jcengine.h"
#include "gui/circuiteditor/componentdialog.h"
#include "gui/editor/title/jtitlegui.h"
#include "gui/editor/window/editorsize.h"
#include "gui/editor/window/jenginegui.h"
#include "gui/framework/lookandfeel/lookandfeel.h"
#include "storage/images.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchive.h"
#include <csignal>
#include <iostream>

namespace
{
juce::File getDevicesFile() { return getSharedFile ("livedevices.xml"); }

/** Looking for a JACK server that doesn't run is no fault, but JACK's library would call it one on the terminal. */
void silenceJack()
{
    static juce::DynamicLibrary jack; // stays loaded, or it forgets
    if (!jack.open ("libjack.so.0"))
        return;

    using Callback = void (*) (const char*);
    using Setter = void (*) (Callback);
    for (const auto* name : { "jack_set_error_function", "jack_set_info_function" })
        if (const auto set = (Setter) jack.getFunction (name))
            set ([] (const char*) {});
}
} // namespace

void theApp::initialise (const juce::String&)
{
#if JUCE_LINUX
    // The end of the player's session, or of the terminal, stops the program as Ctrl-C does: with everything saved.
    for (const int end : { SIGTERM, SIGHUP })
        std::signal (end, [] (int) { std::raise (SIGINT); });
#endif
    if (juce::Desktop::getInstance().getDisplays().displays.isEmpty())
    {
        notifyUser ("This program needs a screen.");
        setApplicationReturnValue (1);
        return quit();
    }
    teachScreenWords();
    installDefaultLookAndFeel(); // before the first notice

    const auto located = locateSharedFolder();
    if (auto* const look = dynamic_cast<lookAndFeelCorvane*> (&juce::LookAndFeel::getDefaultLookAndFeel()))
        look->guiScale = (float) EditorSize::getPreferred().scale; // as the editor will
    if (located.failed())
        notifyUser (located.getErrorMessage());
    if (isDataFolderThere (getSharedFolder()) && !getSharedFolder().hasWriteAccess())
        notifyUser ("The data folder can't be written to, so presets and settings will not be saved:\n" +
                    getSharedFolder().getFullPathName());

    if (readOptionFlag ("showsplash", true))
        showSplash();
    startTimer (splash != nullptr ? 100 : 1); // loading keeps this thread busy: the picture must be on the screen
}

void theApp::showSplash()
{
    const auto* const pictures = getDefaultGuiArchive();
    const auto image = pictures != nullptr ? pictures->loadImage ("GUIx2 K5_splash.png", true) : juce::Image();
    if (!image.isValid())
        return;
    const auto scale = EditorSize::getPreferred().scale;
    const auto width = (int) (std::min (image.getWidth(), 800) * scale);
    splash = new juce::SplashScreen ("Vexmoor Corvane", scaleImage (image, (double) width / image.getWidth()), true);
}

void theApp::timerCallback()
{
    stopTimer();
    startPlaying();
    if (splash != nullptr)
        splash->deleteAfterDelay (juce::RelativeTime::seconds (1), true); // since it appeared
}

void theApp::startPlaying()
{
    setStandaloneMode (true);
    installEngineEditor();
    processor = std::make_unique<jAudioProcessorGigEnabled>();
    loadLastState();
    processor->setPlayConfigDetails (2, 2, 44100.0, 512);
    openDevices();

    editor.reset (processor->createEditorIfNeeded());
    window = std::make_unique<theWindow> (*processor, *editor, devices);
    processor->hostCommandListener = window.get();
}

void theApp::loadLastState()
{
    juce::MemoryBlock state;
    const auto live = getLivePresetFile();
    if (loadFile (live, state) && !state.isEmpty() && processor->getEngine().setPresetToEngine (state))
        return processor->getEngine().setPresetModified (readOptionFlag (livePresetModifiedOption, false));

    // The next save would replace it.
    if (const auto kept = live.getSiblingFile ("K5_livepreset.damaged").getNonexistentSibling();
        live.existsAsFile() && live.moveFileTo (kept))
        notifyUser ("What you played last could not be read. It was kept as " + kept.getFullPathName());
    processor->getEngine().setValue ("LOAD_PRESET_FROM_CURRENT_BANK", 0, false, true); // what a newcomer hears
}

void theApp::openDevices()
{
    auto saved = parseForeignXml (getDevicesFile());
    if (saved != nullptr && !saved->hasTagName ("DEVICESETUP"))
        saved = nullptr;

    silenceJack();
    devices.open (saved.get());
    devices.whenChosen = [this, told = juce::String()]() mutable
    {
        const auto error = saveDevices().getErrorMessage();
        if (error != std::exchange (told, error) && error.isNotEmpty()) // not again with each click in a list
            notifyUser ("Your choice of devices could not be saved for the next start.\n" + error);
    };
    player.setProcessor (processor.get());
    devices.addAudioCallback (&player);
    devices.addMidiInputDeviceCallback ({}, &player);
}

juce::Result theApp::saveDevices() const
{
    return isDataFolderThere (getSharedFolder())
               ? writeFileAtomically (getDevicesFile(), devices.getChoice()->toString())
               : juce::Result::ok();
}

/** While there still is a window to say it in, the player hears when something would be lost. */
void theApp::systemRequestedQuit()
{
    const auto saved = window != nullptr ? window->saveLivePreset() : juce::Result::ok();
    if (saved.wasOk())
        return quit();
    askUser ({ "Corvane", saved.getErrorMessage(), { "Quit", "Cancel" } },
             [] (int button)
             {
                 if (button == 0)
                     quit();
             });
}

void theApp::shutdown()
{
    if (processor == nullptr)
        return;

    // Silence first: nothing may play into what is taken down below.
    devices.removeMidiInputDeviceCallback ({}, &player);
    devices.removeAudioCallback (&player);
    player.setProcessor (nullptr);

    // There is no time for notices any more: what can't be saved stands on the terminal. Where nothing is chosen, the
    // folder that holds the last choice may have come after the start.
    if (const auto saved = devices.isAnyChosen() ? saveDevices() : juce::Result::ok(); saved.failed())
        std::cerr << saved.getErrorMessage() << std::endl;

    processor->hostCommandListener = nullptr;
    if (editor != nullptr)
        ComponentDialog::closeAllOver (*editor); // before what plays is saved
    if (window != nullptr)
        if (const auto saved = window->saveLivePreset(); saved.failed())
            std::cerr << saved.getErrorMessage() << std::endl;
    window = nullptr;
    processor->editorBeingDeleted (editor.get());
    editor = nullptr;
    devices.closeAudioDevice();
    processor = nullptr;
}
