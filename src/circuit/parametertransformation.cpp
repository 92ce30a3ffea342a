#include "circuit/parametertransformation.h"

#include "common/foreignexpression.h"
#include "common/userdoor.h"

#include <algorithm>
#include <cmath>

namespace
{
/** A logarithmic potentiometer that reaches a part of its resistance at half its way. */
struct Taper
{
    const char* name;
    double k;       ///< from exp (-2k) at 0 to 1 at the end
    double inverse; ///< base constant of the inverse taper
};

constexpr Taper tapers[] = {
    { "LogTaperA", 2.302585092994046, 0.1 },   { "LogTaper10", 2.302585092994046, 0.1 },
    { "LogTaper05", 2.995732273553991, 0.05 }, { "LogTaper15", 1.8971199848858813, 0.15 },
    { "LogTaper20", 1.6094379124341003, 0.2 }, { "LogTaper25", 1.3862943611198906, 0.25 },
    { "LogTaperB", 1.2039728043259361, 0.3 },  { "LogTaper30", 1.2039728043259361, 0.3 },
};

double logTaper (double position, double k) { return std::exp (-2 * k * (1 - std::clamp (position, 0.0, 1.0))); }

double inverseLogTaper (double value, double b)
{
    return std::clamp ((std::exp (value * b) - 1) / (std::exp (b) - 1), 0.0, 1.0);
}

struct OneArgumentFunction
{
    const char* name;
    double (*function) (double);
};

constexpr OneArgumentFunction functions[] = {
    { "sin", [] (double v) { return std::sin (v); } },
    { "cos", [] (double v) { return std::cos (v); } },
    { "tan", [] (double v) { return std::tan (v); } },
    { "abs", [] (double v) { return std::abs (v); } },
    { "fabs", [] (double v) { return std::abs (v); } },
    { "exp", [] (double v) { return std::exp (v); } },
    { "log", [] (double v) { return v > 0 ? std::log (v) : -1e9; } },
};

/** The value at a whole position of the table; the first and the last value go on beyond the ends. */
double lookUp (double v, const double* table, int size)
{
    if (size == 0)
        return v;
    return v >= 1 ? table[(int) std::min (v, size - 1.0)] : table[0];
}

/** Straight lines through the pairs (x, y), which ascend or descend in x; constant beyond the ends. */
double interpolate (double v, const double* pairs, int count)
{
    const auto px = [&] (int i) { return pairs[2 * i]; };
    const auto py = [&] (int i) { return pairs[2 * i + 1]; };
    const double direction = px (count - 1) >= px (0) ? 1 : -1;

    if (!(direction * v > direction * px (0)))
        return py (0);
    for (int i = 1; i < count; ++i)
        if (direction * v < direction * px (i))
            return py (i - 1) + (py (i) - py (i - 1)) * (v - px (i - 1)) / (px (i) - px (i - 1));
    return py (count - 1);
}
} // namespace

juce::Expression parametertransformationscope::getSymbolValue (const juce::String& symbol) const
{
    return juce::Expression (symbol.equalsIgnoreCase ("x") ? x : 0.0);
}

double parametertransformationscope::evaluateFunction (const juce::String& name, const double* arguments,
                                                       int numArguments) const
{
    const auto is = [&] (const char* other) { return name.equalsIgnoreCase (other); };

    if (numArguments >= 1)
    {
        if (is ("min"))
            return *std::min_element (arguments, arguments + numArguments);
        if (is ("max"))
            return *std::max_element (arguments, arguments + numArguments);
        if (is ("lut"))
            return lookUp (arguments[0], arguments + 1, numArguments - 1);
        if (is ("flut"))
        {
            constexpr int maxPairs = 19;
            const int numPairs = (numArguments - 1) / 2;
            if (numArguments % 2 == 0)
                notifyUser ("Syntax error in function evaluation of spice circuit transformation.");
            else if (numPairs > maxPairs)
                notifyUser ("Syntax error. Too many input pairs in FLUT expression.");
            else if (numPairs > 0)
                return interpolate (arguments[0], arguments + 1, numPairs);
            return arguments[0];
        }
    }

    if (numArguments == 1)
    {
        for (const auto& function : functions)
            if (is (function.name))
                return function.function (arguments[0]);
        for (const auto& taper : tapers)
        {
            if (is (taper.name))
                return logTaper (arguments[0], taper.k);
            if (name.equalsIgnoreCase (juce::String ("Inv") + taper.name))
                return inverseLogTaper (arguments[0], taper.inverse);
        }
    }

    return Scope::evaluateFunction (name, arguments, numArguments);
}

juce::var transformParameter (const juce::String& expression, const juce::var& raw,
                              const std::function<void (const juce::String&)>& report)
{
    if (expression.isEmpty() || !(raw.isDouble() || raw.isInt() || raw.isInt64()))
        return raw;

    juce::String error;
    double result = 0;
    const auto parsed = parseForeignExpression (expression, error);
    if (error.isNotEmpty())
    {
        report ("Equation parse error: " + error);
    }
    else
    {
        result = parsed.evaluate (parametertransformationscope (raw), error);
        if (error.isNotEmpty())
            report ("Equation evaluation error: " + error);
    }

    if (!std::isfinite (result))
        return raw;
    if (raw.isInt())
        return juce::roundToInt (result);
    if (raw.isInt64())
        return (juce::int64) result;
    return result;
}
