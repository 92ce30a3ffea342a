#pragma once

#include "app/standalone/audiodeviceselector.h"
#include "gui/framework/dialogs/jpseudomodaldialog.h"

/** The selector, enlarged by the GUI scale: a view that scrolls can't show a component that is enlarged itself. */
class AudioDeviceSelectorWrapper : public juce::Component
{
public:
    AudioDeviceSelectorWrapper (SoundDevices& devices, float scale);

    std::function<void()> whenResized;

    void resized() override;
    void childBoundsChanged (juce::Component*) override;

private:
    jAudioDeviceSelectorComponent selector;
    const float scale;
};

/** The player's audio and MIDI devices, in a dialog over the window. */
class jAudioDevices : public jpseudomodaldialog
{
public:
    /** The archive gives the scale. */
    jAudioDevices (juce::Component* parent, SoundDevices& devices, const jSimpleArchive* archive);

private:
    void fitToSelector();

    AudioDeviceSelectorWrapper wrapper;
    juce::Viewport view;
};
