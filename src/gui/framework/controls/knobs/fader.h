#pragma once

#include "gui/framework/control/jcontrol.h"

/** What all faders have in common: a thumb that follows the hand along a straight way. */
class Fader : public jControl
{
public:
    bool isContinuous() const override { return true; }
    ControlType getAutomationType() const override { return ControlType::continuous; }
    int getTipDisplayMs() const override { return 250; }
    void onMouseDown (const juce::MouseEvent&) override;
    void onMouseDrag (const juce::MouseEvent&) override;
    void onMouseDoubleClick (const juce::MouseEvent&) override;

protected:
    explicit Fader (bool shouldLieAcross) : isAcross (shouldLieAcross) {}

    /** Where the thumb stands, 0..1. */
    double getThumbPosition() const;
    /** How far the thumb can move, in pixels. */
    void setTravel (int pixels) { travel = pixels; }
    int getTravel() const { return travel; }

    bool isAcross;

private:
    void moveThumb (double position);

    int travel = 0;
    juce::Point<int> dragAnchor;
};
