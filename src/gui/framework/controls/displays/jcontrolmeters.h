#pragma once

#include "gui/framework/control/jcontrol.h"

/** A level meter made of two pictures, one of them lit: as much of it shows as the level is high. */
class jControlMeters : public jControl
{
public:
    jControlMeters() = default;

    /** With crossfade the whole picture gets brighter instead, as a lamp does. */
    void setImages (const juce::Image& lit, const juce::Image& unlit, bool shouldCrossfade);

    void renderControl() override;
    int getTipDisplayMs() const override { return 250; }
    bool isDisplayOnly() const override { return true; }

private:
    juce::Image litImage, unlitImage;
    bool isCrossfaded = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlMeters)
};
