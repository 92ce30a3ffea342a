/*
 * Turns the file selected in a chooser into a path that the button sends to the engine, with an
 * empty path as the order to stop.
 */
#include "gui/act/audioauditionfilepreviewcomponent.h"

#include "circuit/genericlistener.h"

audioAuditionFilePreviewComponent::audioAuditionFilePreviewComponent (genericlistener* engineToPlay)
    : engine (engineToPlay)
{
    addAndMakeVisible (button);
    button.setEnabled (false);
    button.onClick = [this] { play (auditionPath); };
    if (engine != nullptr)
        engine->say ("audition_gain", 0.0);
    setSize (64, 26);
}

audioAuditionFilePreviewComponent::~audioAuditionFilePreviewComponent() { play ({}); }

/** The file that plays already stops, and so does everything with an empty path. */
void audioAuditionFilePreviewComponent::play (const juce::String& path)
{
    if (engine != nullptr)
        engine->say ("audition_absolute_path", path);
}

void audioAuditionFilePreviewComponent::selectedFileChanged (const juce::File& newFile)
{
    // Stops the previous recording first, or it would go on while another file is selected.
    play ({});
    // Folders fail the first test. The extension is compared without regard to case, so "Take.WAV"
    // enables the button.
    const bool isRecording = newFile.existsAsFile() && newFile.hasFileExtension ("wav;ogg;opus");
    auditionPath = isRecording ? newFile.getFullPathName() : juce::String();
    button.setEnabled (isRecording);
}

void audioAuditionFilePreviewComponent::resized() { button.setBounds (8, 4, getWidth() - 8, 22); }
