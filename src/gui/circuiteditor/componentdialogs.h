#pragma once

#include "gui/circuiteditor/schematicelement.h"

class componentdialog;
struct componentplace;

/** Opens the dialog that edits a component of this kind. Null, and nothing opens, for what can't be edited: lines,
    transistors, transformers ... */
componentdialog* openComponentDialog (schematicElementKind kind, const componentplace& place);
