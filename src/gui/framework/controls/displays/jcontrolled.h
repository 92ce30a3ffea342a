#pragma once

#include "gui/framework/controls/displays/conditionaldisplay.h"

/** A lamp. Its light falls on the panel around it; it may pulse. */
class jControlLED : public ConditionalDisplay
{
public:
    jControlLED() = default;

    /** The lamp takes the size of its picture; the socket lies below it. */
    void setImages (const juce::Image& led, const juce::Image& socket, float brightness);
    void setGlow (float newGlow, float newHalo);

    /** Times a second, roughly; 0 for a steady light. */
    void setPulse (double rate);

    bool hitTest (int x, int y) override;
    void moved() override;
    void renderControl() override;
    void onTimer (int timerId) override;

private:
    void drawGlow();
    void drawLitAndUnlit();

    juce::Image ledImage, litLedImage, socketImage;
    juce::Image glow, halo, lit, unlit;
    float glowAmount = 1.0f, haloAmount = 1.0f, amount = 1.0f;

    double pulseRate = 0, pulsePhase = 0, pulse = 1.0;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlLED)
};
