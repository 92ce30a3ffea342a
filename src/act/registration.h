#pragma once

class circuitTypeRegistry;

/** The circuits that clone amplifiers, match sounds and measure them. */
void registerActProfilerCircuits (circuitTypeRegistry& registry);

/** Fills the registry with all circuits of the system. Every program calls it before it loads a module; only the first
    call of the process does anything. */
void registerEveryCircuitType();
