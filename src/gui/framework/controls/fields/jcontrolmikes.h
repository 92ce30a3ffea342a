#pragma once

#include "gui/framework/control/jcontrol.h"

/** The picture of the microphone whose name is the value. */
class jControlMikes : public jControl
{
public:
    jControlMikes() = default;
    void setLook (const juce::String& library, bool hasGlass);

    void renderControl() override;
    bool isDisplayOnly() const override { return true; }
    bool followsSiblingChanges() const override { return true; }

private:
    juce::String library; ///< its folder below the shared one
    bool isBehindGlass = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlMikes)
};
