#pragma once

#include "gui/circuiteditor/schematicelement.h"

#include <functional>
#include <vector>

/** Reads a drawing in the text format of common schematic editors (".asc"). What it doesn't know is left out. The
   function tells the value of a part when the part gets its name. */
std::vector<schematicElement>
readSchematic (const juce::String& text,
               const std::function<juce::String (schematicElementKind, const juce::String& name)>& getValueText);
