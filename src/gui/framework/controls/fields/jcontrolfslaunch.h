#pragma once

#include "gui/framework/control/jcontrol.h"

/** A button that opens a folder or a document of the shared data folder in the player's own program for it. */
class jControlFSlaunch : public jControl
{
public:
    jControlFSlaunch() = default;
    /** The message, if any, is shown together with where it leads. */
    void set (const juce::String& newPath, const juce::String& newMessage);

    void resized() override;
    void renderControl() override;
    void onMouseDown (const juce::MouseEvent&) override;

private:
    juce::String path, message;
    juce::Image picture;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlFSlaunch)
};
