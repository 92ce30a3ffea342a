#include "common/foreignexpression.h"

juce::Expression parseForeignExpression (const juce::String& text, juce::String& error)
{
    constexpr int mostLevels = 500; // fit into the smallest stack that a thread gets on any system
    if (text.retainCharacters ("(+-*/").length() > mostLevels)
    {
        error = "the expression is too long";
        return {};
    }
    return { text, error };
}
