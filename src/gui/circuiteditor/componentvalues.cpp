/*
 * Writes component codes as text with a fitting prefix, and reads capacitor codes from parameters.
 */
#include "gui/circuiteditor/componentvalues.h"

#include <initializer_list>

namespace
{
struct Prefix
{
    double factor;
    const char* letter;
};

/** With the first prefix that the value reaches; the last one takes the rest. */
juce::String withPrefix (double value, std::initializer_list<Prefix> prefixes, const char* unit)
{
    auto chosen = prefixes.begin();
    // Stops at the last entry at the latest. 4700 is below 1e6 but not below 1e3, which gives
    // "4.70 k".
    while (chosen + 1 != prefixes.end() && value < chosen->factor)
        ++chosen;
    return juce::String (value / chosen->factor, 2) + " " + chosen->letter + unit;
}
} // namespace

juce::String formatResistorValue (ResistorCode code)
{
    return withPrefix (ohmsOf (code), { { 1e6, "M" }, { 1e3, "k" }, { 1, "" } }, "Ohm");
}

juce::String formatCapacitorValue (CapacitorCode code)
{
    return withPrefix (faradsOf (code), { { 1e-6, "u" }, { 1e-9, "n" }, { 1e-12, "p" }, { 1, "" } }, "Farad");
}

CapacitorCode toCapacitorCode (const juce::var& value)
{
    // An integer is taken as a code; without this test it would end up as 1 nF.
    if (value.isInt())
        return value;
    return capacitorComponentCode (value.isDouble() ? double (value) : 1e-9);
}
