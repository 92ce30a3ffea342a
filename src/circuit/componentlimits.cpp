#include "circuit/componentlimits.h"

#include <charconv>
#include <limits>

namespace
{
struct Row
{
    const char* name; ///< of the parameters, in any case
    ComponentLimits limits;
};

constexpr ComponentLimits anyNumber{ -1e6, 1e6, "" };

/** Of circuits that are simulated from their netlist. The first row that fits counts. */
constexpr Row componentRows[]{
    { "CPOT_*", anyNumber }, // the position of a pot
    { "C*", { 1e-15, 1, " farads" } },
    { "R*", { 1e-3, 1e10, " ohms" } },
    { "TRANNY_IMPEDANCE_OHM", { 1, 1e6, " ohms" } },
    { "iImpedanceAlgorithm", { 0, 3, "" } },
    { "*V*", { -1e4, 1e4, " volts" } }, // VHT, BIAS_VOLT, fReferenceVolt
};
} // namespace

ComponentLimits ComponentLimits::of (const II_circuit& circuit, const juce::String& parameter)
{
    // Minus infinity is a setting, too: silence.
    if (parameter.equalsIgnoreCase ("fCircuitGainAdjustDB"))
        return { std::numeric_limits<double>::lowest(), 100, " dB" };
    if (circuit.isSpiceCircuit())
        for (const auto& [name, limits] : componentRows)
            if (parameter.matchesWildcard (name, true))
                return limits;
    return anyNumber;
}

juce::String ComponentLimits::describe() const
{
    const auto write = [] (double value)
    {
        char text[32];
        const auto* const end = std::to_chars (text, text + sizeof (text), value, std::chars_format::fixed).ptr;
        return juce::String (text, size_t (end - text));
    };
    const auto most = write (high) + unit;
    return low > std::numeric_limits<double>::lowest() ? "between " + write (low) + " and " + most
                                                       : "no more than " + most;
}
