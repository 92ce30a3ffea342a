#pragma once

#include "circuit/circuitinterface.h"

#include <memory>
#include <vector>

/** Prepares circuits that are wired to each other, as far as that goes without a sample rate. Supplies ask the circuits
    behind them for their loads, and so on: each phase ends before the next one begins. */
inline void prepareInPhases (const std::vector<std::unique_ptr<II_circuit>>& circuits)
{
    int phase = 0;
    for (const auto prepareStage :
         { &II_circuit::prepareStage1, &II_circuit::prepareStage2, &II_circuit::prepareStage3 })
    {
        ++phase;
        for (const auto& circuit : circuits)
            circuit->preparePhase = phase;
        for (const auto& circuit : circuits)
            (*circuit.*prepareStage)();
    }
}
