#pragma once

#include <juce_core/juce_core.h>

/** Parses an expression that may come from anywhere. juce::Expression calls itself for every bracket, operator
    and point between names, so a text of very many, which nobody writes, counts as an error. */
juce::Expression parseForeignExpression (const juce::String& text, juce::String& error);
