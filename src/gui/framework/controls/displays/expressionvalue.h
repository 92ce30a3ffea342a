#pragma once

#include <juce_core/juce_core.h>

/** What an expression of a skin gives for a value x; 0 when it is none. */
double evaluateSkinExpression (const juce::String& expression, const juce::var& x);
