/*
 * Lets the player pick a capacitor: SeriesValueDialog edits a capacitor code made from the
 * circuit's parameter, and store() writes that code back as the parameter's new value.
 */
#include "gui/circuiteditor/tweak_capacitor.h"

#include "gui/circuiteditor/componentvalues.h"

tweak_capacitor::tweak_capacitor (const ComponentPlace& place)
    : SeriesValueDialog (place, "tweak_capacitor", toCapacitorCode (place.circuit.getParameterRaw (place.name)),
                         { { 16, 16 },
                           72,
                           136,
                           "Randomize!",
                           { "pF", "pF x 10", "pF X 100", "nF", "nF x 10", "nF X 100", "uF", "uF X 10", "uF X 100" },
                           [] (juce::int64 value) { return formatCapacitorValue (CapacitorCode (value)); } })
{
    listValuesOf (2); // capacitors are always of E24, whatever their code says
    // Comes after the list is filled, since the dialog takes its size from its content.
    fitToContent (true, true);
}

void tweak_capacitor::store() { component.circuit.setParameter (component.name, CapacitorCode (getCode()), false); }
