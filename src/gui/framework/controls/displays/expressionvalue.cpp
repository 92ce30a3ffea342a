/*
 * Parses the expression anew on each call and evaluates it with x as a double; a parse error, an
 * evaluation error and an infinite or NaN result all give 0.
 */
#include "gui/framework/controls/displays/expressionvalue.h"

#include "circuit/parametertransformation.h"
#include "common/foreignexpression.h"

#include <cmath>

double evaluateSkinExpression (const juce::String& expression, const juce::var& x)
{
    juce::String error;
    const auto parsed = parseForeignExpression (expression, error);
    if (error.isNotEmpty())
        return 0;
    const auto result = parsed.evaluate (parametertransformationscope ((double) x), error);
    return error.isEmpty() && std::isfinite (result) ? result : 0;
}
