#pragma once

#include "gui/framework/control/jcontrol.h"

/** How much of the time the sound takes. The bar shows the newest reading; the tip a smoothed figure, or the average of
    all readings while the mouse is held. */
class jControlCPUguage : public jControl
{
public:
    jControlCPUguage();

    void renderControl() override;
    int getTipDisplayMs() const override { return 250; }
    void onTimer (int timerId) override;
    bool isDisplayOnly() const override { return true; }
    void onMouseDown (const juce::MouseEvent&) override;
    void onMouseUp (const juce::MouseEvent&) override;

private:
    void takeReading (float reading);
    void update();

    std::vector<float> histogram, sinceMouseDown;
    float lastReading = 0, level = 0;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlCPUguage)
};
