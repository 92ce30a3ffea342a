#pragma once

#include "amps/simulation/ampmodelrecord.h"
#include "amps/simulation/tonestackcoefs.h"

#include <deque>
#include <vector>

/** The records that are being made, in place of those that the amplifiers come with: the engine plays them at once. */
struct ModelTables
{
    std::array<AmpModelRecord, ampModelCount> records;
    std::deque<std::vector<Breakpoint>> tapers; // points of the records' curves
    std::deque<std::vector<StackTerm>> terms;
    std::vector<ToneStackFormula> stacks;

    static ModelTables& get();

    /** Solves all networks of the list of stacks. */
    void addStacks();

    TaperCurve addTaper (std::vector<Breakpoint> points) { return tapers.emplace_back (std::move (points)); }
};
