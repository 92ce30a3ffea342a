/*
 * Keeps one shared set of amplifier tables in memory, fills its tone stacks by solving their
 * networks, and answers lookups of records, stacks and pot tapers from it. addStacks appends one
 * list of terms and one formula per row, so it has to run before a stack is looked up, and a
 * second run would add them again.
 */
#include "ampmodels/modeltables.h"

#include "ampmodels/stacks.h"
#include "spice/pottapers.h"

ModelTables& ModelTables::get()
{
    static ModelTables tables;
    return tables;
}

void ModelTables::addStacks()
{
    constexpr std::array sources{ StackPosition::treble, StackPosition::middle, StackPosition::bass,
                                  StackPosition::presence };
    for (const auto& row : getStackRows())
    {
        // A deque leaves its elements in place when it grows at the end, so references to earlier
        // lists outlast later rows.
        auto& list = terms.emplace_back();
        for (const auto& term : row.makeSolver().solve().terms)
        {
            const auto power = [&] (size_t pot) { return (std::uint8_t) term.exponents[pot]; };
            list.push_back ({ term.denominator, (std::uint8_t) term.power, power (0), power (1), power (2), power (3),
                              term.value });
        }
        std::array<StackPosition, 4> positions;
        for (size_t i = 0; i < positions.size(); ++i)
        {
            const auto& pot = row.pots[i];
            const bool moves = !pot.fixed && pot.name.isNotEmpty();
            // The place of a pot in the row decides its knob: a moving pot at index 2 follows the
            // bass, unless it follows the gain.
            positions[i] = { !moves            ? StackPosition::fixed
                             : pot.followsGain ? StackPosition::fifth
                                               : sources[i],
                             (std::uint8_t) pot.taper, pot.scale, pot.offset };
        }
        stacks.push_back (
            { row.id, row.slot == 2, row.gain, positions[0], positions[1], positions[2], positions[3], list });
    }
}

// These stand in for the tables of the same names that the amplifiers are built with.

const AmpModelRecord& getAmpModelRecord (int modelNumber) { return ModelTables::get().records[(size_t) modelNumber]; }

const ToneStackFormula* findToneStackFormula (int topologyId)
{
    // The result points into the vector, so it holds only until another stack is added.
    for (const auto& stack : ModelTables::get().stacks)
        if (stack.topologyId == topologyId)
            return &stack;
    return nullptr;
}

static TaperCurve makeStackTaper (int number)
{
    const auto& law = getPotTaper ((juce::uint8) StackRow::getPotLaw (number));
    std::vector<Breakpoint> points;
    // Points lie closer below 0.2, in steps of 0.05 instead of 0.1.
    for (const double x : { 0.0, 0.05, 0.1, 0.15, 0.2, 0.3, 0.4, 0.5, 0.6, 0.7, 0.8, 0.9, 1.0 })
        points.push_back ({ x, std::clamp (law.evaluate (x), 0.0, 1.0) });
    points.front().y = 0; // whatever its law says, a pot that is down lets nothing through
    return ModelTables::get().addTaper (std::move (points));
}

TaperCurve getStackTaper (int number)
{
    // Sampled once, on the first call. Numbers 1 to 13 have curves; entry 0 keeps its default.
    static const auto tapers = []
    {
        std::array<TaperCurve, 14> all;
        for (int i = 1; i < (int) all.size(); ++i)
            all[(size_t) i] = makeStackTaper (i);
        return all;
    }();
    return tapers[(size_t) number];
}
