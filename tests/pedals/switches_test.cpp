#include "fx/fxtests.h"
#include "pedals/pedals.h"

/** Where bands are flat and compressors idle, no crack could be heard. */
static void makeAudible (FxPlayer& player)
{
    const auto tree = player.getCircuit().getParameterTree().createCopy();
    for (int i = 0; i < tree.getNumProperties(); ++i)
    {
        const auto name = tree.getPropertyName (i).toString();
        if (name.contains ("Gain") && double (tree[name]) == 0)
            player.set (name, 9);
        else if (name.contains ("Threshold"))
            player.set (name, -40);
        else if (name.contains ("Ratio"))
            player.set (name, 10);
    }
}

TEST (Pedals, SwitchesNeverCrack)
{
    for (const auto registerTypes : allPedals)
    {
        circuitTypeRegistry registry;
        registerTypes (registry);
        for (const auto& type : registry.getEntries())
        {
            const auto tree = FxPlayer (registerTypes, type.typeName, 48000).getCircuit().getParameterTree();
            for (int i = 0; i < tree.getNumProperties(); ++i)
            {
                const auto name = tree.getPropertyName (i).toString();
                if (!name.startsWithChar ('i'))
                    continue;

                FxPlayer player (registerTypes, type.typeName, 48000);
                makeAudible (player);
                player.playSine (110, 1, 0.1);
                for (const int position : { 1, 3, 0, 5, 2 })
                {
                    const auto before = player.playSine (110, 0.2, 0.1);
                    auto change = player.set (name, position).playSine (110, 0.4, 0.1);
                    const auto after = player.playSine (110, 0.2, 0.1);
                    change.insert (change.begin(), before.end() - 2, before.end());
                    const double level = std::sqrt (2) * std::max (measureRms (before), measureRms (after));
                    EXPECT_LT (measureKink (change),
                               4 * std::max (measureKink (before), measureKink (after)) + 0.015 * level)
                        << type.typeName << " " << name << " to " << position;
                }
            }
        }
    }
}
