#include "common/foreignexpression.h"

#include <cstring>

namespace
{
/** What may make juce::Expression call itself once more. The point within a number doesn't. */
int countLevels (const juce::String& text)
{
    int levels = 0;
    for (auto next = text.getCharPointer(); !next.isEmpty();)
    {
        const auto character = next.getAndAdvance();
        if (character == '.' ? !next.isDigit() : character < 128 && std::strchr ("(+-*/", (int) character) != nullptr)
            ++levels;
    }
    return levels;
}
} // namespace

juce::Expression parseForeignExpression (const juce::String& text, juce::String& error)
{
    constexpr int longestText = 20000;
    constexpr int mostLevels = 500; // fit into the smallest stack that a thread gets on any system
    if (text.length() > longestText || countLevels (text) > mostLevels)
    {
        error = "the expression is too long";
        return {};
    }
    return { text, error };
}
