#pragma once

#include "gui/circuiteditor/schematicelement.h"

class ComponentDialog;
struct ComponentPlace;

/** Opens the dialog that edits a component of this kind. Null, and nothing opens, for what can't be edited: lines,
    transistors, transformers ... */
ComponentDialog* openComponentDialog (schematicElementKind kind, const ComponentPlace& place);
