#pragma once

#include "gui/framework/control/jcontrol.h"

/** A frame around what belongs together, with a title in its upper edge. */
class jControlGroup : public jControl
{
public:
    struct Frame
    {
        juce::String title;
        juce::Colour colour;
        juce::Typeface::Ptr typeface;
        // Before the GUI scale
        double fontHeight = 0, thickness = 2, corner = 5;
    };

    jControlGroup() = default;
    void setup (const Frame& newFrame);

    bool hitTest (int, int) override { return false; }
    void renderControl() override;
    bool isDisplayOnly() const override { return true; }

private:
    Frame shown;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlGroup)
};
