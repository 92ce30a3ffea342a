#pragma once

#include "gui/framework/control/jcontrol.h"
#include "gui/framework/controls/displays/textproperties.h"

/** A text on a panel, as large as its letters. With a timer it shows a value that changes. */
class jControlTextLabel : public jControl
{
public:
    jControlTextLabel() = default;

    void setText (const textproperties_jcontrol& newStyle);
    /** A width or height below 1 follows the text. */
    void setFixedSize (int width, int height);
    void setTextColour (juce::Colour newColour);
    int getTextWidth() const;

    bool hitTest (int, int) override { return false; }
    void renderControl() override;
    bool isDisplayOnly() const override { return true; }
    void valueChanged() override;

private:
    void textPropertiesChanged();

    textproperties_jcontrol style;
    int fixedWidth = 0, fixedHeight = 0;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlTextLabel)
};
