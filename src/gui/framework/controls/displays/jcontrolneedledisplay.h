#pragma once

#include "gui/framework/control/jcontrol.h"

/** A needle instrument. The needle has mass: it swings past a sudden level, and blurs when it is fast. */
class jControlNeedleDisplay : public jControl
{
public:
    jControlNeedleDisplay() = default;

    struct Pictures
    {
        juce::Image background, overlay, glow, glass, scale;
    };
    void setImages (const Pictures& newPictures);

    /** In plain size; degrees from upright, clockwise. */
    struct Geometry
    {
        float originX = 60, originY = 87, length = 40;
        float lowDegrees = 40, highDegrees = 135;
    };
    void setGeometry (const Geometry& newGeometry);
    void setDynamics (float newSpeed, float newDamping);

    void moved() override;
    void renderControl() override;
    juce::Rectangle<int> getMovingArea() const override { return movingArea; }
    bool alwaysRepaintOnSet() const override { return !isAtRest; }
    bool isDisplayOnly() const override { return true; }

private:
    juce::Point<float> getTip (float level) const;
    void drawLayers();
    void moveNeedle();

    Pictures images;
    juce::Image baseLayer, frontLayer, withoutNeedle;
    Geometry needle;
    float speed = 1.0f, damping = 0.99f;
    double position = 0, velocity = 0, lastFrame = -1;
    bool isAtRest = false;
    juce::Point<float> lastTip;
    juce::Rectangle<int> movingArea; ///< all that the needle reaches, inside the housing

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlNeedleDisplay)
};
