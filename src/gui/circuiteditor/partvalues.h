#pragma once

#include "circuit/circuitinterface.h"
#include "gui/circuiteditor/schematicelement.h"

/** What the schematic says of a part when it is read: its value, its model, or what a click does. */
juce::String readPartValue (II_circuit& circuit, schematicElementKind kind, const juce::String& name);

/** A parameter in the words of a sort of part, whatever it holds. */
juce::String formatPartValue (schematicElementKind kind, const juce::var& value);
