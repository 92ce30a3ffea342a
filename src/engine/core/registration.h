#pragma once

/** Fills the registry of circuit types. The engine calls it before it loads a module; only the first call of the
   process does anything. */
void registerAllCircuitTypes();
