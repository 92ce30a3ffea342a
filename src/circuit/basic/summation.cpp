#include "circuit/basic/summation.h"

#include <utility>

template <class Unit, int N>
static void addMixer (circuitTypeRegistry& registry, const juce::String& name, const juce::String& unit)
{
    registry.add (makeCircuitTypeEntry (
        name + juce::String (N), createCircuitOf<SummationCircuit<float, N, Unit>>,
        createCircuitOf<SummationCircuit<double, N, Unit>>,
        { "sum add weight merge", "Misc",
          "A " + juce::String (N) + " merging input. Input coefficients are " + unit + ".", "140618" }));
}

void registerSummationCircuits (circuitTypeRegistry& registry)
{
    [&]<int... I> (std::integer_sequence<int, I...>)
    {
        (addMixer<FactorUnit, I + 2> (registry, "summation_", "multipliers"), ...);
        (addMixer<DecibelUnit, I + 2> (registry, "summation_db_", "dB units"), ...);
    }
    (std::make_integer_sequence<int, 7>());
}
