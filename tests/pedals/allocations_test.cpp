/*
 * Turns the knobs of all listed pedals and counts the memory allocations while 100 samples run,
 * for both values of isMono. The trap is set just around the play calls, after the knob has its
 * new value.
 */
#include "allocationtrap.h"
#include "fx/fxtests.h"
#include "pedals/pedals.h"

TEST (Pedals, AllocateNothingWhileTheirKnobsTurn)
{
#if CORVANE_COUNTS_ALLOCATIONS
    // Proves that the counter works, as a dead one would read 0 for each pedal and let the test
    // pass.
    allocationtrap::isSet = true;
    const auto text = juce::String (12345);
    allocationtrap::isSet = false;
    ASSERT_GT (allocationtrap::allocations, 0) << "the trap is set";
#endif
    for (const auto registerTypes : allPedals)
    {
        circuitTypeRegistry registry;
        registerTypes (registry);
        for (const auto& type : registry.getEntries())
        {
            FxPlayer player (registerTypes, type.typeName, 48000);
            player.playSine (440, 0.0123);
            const auto tree = player.getCircuit().getParameterTree().createCopy();
            for (int i = 0; i < tree.getNumProperties(); ++i)
                for (const double value : { 0.0, 1.0, 3.0, 0.5 })
                    for (const bool isMono : { true, false })
                    {
                        const auto name = tree.getPropertyName (i).toString();
                        player.set (name, value);
                        // The routine is fetched anew for each value, but before the trap is set,
                        // so that only its running is counted.
                        const auto play = player.getCircuit().getProcessRoutine (isMono);
                        allocationtrap::allocations = 0;
                        allocationtrap::isSet = true;
                        for (int sample = 0; sample < 100; ++sample)
                            play();
                        allocationtrap::isSet = false;
                        EXPECT_EQ (allocationtrap::allocations, 0) << type.typeName << " " << name << " " << value;
                    }
        }
    }
}
