#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

class genericlistener;

/** Lets the player hear a recording in the file chooser before it is loaded. The engine plays it. */
class audioAuditionFilePreviewComponent : public juce::FilePreviewComponent
{
public:
    /** Without an engine nothing sounds. It outlives the component. */
    explicit audioAuditionFilePreviewComponent (genericlistener* engine);
    ~audioAuditionFilePreviewComponent() override;

    void selectedFileChanged (const juce::File& newFile) override;
    void resized() override;

private:
    void play (const juce::String& path);

    genericlistener* const engine;
    juce::TextButton button{ "Audition" };
    juce::String auditionPath;
};
