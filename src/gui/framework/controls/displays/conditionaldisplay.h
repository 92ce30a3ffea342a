#pragma once

#include "gui/framework/control/jcontrol.h"

class ControlBuilder;

/** What lamps and decals have in common: they are seen while a value is a certain one, or as strongly as an expression
    of the value x says. */
class ConditionalDisplay : public jControl
{
public:
    void setCondition (int value);
    void setExpression (const juce::String& text);
    /** Takes one or the other from a skin. */
    void applyCondition (const ControlBuilder& skin);

    void onTimer (int timerId) override;
    bool isDisplayOnly() const override { return true; }

protected:
    /** Asks for the value from now on. */
    void startAsking();
    double getStrength() const { return strength; }

private:
    double strength = 1; ///< 0..1
    int wantedValue = 1;
    juce::String expression; ///< empty when wantedValue counts
};
