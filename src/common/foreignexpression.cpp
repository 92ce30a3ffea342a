#include "common/foreignexpression.h"

juce::Expression parseForeignExpression (const juce::String& text, juce::String& error)
{
    constexpr int mostLevels = 1000;
    if (text.retainCharacters ("(+-*/").length() > mostLevels)
    {
        error = "The expression is too long";
        return {};
    }
    return { text, error };
}
