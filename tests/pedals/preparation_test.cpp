#include "fx/fxtests.h"
#include "pedals/pedals.h"

TEST (Pedals, KeepNothingOfAnotherRate)
{
    for (const auto registerTypes : allPedals)
    {
        if (registerTypes == registerStDoublerCircuit)
            continue; // never plays the same twice
        circuitTypeRegistry registry;
        registerTypes (registry);
        for (const auto& type : registry.getEntries())
            for (const auto& [before, now] : { std::pair (44100.0, 96000.0), { 96000.0, 44100.0 } })
            {
                FxPlayer used (registerTypes, type.typeName, before), fresh (registerTypes, type.typeName, now);
                const auto tree = fresh.getCircuit().getParameterTree().createCopy();
                for (int i = 0; i < tree.getNumProperties(); ++i)
                    if (const auto name = tree.getPropertyName (i).toString();
                        name[0] == 'f' && double (tree[name]) == 0)
                        for (auto* player : { &used, &fresh })
                            player->set (name, 0.5);
                used.playSine (220, 0.3);
                used.prepare (now);
                fresh.prepare (now);
                const auto noise = makeNoise (20000);
                EXPECT_EQ (used.play (noise), fresh.play (noise)) << type.typeName << " at " << now;
            }
    }
}
