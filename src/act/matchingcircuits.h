#pragma once

class circuitTypeRegistry;

/** The circuits that match the tone of a module to another sound, and those that measure and steer. */
void registerMatchingCircuits (circuitTypeRegistry& registry);
