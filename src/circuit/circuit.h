#pragma once

#include "circuit/circuitinterface.h"

#include <type_traits>

/** The base of every circuit, computing in T: float or double. What travels between circuits is float in both. */
template <typename T>
class jcCircuit : public II_circuit
{
public:
    static_assert (std::is_same_v<T, float> || std::is_same_v<T, double>);

    explicit jcCircuit (const CircuitSetup& setup) : II_circuit (setup, std::is_same_v<T, double>) {}
};
