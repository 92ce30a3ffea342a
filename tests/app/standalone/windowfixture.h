#pragma once

#include "app/standalone/mainwindow.h"
#include "app/standalone/soundcard.h"
#include "app/standalone/watchedplayer.h"
#include "gui/editor/editorfixture.h"
#include "storage/jpresetmanager.h"

/** The program's window, a sound card that plays through it, and a hand. */
class WindowFixture : public EditorFixture
{
protected:
    WindowFixture()
    {
        setStandaloneMode (true);
        processor = std::make_unique<jAudioProcessorGigEnabled>();
        getEngine().setValue ("monoize", 0, true, true);
        processor->setPlayConfigDetails (2, 2, 44100.0, 512);
    }

    ~WindowFixture() override
    {
        devices.removeAudioCallback (&player);
        devices.closeAudioDevice();
        player.setProcessor (nullptr);
        processor->hostCommandListener = nullptr;
        window = nullptr;
        close();
        setStandaloneMode (false);
    }

    jAudioProcessorGigEnabled& getGig() const { return dynamic_cast<jAudioProcessorGigEnabled&> (*processor); }

    void openProgram()
    {
        editor.reset (dynamic_cast<jEngineGUI*> (processor->createEditorIfNeeded()));
        window = std::make_unique<theWindow> (getGig(), *editor, devices);
        processor->hostCommandListener = window.get();
        giveKeyboard (*window);
    }

    void openSoundCard()
    {
        player.setProcessor (processor.get());
        devices.addAudioCallback (&player);
        devices.open (nullptr);
    }

    /** What comes out of the sound card from now on. */
    static SoundCard::Loudness listen (int milliseconds = 60)
    {
        SoundCard::opened->startListening();
        wait (milliseconds);
        return SoundCard::opened->getHeard();
    }

    /** Opens a menu of the bar and chooses one of its lines. */
    void chooseFromMenu (const juce::String& menu, const juce::String& line)
    {
        auto* const item = findComponent<juce::Component> (
            [&menu] (juce::Component& component)
            {
                const auto* const handler = component.getAccessibilityHandler();
                return handler != nullptr && handler->getTitle() == menu;
            },
            window->getMenuBarComponent());

        // A menu closes when its window loses the keyboard, which nobody holds for it here.
        const auto isOpen = [&line] { return findMenuLine (line) != nullptr; };
        for (int tries = 0; item != nullptr && tries < 10; ++tries)
        {
            giveKeyboard (*window);
            mouse.click (*item);
            wait (300); // a menu ignores the first moments
            if (isOpen())
            {
                mouse.click (*findMenuLine (line));
                wait (50);
                return;
            }
        }
        throw std::runtime_error ((line + " can't be chosen").toStdString());
    }

    TestDevices devices;
    WatchedPlayer player{ devices };
    std::unique_ptr<theWindow> window;
};
