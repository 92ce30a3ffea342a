#pragma once

#include "gui/framework/control/jcontrol.h"
#include "storage/simplearchive.h"

/** A knob, or a switch with several positions. It has weight: it follows the hand a little late and turns on for a
    moment after a quick movement. */
class jControlFilmstrip : public jControl
{
public:
    jControlFilmstrip();

    /** With a second set of frames below the first, which tells what takes the tint colour. */
    void setFilmstrip (const Filmstrip& newFrames, bool isTintable);
    /** The scale around the knob, in per cent of its plain size. It takes the colour of the labels. */
    void setBackgroundImage (const juce::Image& image, double sizePercent);
    void setTintColour (juce::Colour colour);
    void setReversed (bool shouldBeReversed);
    void setSensitivity (double newSensitivity) { sensitivity = newSensitivity; }
    /** Each click goes on by one position, and from the last one back to the first. */
    void setClickSteps (bool shouldStep) { stepsOnClick = shouldStep; }

    bool hitTest (int x, int y) override;
    void renderControl() override;
    bool isSwitch() const override { return true; }
    bool isContinuous() const override { return true; }
    ControlType getAutomationType() const override;
    int getTipDisplayMs() const override { return 250; }
    bool followsSiblingChanges() const override { return getMapping().isInteger; }
    void onTimer (int timerId) override;
    void rebuildImages() override;
    void valueChanged() override;
    void onMouseDown (const juce::MouseEvent&) override;
    void onMouseUp (const juce::MouseEvent&) override;
    void onMouseDoubleClick (const juce::MouseEvent&) override;
    bool hasUseForWheel() const override { return true; }
    void onMouseWheel (const juce::MouseEvent&, float deltaX, float deltaY) override;

private:
    const Filmstrip& getFrames();
    double getKnobPosition() const;
    juce::Point<int> getFramePlace() const;
    bool turn (double movement);
    bool turnSteps (double movement);
    bool store (const juce::var& value);
    void dragStep (bool isHeld, int ticks);
    juce::Image drawLabel (const juce::String& text) const;

    Filmstrip frames, tintedFrames;
    bool isTintable = false;
    juce::Colour tintColour;
    int frame = 0;
    juce::Image plainBackground, background, topLabel, bottomLabel;
    double backgroundSize = 1.0;

    double sensitivity = 1.0;
    double velocity = 0;
    double exactStep = 0; ///< where a switch is between its positions, while the player drags it
    int ticksLeft = 0;
    double lastTickMs = 0;
    juce::Point<int> dragAnchor;
    bool isReversed = false;
    bool stepsOnClick = false;

    JUCE_DECLARE_NON_COPYABLE_WITH_LEAK_DETECTOR (jControlFilmstrip)
};
