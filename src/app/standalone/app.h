#pragma once

#include "app/standalone/mainwindow.h"
#include "app/standalone/watchedplayer.h"
#include "gui/framework/control/windowevents.h"
#include <juce_gui_extra/juce_gui_extra.h>

/** The standalone program: it finds the data folder, brings back what was played last, opens the devices and the
   window, and saves both when it stops. */
class theApp : public juce::JUCEApplication, private juce::Timer
{
public:
    const juce::String getApplicationName() override { return "Corvane Standalone"; }
    const juce::String getApplicationVersion() override { return "0.99"; }
    bool moreThanOneInstanceAllowed() override { return false; }
    void initialise (const juce::String& commandLine) override;
    void systemRequestedQuit() override;
    void shutdown() override;

private:
    void showSplash();
    void timerCallback() override;
    void startPlaying();
    void loadLastState();
    void openDevices();
    juce::Result saveDevices() const;

    const juce::SharedResourcePointer<WindowEvents> events;  ///< also for notices before there is a window
    juce::Component::SafePointer<juce::SplashScreen> splash; ///< stands there while the engine loads
    std::unique_ptr<jAudioProcessorGigEnabled> processor;
    SoundDevices devices;
    WatchedPlayer player{ devices };
    std::unique_ptr<juce::AudioProcessorEditor> editor;
    std::unique_ptr<theWindow> window;
};
