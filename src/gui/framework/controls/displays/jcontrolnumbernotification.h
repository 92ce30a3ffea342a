#pragma once

#include "gui/framework/control/jcontrol.h"

/** The round badge that counts the modules of a view. A click switches all of them off or on. */
class jControlNumberNotification : public jControl
{
public:
    jControlNumberNotification();

    void setColour (juce::Colour newColour);

    bool hitTest (int, int) override { return count > 0; }
    void renderControl() override;
    ControlType getAutomationType() const override { return ControlType::toggle; }
    int getTipDisplayMs() const override { return 250; }
    void onTimer (int timerId) override;
    void valueChanged() override;
    void onMouseMove (const juce::MouseEvent&) override;
    void onMouseExit (const juce::MouseEvent&) override;
    void onMouseDown (const juce::MouseEvent&) override;

private:
    void hover (bool isOver);

    juce::Colour colour{ 0xffff0000 };
    int count = -1;
    bool areModulesEnabled = true, isUnderMouse = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlNumberNotification)
};
