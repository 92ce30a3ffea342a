#pragma once

#include "ampmodels/modeltables.h"

#include <juce_core/juce_core.h>

/** Writes all records, tone stacks and tapers as the source that the amplifiers are built with. */
juce::String writeModelTables (const ModelTables&);
