/*
 * Expands one list twice, so that the functions it names are first declared and then gathered in
 * allPedals, in the list's order.
 */
#pragma once

class circuitTypeRegistry;

#define PEDAL(registerTypes) void registerTypes (circuitTypeRegistry&);
#include "pedals/pedals.inc"
#undef PEDAL

/** What registers each pedal. */
inline constexpr void (*allPedals[]) (circuitTypeRegistry&) = {
#define PEDAL(registerTypes) registerTypes,
#include "pedals/pedals.inc"
#undef PEDAL
};
