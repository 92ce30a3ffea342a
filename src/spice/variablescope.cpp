#include "spice/variablescope.h"

#include "circuit/componentlimits.h"
#include "common/foreignexpression.h"
#include "spice/componentcodes.h"
#include "spice/pottapers.h"

#include <algorithm>
#include <cmath>

namespace
{
const spiceNamedValue* find (const variablescope::Results* results, const juce::String& name)
{
    if (results != nullptr)
        for (const auto& result : *results)
            if (result.name.equalsIgnoreCase (name))
                return &result;
    return nullptr;
}
} // namespace

juce::Expression variablescope::getSymbolValue (const juce::String& symbol) const
{
    return juce::Expression (valueOf (symbol));
}

double variablescope::valueOf (const juce::String& symbol) const
{
    if (symbol.equalsIgnoreCase ("PI"))
        return juce::MathConstants<double>::pi;
    if (symbol.equalsIgnoreCase ("TWOPI") || symbol.equalsIgnoreCase ("TWO_PI"))
        return juce::MathConstants<double>::twoPi;
    if (const juce::String prefix ("META_OUTZ_R"); symbol.startsWithIgnoreCase (prefix))
        return sourceImpedance (symbol.substring (prefix.length()));
    if (symbol.startsWithIgnoreCase ("POSITION_"))
        return potPosition (symbol);

    for (const auto& entry : values)
        if (entry.name.equalsIgnoreCase (symbol))
        {
            const auto limits = ComponentLimits::of (circuit, entry.name);
            const auto value = circuit.getParameterRaw (entry.name);
            if (value.isDouble())
                return limits.hold (value);
            if (value.isInt64() && entry.name.startsWithIgnoreCase ("R"))
                return limits.hold (ohmsOf (static_cast<juce::int64> (value)));
            if (value.isInt() && entry.name.startsWithIgnoreCase ("C"))
                return limits.hold (faradsOf (static_cast<int> (value)));
            return limits.hold (0);
        }

    if (symbol.startsWithIgnoreCase ("V") || symbol.startsWithIgnoreCase ("I"))
        if (const auto* result = find (opResults, symbol))
            return result->value;
    if (symbol.startsWithIgnoreCase ("dV") || symbol.startsWithIgnoreCase ("dI"))
        if (const auto* result = find (sweepResults, symbol))
            return result->value;

    // A parameter without an entry, such as the voltage that the supply reported.
    if (const auto value = circuit.getParameterRaw (symbol); value.isDouble())
        return value;

    notifyAbout (circuit, "In circuit " + circuit.getTypeName() + ", the variable " + symbol +
                              " could not be resolved. This is probably due to an error in the spice netlist.");
    return 0;
}

double variablescope::sourceImpedance (const juce::String& pinName) const
{
    const int pin = circuit.findInputPin (pinName);
    const auto impedance = pin >= 0 ? circuit.getUpstreamOutputProperty (pin, "OUTZ") : juce::var();
    return impedance.isDouble() ? static_cast<double> (impedance) : 1.0;
}

double variablescope::potPosition (const juce::String& symbol) const
{
    const double position = circuit.getParameter (symbol);
    const auto code = toE24ComponentCode (circuit.getParameterRaw (symbol.fromFirstOccurrenceOf ("_", false, false)));
    const double tapered = getPotTaper (taperOf (code)).evaluate (std::isfinite (position) ? position : 0.0);
    return juce::jlimit (0.0, 1.0, tapered);
}

double variablescope::evaluateFunction (const juce::String& name, const double* arguments, int count) const
{
    const auto is = [&] (const char* wanted) { return name.equalsIgnoreCase (wanted); };
    if (count >= 1 && is ("min"))
        return *std::min_element (arguments, arguments + count);
    if (count >= 1 && is ("max"))
        return *std::max_element (arguments, arguments + count);
    if (count == 1)
    {
        const double x = arguments[0];
        if (is ("sqrt"))
            return std::sqrt (x);
        if (is ("sin"))
            return std::sin (x);
        if (is ("cos"))
            return std::cos (x);
        if (is ("tan"))
            return std::tan (x);
        if (is ("abs") || is ("fabs"))
            return std::abs (x);
        if (is ("log"))
            return x > 0 ? std::log (x) : -1e9;
        if (is ("exp"))
            return std::exp (x);
    }
    return Scope::evaluateFunction (name, arguments, count);
}

double evaluateSpiceExpression (II_circuit& circuit, const juce::String& text,
                                const std::vector<stageValueEntry>& values, const variablescope::Results* opResults,
                                const variablescope::Results* sweepResults)
{
    juce::String error;
    const auto expression = parseForeignExpression (text, error);
    if (error.isNotEmpty())
    {
        notifyAbout (circuit, "Spice netlist parse error: " + error);
        return 0;
    }

    const double value = expression.evaluate (variablescope (circuit, values, opResults, sweepResults), error);
    if (error.isNotEmpty())
        notifyAbout (circuit, "Spice netlist evaluation error: " + error);
    return value;
}

void notifyAbout (II_circuit& circuit, const juce::String& text)
{
    if (auto* memory = dynamic_cast<NoticeMemory*> (&circuit))
        if (!memory->toldNotices.addIfNotAlreadyThere (text))
            return;

    circuit.getModule()->showNotification (text);
}
