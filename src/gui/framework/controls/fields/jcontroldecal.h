#pragma once

#include "gui/framework/controls/displays/conditionaldisplay.h"

/** A picture that is there only when a value says so. */
class jControlDecal : public ConditionalDisplay
{
public:
    jControlDecal() = default;

    /** The decal takes the size of its picture. */
    void setImage (const juce::Image& newImage);

    bool hitTest (int x, int y) override;
    void renderControl() override;

private:
    juce::Image image;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlDecal)
};
