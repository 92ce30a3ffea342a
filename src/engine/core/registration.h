#pragma once

class circuitTypeRegistry;

/** Adds the types of all families in their order. */
void registerCircuitFamilies (circuitTypeRegistry& registry);

/** Fills the registry that modules create their circuits from. The engine calls it before it loads a module; only the
   first call of the process does anything. */
void registerAllCircuitTypes();
