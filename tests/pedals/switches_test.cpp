#include "fx/fxtests.h"
#include "pedals/pedals.h"

namespace
{
/** Where bands are flat and compressors idle, no crack could be heard. */
void makeAudible (FxPlayer& player)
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

/** Moves each parameter that has places to go to while a note sounds. Cracks are what is sharper than the note before
   and after by more than a share of its level. */
template <class GetPlaces>
void expectNoCracks (double share, GetPlaces&& getPlaces)
{
    for (const auto registerTypes : allPedals)
    {
        circuitTypeRegistry registry;
        registerTypes (registry);
        for (const auto& type : registry.getEntries())
        {
            const auto tree =
                FxPlayer (registerTypes, type.typeName, 48000).getCircuit().getParameterTree().createCopy();
            for (int i = 0; i < tree.getNumProperties(); ++i)
            {
                const auto name = tree.getPropertyName (i).toString();
                const std::vector<double> places = getPlaces (name, tree[name]);
                if (places.empty())
                    continue;

                FxPlayer player (registerTypes, type.typeName, 48000);
                makeAudible (player);
                player.playSine (110, 1, 0.1);
                for (const double place : places)
                {
                    const auto before = player.playSine (110, 0.2, 0.1);
                    auto change = player.set (name, place).playSine (110, 0.4, 0.1);
                    const auto after = player.playSine (110, 0.2, 0.1);
                    change.insert (change.begin(), before.end() - 2, before.end());
                    const double level = std::sqrt (2) * std::max (measureRms (before), measureRms (after));
                    EXPECT_LT (measureKink (change),
                               4 * std::max (measureKink (before), measureKink (after)) + share * level)
                        << type.typeName << " " << name << " to " << place;
                }
            }
        }
    }
}
} // namespace

TEST (Pedals, SwitchesNeverCrack)
{
    expectNoCracks (0.015,
                    [] (const juce::String& name, const juce::var&) {
                        return name.startsWithChar ('i') ? std::vector<double>{ 1, 3, 0, 5, 2 } : std::vector<double>();
                    });
}

/** Hosts and double clicks let knobs jump. Those that change the pitch on their way, such as delays, may be heard. */
TEST (Pedals, ToneAndLevelKnobsNeverCrack)
{
    expectNoCracks (0.06,
                    [] (const juce::String& name, const juce::var& start)
                    {
                        std::vector<double> places;
                        for (const auto* part : { "Tone", "Cut", "Treble", "Bass", "Body", "Mix", "Width", "Feedback",
                                                  "Fdbk", "LPF", "Color", "Decay", "Damping", "Level", "Volume" })
                            if (name.startsWithChar ('f') && name.contains (part))
                                places = { 0.1, 0.9, 0.2 };
                        if (const double hz = start; hz > 1)
                            for (auto& place : places)
                                place = std::min (hz * std::exp2 (4 * place - 2), 15000.0);
                        return places;
                    });
}
