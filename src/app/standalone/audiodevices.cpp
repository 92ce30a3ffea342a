/*
 * Shows the device selector, enlarged by the GUI scale, in a scrolling view inside a dialog. A new
 * selector size travels outwards: the wrapper takes the scaled size, its resized() calls
 * whenResized, and the dialog fits first the view and then itself.
 */
#include "app/standalone/audiodevices.h"

#include "gui/framework/control/guiscale.h"
#include "storage/simplearchive.h"

// The selector in its size
AudioDeviceSelectorWrapper::AudioDeviceSelectorWrapper (SoundDevices& devices, float guiScale)
    : selector (devices), scale (guiScale)
{
    selector.setTransform (juce::AffineTransform::scale (scale));
    addAndMakeVisible (selector);
    childBoundsChanged (&selector);
}

void AudioDeviceSelectorWrapper::childBoundsChanged (juce::Component*)
{
    // The transform leaves the selector's own width and height unscaled, so they are multiplied
    // here: 500 at a scale of 1.5 gives 750.
    setSize ((int) ((float) selector.getWidth() * scale), (int) ((float) selector.getHeight() * scale));
}

void AudioDeviceSelectorWrapper::resized()
{
    // Empty while the wrapper's constructor runs, which already sets a size.
    if (whenResized)
        whenResized();
}

// The dialog
jAudioDevices::jAudioDevices (juce::Component* parent, SoundDevices& devices, const jSimpleArchive* archive)
    : jpseudomodaldialog (parent, nullptr, archive, "Audio & MIDI devices"),
      wrapper (devices, archive != nullptr ? (float) archive->getScale() : 1.0f)
{
    view.setViewedComponent (&wrapper, false);
    view.setScrollBarsShown (true, false);
    view.setScrollBarThickness ((int) (8 * getGuiScaling (this))); // beside the lists
    addAndMakeVisible (view);
    fitToSelector();
    wrapper.whenResized = [this] { fitToSelector(); };
}

void jAudioDevices::fitToSelector()
{
    // A selector higher than the room is cut off here and scrolls.
    view.setSize (wrapper.getWidth(), std::min (wrapper.getHeight(), getRoomForList()));
    fitToContent (false, false);
}
