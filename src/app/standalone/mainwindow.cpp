#include "app/standalone/mainwindow.h"

#include "common/atomicfile.h"
#include "common/userdoor.h"
#include "storage/sharedfolder.h"

juce::File getLivePresetFile() { return getSharedFile ("K5_livepreset.dat"); }

theWindow::theWindow (jAudioProcessorGigEnabled& p, juce::AudioDeviceManager& d)
    : juce::DocumentWindow ("Corvane", juce::Colours::lightgrey, minimiseButton | closeButton), processor (p),
      devices (d)
{
    processor.setMainWindow (this);
    setContentOwned (processor.createEditorIfNeeded(), true);
    setUsingNativeTitleBar (true);
    setMenuBar (this);
    centreWithSize (getWidth(), getHeight());
    setVisible (true);
}

theWindow::~theWindow()
{
    deviceDialog.deleteAndZero();
    processor.setMainWindow (nullptr);
    setMenuBar (nullptr);
    clearContentComponent();
}

void theWindow::say (const juce::String& name, const juce::var&, const juce::var&, const juce::var&)
{
    if (name == "autosave")
    {
        if (const auto saved = saveLivePreset(); saved.failed())
            notifyUser (saved.getErrorMessage());
    }
    else if (name == "audioMidiSettings")
        showAudioSettings();
}

void theWindow::closeButtonPressed() { juce::JUCEApplication::getInstance()->systemRequestedQuit(); }

juce::Result theWindow::saveLivePreset()
{
    if (!getSharedFolder().isDirectory())
        return juce::Result::ok(); // nothing was loaded from there, and the player has been told

    juce::MemoryBlock state;
    processor.getStateInformation (state);
    const auto written = writeFileAtomically (getLivePresetFile(), state);
    return written.wasOk() ? written
                           : juce::Result::fail ("What you play could not be saved for the next start. The last saved "
                                                 "state is still there.\n" +
                                                 written.getErrorMessage());
}

juce::StringArray theWindow::getMenuBarNames() { return { "File" }; }

juce::PopupMenu theWindow::getMenuForIndex (int, const juce::String&)
{
    juce::PopupMenu menu;
    menu.addItem (audioAndMidiDevices, "Audio and Midi Devices...");
    menu.addSeparator();
    menu.addItem (exitProgram, "Exit");
    return menu;
}

void theWindow::menuItemSelected (int item, int)
{
    if (item == audioAndMidiDevices)
        showAudioSettings();
    else if (item == exitProgram)
        closeButtonPressed();
}

void theWindow::showAudioSettings()
{
    if (deviceDialog != nullptr)
        return deviceDialog->toFront (true);

    auto selector =
        std::make_unique<juce::AudioDeviceSelectorComponent> (devices, 1, 2, 1, 2, true, false, true, false);
    selector->setSize (500, 450);

    juce::DialogWindow::LaunchOptions dialog;
    dialog.content.setOwned (selector.release());
    dialog.dialogTitle = "Audio and Midi Devices";
    dialog.dialogBackgroundColour = getLookAndFeel().findColour (juce::ResizableWindow::backgroundColourId);
    dialog.componentToCentreAround = this;
    dialog.resizable = false;
    deviceDialog = dialog.launchAsync();
}
