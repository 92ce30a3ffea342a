#pragma once

#include "gui/framework/control/jcontrol.h"

/** Tells which build of the program this is, for those who help others with it. */
class jControlBuildInfo : public jControl
{
public:
    jControlBuildInfo() = default;

    bool hitTest (int, int) override { return false; }
    void renderControl() override;
    bool isDisplayOnly() const override { return true; }

private:
    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlBuildInfo)
};
