#pragma once

#include "gui/framework/control/jcontrol.h"

/** A plain area of one colour. */
class jControlColouredField : public jControl
{
public:
    jControlColouredField() = default;
    /** The corner's radius is that before the GUI scale. */
    void setLook (juce::Colour newColour, double newCorner);

    void renderControl() override;
    bool isDisplayOnly() const override { return true; }

private:
    juce::Colour colour;
    double corner = 0;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlColouredField)
};
