/*
 * Runs filter chains and crossovers without a module and compares them with reference filters,
 * with each other or with their own input. Bench creates a circuit from a registry that the tests
 * share; a test then declares parameters, calls prepare, and pushes samples through run. Exact
 * comparisons are used where two paths should do the same arithmetic, and small tolerances where
 * bands are summed or have to settle.
 */
#include "circuit/filters/iirfiltercircuits.h"

#include "dsp/genfilter.h"

#include <gtest/gtest.h>

namespace
{
const circuitTypeRegistry& filterTypes()
{
    // Filled once, on the first call, and kept apart from the registry that getInstance returns.
    static const auto registry = []
    {
        circuitTypeRegistry types;
        registerIirFilterCircuits (types);
        return types;
    }();
    return registry;
}

/** A circuit on its own, fed by hand. */
class Bench
{
public:
    // typeName has to be registered, because find returns nullptr for unknown names and the result
    // is dereferenced at once. The defaults are declared here, so a test that sets a value
    // afterwards has to pass true to overwrite them.
    explicit Bench (const juce::String& typeName, bool inDouble = true)
    {
        const auto& entry = *filterTypes().find (typeName);
        circuit = (inDouble ? entry.createDouble : entry.createFloat) ({ .typeName = typeName });
        circuit->declareParameters();
    }

    // The rate comes first because the filters are set up from it in the calls that follow.
    // Parameters declared by a test have to be in place before this.
    void prepare (double rate = 48000.0)
    {
        circuit->sampleRate = rate;
        circuit->applyParameters();
        circuit->initFromParameters();
    }

    /** The outputs' left side after one sample. */
    std::vector<float> run (SamplePair input, bool mono = false)
    {
        // The pin holds a pointer to this call's own copy of the sample, so it has to point back
        // to silence before the method returns.
        circuit->getInputPin (0).source = &input;
        circuit->getProcessRoutine (mono)();
        circuit->getInputPin (0).source = &circuit->getInputPin (0).silence;

        std::vector<float> outputs;
        // The first pin without a name ends the list, so the size of the result is the number of
        // named outputs.
        for (int i = 0; i < II_circuit::numPins && circuit->getOutputPinName (i).isNotEmpty(); ++i)
            outputs.push_back (circuit->getOutputPin (i).sample.left);
        return outputs;
    }

    II_circuit* operator->() { return circuit.get(); }

private:
    std::unique_ptr<II_circuit> circuit;
};

// Repeatable values from -1 to just below 1: i = 0 gives -1, and i = 1 gives 1910 / 1001.5 - 1,
// about 0.907.
float noise (int i) { return (float) ((i * 7919) % 2003) / 1001.5f - 1.0f; }
} // namespace

TEST (FilterCircuits, AreRegisteredWithTheirOutputsAndTexts)
{
    EXPECT_EQ (filterTypes().find ("s_filter_2nd_3"), nullptr);

    const auto& chain = *filterTypes().find ("s_filter_2nd_1");
    EXPECT_EQ (chain.searchText, "s_filter_2nd_1 iir filter order");
    EXPECT_EQ (chain.description, "One 2nd order IIR filter.");
    const auto& crossover = *filterTypes().find ("crossover_v2_4_2nd");
    EXPECT_EQ (crossover.description, "2nd order crossover splitter with 4 outputs.");
    EXPECT_EQ (crossover.dateCode, "140903");
    EXPECT_EQ (crossover.categories, juce::StringArray ({ "IIR filters", "Filters" }));
    // Counting the outputs works without prepare.
    EXPECT_EQ (Bench ("crossover_8").run ({}).size(), 8u);
}

TEST (FilterChain, RunsItsSectionsInSeries)
{
    for (const bool secondOrder : { false, true })
    {
        Bench chain (secondOrder ? "s_filter_2nd_2" : "s_filter_1st_2");
        chain->declareParameter ("filter_00-cType", "lp", true);
        // Both short codes such as "lp" and full names such as "High Shelf" are understood as
        // types.
        chain->declareParameter ("filter_01-cType", "High Shelf", true);
        chain->declareParameter ("filter_01-db", 6.0, true);
        chain.prepare();

        // The chain is told no frequency, so the match also pins down what it starts with: 1000 Hz
        // and 0.5.
        genfilter<double> low, shelf;
        low.setLowPass (48000.0, 1000.0, 0.5);
        shelf.setHighShelf (48000.0, 1000.0, 6.0, 0.5);
        for (int i = 0; i < 200; ++i)
        {
            const double x = noise (i);
            const double expected = secondOrder ? shelf.processSample (low.processSample (x, 0), 0)
                                                : shelf.onePoleStep (low.onePoleStep (x, 0), 0);
            // Both sides compute in double and round to float once at the end, which allows an
            // exact comparison.
            ASSERT_EQ (chain.run ({ noise (i), 0.5f })[0], (float) expected) << i;
        }
    }
}

