/*
 * Reads amps.inc twice, first to declare each registering function, then to gather their addresses
 * in one array.
 */
#pragma once

class circuitTypeRegistry;

#define AMPLIFIER(registerTypes) void registerTypes (circuitTypeRegistry&);
#include "amps/amps.inc"
#undef AMPLIFIER

/** What registers each family of amplifiers. */
inline constexpr void (*allAmplifiers[]) (circuitTypeRegistry&) = {
#define AMPLIFIER(registerTypes) registerTypes,
#include "amps/amps.inc"
#undef AMPLIFIER
};
