/*
 * Runs the factories in allPedals through a registry, so that each registered circuit type is
 * checked without being named here. The first test compares a player that has sounded at one rate
 * and is then prepared for another with a new player at that rate. The second feeds silence and
 * bounds what comes out.
 */
#include "fx/fxtests.h"
#include "pedals/pedals.h"

TEST (Pedals, KeepNothingOfAnotherRateOrOfOtherKnobs)
{
    for (const auto registerTypes : allPedals)
    {
        circuitTypeRegistry registry;
        registerTypes (registry);
        for (const auto& type : registry.getEntries())
            for (const auto& [before, now] : { std::pair (44100.0, 96000.0), { 96000.0, 44100.0 } })
            {
                FxPlayer used (registerTypes, type.typeName, before), fresh (registerTypes, type.typeName, now);
                const auto tree = fresh.getCircuit().getParameterTree().createCopy();
                for (int i = 0; i < tree.getNumProperties(); ++i)
                {
                    const auto name = tree.getPropertyName (i).toString();
                    const double value = tree[name];
                    // Both players get the same value: iSync 0, other names that begin with i 5, a
                    // zero becomes 0.5 and the rest grows, so 0.5 turns into 0.85.
                    for (auto* player : { &used, &fresh })
                        player->set (name, name == "iSync" ? 0 : name[0] == 'i' ? 5 : value == 0 ? 0.5 : 1.7 * value);
                }
                // Without this note at the old rate there would be no leftover state for prepare
                // to clear.
                used.playSine (220, 0.3);
                used.prepare (now);
                const auto noise = makeNoise (20000);
                EXPECT_EQ (used.play (noise), fresh.play (noise)) << type.typeName << " at " << now;
            }
    }
}

TEST (Pedals, AreSilentUntilSomebodyPlays)
{
    for (const auto registerTypes : allPedals)
    {
        circuitTypeRegistry registry;
        registerTypes (registry);
        for (const auto& type : registry.getEntries())
            for (const double drive : { 0.1, 0.5, 0.9 })
            {
                FxPlayer player (registerTypes, type.typeName, 48000);
                for (const auto* name : { "fDrive", "fGain", "fFuzz", "fSustain" })
                    player.set (name, drive);
                const auto [lowest, highest] = std::ranges::minmax (player.play (std::vector<float> (4800)));
                EXPECT_LT (std::max (-lowest, highest), 1e-5) << type.typeName << " at " << drive;
            }
    }
}