TEST (FilterChain, FollowsChangesOfItsOwnSectionsOnly)
{
    Bench chain ("s_filter_2nd_1", false), other ("s_filter_2nd_1", false);
    for (auto* bench : { &chain, &other })
    {
        (*bench)->declareParameter ("filter_00-cType", "hp", true);
        bench->prepare();
    }
    // This chain has the single section filter_00, so a change to filter_01 must leave its sound
    // alone.
    chain->parameterChanged ("filter_01-freq", 5000.0);
    EXPECT_EQ (chain.run ({ 1.0f, 0.0f }), other.run ({ 1.0f, 0.0f }));

    chain->parameterChanged ("FILTER_00-FREQ", 5000.0);
    other->declareParameter ("filter_00-freq", 5000.0, true);
    // Both circuits have already run a sample, and what the filters remember of it would spoil the
    // comparison. Only the changed chain goes without prepare, which shows that parameterChanged
    // alone brings in the new frequency.
    chain->reset();
    other.prepare();
    EXPECT_EQ (chain.run ({ 1.0f, 0.0f }), other.run ({ 1.0f, 0.0f }));

    // Neither 0 nor 2 switches the filter on; the sample passes unchanged.
    for (const int enable : { 0, 2 })
    {
        chain->declareParameter ("ENABLE", enable, true);
        EXPECT_EQ (chain.run ({ 0.75f, 0.0f })[0], 0.75f);
    }
}

TEST (FilterChain, ReadsTheTypeNumbersOfOldPresets)
{
    struct
    {
        const char* typeName;
        juce::var code;
        const char* type;
        // Tells whether the old number has been removed. The same number means different types in
        // the two orders: 4 is "none" in the first and "lp" in the second. A double such as 2.0 is
        // left as it is, and no type is written.
        bool converted;
    } const cases[] = { { "s_filter_1st_1", 2, "hs", true },
                        { "s_filter_1st_1", 4, "none", true },
                        { "s_filter_2nd_1", 4, "lp", true },
                        { "s_filter_2nd_1", 99, "none", true },
                        { "s_filter_2nd_1", 2.0, "", false } };
    for (const auto& c : cases)
    {
        Bench chain (c.typeName);
        // Section 05 lies beyond the one section these circuits have, and its number is converted
        // all the same.
        chain->declareParameter ("filter_05-config", c.code, true);
        chain.prepare();
        EXPECT_EQ (chain->getParameterRaw ("filter_05-cType").toString(), c.type);
        EXPECT_EQ (chain->getParameterRaw ("filter_05-config").isVoid(), c.converted);
    }
}

TEST (Crossover, SplitsIntoBandsThatAddUpToTheInput)
{
    for (const char* typeName : { "crossover_2", "crossover_5", "crossover_8_2nd", "crossover_v2_4_2nd" })
        for (const bool inDouble : { false, true })
        {
            Bench crossover (typeName, inDouble);
            // With this section out of order, the bands still have to add up to the input.
            crossover->declareParameter ("filter_0-freq", 3000.0, true); // out of order
            crossover.prepare();
            for (int i = 0; i < 500; ++i)
            {
                float sum = 0.0f;
                // Mono and stereo routines take turns on the same circuit, and the sum has to hold
                // after each.
                for (const float band : crossover.run ({ noise (i), 0.0f }, i % 2 == 0))
                    sum += band;
                ASSERT_NEAR (sum, noise (i), 1e-6f) << typeName;
            }

            // A constant input, once settled, belongs to the lowest band alone, which shows that
            // output 0 is that band.
            std::vector<float> bands;
            for (int i = 0; i < 20000; ++i)
                bands = crossover.run ({ 1.0f, 0.0f });
            EXPECT_NEAR (bands[0], 1.0f, 1e-3f) << typeName;
            EXPECT_NEAR (bands[1], 0.0f, 1e-3f) << typeName;
        }
}

TEST (Crossover, WithQDiffersByItsQOnly)
{
    // Four outputs need three splits, filter_0 to filter_2. With each q at 0.5 instead of the
    // default 0.7 the two types match exactly, so 0.5 is what the plain one works with.
    Bench plain ("crossover_4_2nd"), withQ ("crossover_v2_4_2nd");
    EXPECT_EQ (withQ->getParameterRaw ("filter_2-freq").toString(), "612.5");
    EXPECT_EQ ((double) withQ->getParameterRaw ("filter_2-q"), 0.7);

    plain.prepare();
    withQ.prepare();
    EXPECT_NE (plain.run ({ 1.0f, 0.0f }), withQ.run ({ 1.0f, 0.0f }));
    for (const char* name : { "filter_0-q", "FILTER_1-Q", "filter_2-q" })
        withQ->parameterChanged (name, 0.5);
    // Clears what the single sample above left in the filters.
    plain->reset();
    withQ->reset();
    for (int i = 0; i < 100; ++i)
        EXPECT_EQ (plain.run ({ noise (i), 0.0f }), withQ.run ({ noise (i), 0.0f }));
}
