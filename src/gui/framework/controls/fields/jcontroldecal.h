#pragma once

#include "gui/framework/control/jcontrol.h"

/** A picture that is there only when a value says so. */
class jControlDecal : public jControl
{
public:
    jControlDecal() = default;

    /** The decal takes the size of its picture. */
    void setImage (const juce::Image& newImage);

    /** Shown while the value is this one, or as strongly as an expression of the value x. */
    void setCondition (int value);
    void setExpression (const juce::String& text);

    bool hitTest (int x, int y) override;
    void renderControl() override;
    void onTimer (int timerId) override;
    bool isDisplayOnly() const override { return true; }

private:
    juce::Image image;
    double opacity = 1;
    int shownValue = 1;
    juce::String expression; ///< empty when shownValue counts

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlDecal)
};
