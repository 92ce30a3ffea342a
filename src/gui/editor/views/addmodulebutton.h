#pragma once

#include <juce_gui_basics/juce_gui_basics.h>

class genericlistener;
class jSimpleArchive;

/** The plus behind the last module of a view, and the words below it. A click opens the module picker. */
class AddModuleButton : public juce::ImageButton
{
public:
    /** Tells the listener ("jControl", "modulepicker"). */
    AddModuleButton (const jSimpleArchive& archive, const juce::String& pictureName, genericlistener& listener);

    /** To be called by the background that the button lies on. */
    void paintWords (juce::Graphics& g, juce::Colour colour) const;

private:
    const float scale;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (AddModuleButton)
};
