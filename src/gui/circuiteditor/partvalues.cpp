/*
 * Turns a part's parameter into the text shown for it. readPartValue fetches the raw parameter by
 * name and chooses by kind: some kinds go on to formatPartValue, others get a fixed text that
 * ignores what the parameter holds. formatPartValue needs no circuit, so it also serves for a
 * value that comes from elsewhere.
 */
#include "gui/circuiteditor/partvalues.h"

#include "gui/circuiteditor/componentvalues.h"
#include "spice/diodemodels.h"

using enum schematicElementKind;

juce::String formatPartValue (schematicElementKind kind, const juce::var& value)
{
    const auto orUnknown = [&] (const char* unknown)
    {
        const auto text = value.toString();
        return text.isNotEmpty() ? text : juce::String (unknown);
    };
    switch (kind)
    {
        case resistor:
        case adjustableResistor:
        case potentiometer:
            return formatResistorValue (toE24ComponentCode (value));
        case capacitor:
            return formatCapacitorValue (toCapacitorCode (value));
        case diode:
        {
            // A diode's parameter holds the key of its model, and the text shown is the model's
            // display name. A key that the table lacks gives the fixed text, not the key itself.
            const auto* model = findDiodeModel (value.toString());
            return model != nullptr ? model->displayName : juce::String ("Unknown diode");
        }
        case triode:
            return orUnknown ("Unknown triode");
        case tetrode:
            return orUnknown ("Unknown tetrode/pentode");
        case opamp:
            return orUnknown ("Unknown opamp");
        default:
            return value.toString();
    }
}

juce::String readPartValue (II_circuit& circuit, schematicElementKind kind, const juce::String& name)
{
    const auto value = circuit.getParameterRaw (name);
    switch (kind)
    {
        case resistor:
        case adjustableResistor:
        case potentiometer:
            // Resistor codes must be 64-bit and capacitor codes plain int. A parameter of another
            // type, or a void one, gives an empty text instead of being read as a code: an int var
            // 5 passes for a capacitor but not for a resistor.
            return value.isInt64() ? formatPartValue (kind, value) : juce::String();
        case capacitor:
            return value.isInt() ? formatPartValue (kind, value) : juce::String();
        case diode:
        case triode:
        case tetrode:
        case opamp:
        case exposedInteger:
        case exposedFloat:
        case exposedString:
        case exposedTextReport:
            return formatPartValue (kind, value);
        case exposedMemoryBlock:
            return "Click to edit global name map...";
        case parameterTransform:
            return "Click to edit internal parameter transformations...";
        case secondOrderFilter:
        case firstOrderFilter:
            return "Click to edit...";
        case diodeBridge:
            return "Diode bridge";
        case tubeRectifier:
            return "Tube rectifier";
        case transformer:
            return "Transformer";
        case inductor:
            return value.isDouble() ? "Inductance" : "";
        case njfet:
            return "NJFET";
        case fixedVoltage:
            return "Fixed voltage";
        default:
            return "!?";
    }
}
