/*
 * Turns a value polled from the listener into a strength between 0 and 1. A skin chooses either a
 * whole number to match or an expression in x, and each choice sets up the mapping for its kind of
 * value. Once startAsking() has run, the timer fetches the value, works out the strength and
 * repaints only on a change.
 */
#include "gui/framework/controls/displays/conditionaldisplay.h"

#include "circuit/parametertransformation.h"
#include "common/foreignexpression.h"
#include "gui/framework/skin/controlbuilder.h"

#include <cmath>

namespace
{
constexpr int askTimer = 7437, askMs = 98;

/** 0 for what is no expression. */
double evaluate (const juce::String& expression, const juce::var& x)
{
    juce::String error;
    const auto parsed = parseForeignExpression (expression, error);
    if (error.isNotEmpty())
        return 0;
    const auto result = parsed.evaluate (parametertransformationscope ((double) x), error);
    // An infinite result counts as 0 here; the clamping in onTimer would otherwise make it full
    // strength.
    return error.isEmpty() && std::isfinite (result) ? result : 0;
}
} // namespace

void ConditionalDisplay::setCondition (int value)
{
    wantedValue = value;
    expression.clear();
    strength = 1;
    auto& mapping = getMapping();
    mapping.isInteger = true;
    mapping.iMin = 0;
    mapping.iMax = 1000000;
    // A value that is already an int survives; anything else starts in the middle of the range.
    if (!mapping.value.isInt())
        mapping.value = 500000;
}

void ConditionalDisplay::setExpression (const juce::String& text)
{
    expression = text;
    strength = 0;
    auto& mapping = getMapping();
    mapping.isInteger = false;
    mapping.fMin = -1000000;
    mapping.fMax = 100000;
    mapping.value = 0.0;
}

void ConditionalDisplay::applyCondition (const ControlBuilder& skin)
{
    if (skin.xml.hasAttribute ("cTopLabel"))
        setExpression (skin.getText ("cTopLabel"));
    else
        setCondition (skin.getInt ("iCondition1", 1));
}

void ConditionalDisplay::startAsking() { startTimer (askTimer, askMs); }

void ConditionalDisplay::onTimer (int timerId)
{
    juce::var answer;
    if (timerId != askTimer || !askListener (getMapName(), answer))
        return;

    auto newStrength = 0.0;
    if (expression.isEmpty())
    {
        setValue (getMapName(), answer);
        newStrength = (int) getMapping().value == wantedValue ? 1.0 : 0.0;
    }
    else
        newStrength = juce::jlimit (0.0, 1.0, evaluate (expression, answer));

    // Smaller steps are not stored either, so a slow drift adds up against the last drawn strength
    // until it is worth a repaint.
    if (std::abs (newStrength - strength) >= 0.002)
    {
        strength = newStrength;
        invalidate();
    }
}
