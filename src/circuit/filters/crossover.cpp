/*
 * Splits a signal into Splits + 1 bands with a chain of low-passes. The settings of each section
 * are stored as parameters; applyParameters loads them into the filters, and parameterChanged
 * alters a single one. split does the work for one channel, and the process methods spread its
 * bands over the outputs. registerCrossovers adds the variants to the registry in both precisions.
 */
#include "circuit/filters/crossover.h"

#include "circuit/filters/iirfiltercircuits.h"

template <typename T, int Splits, int Order, bool HasQ>
crossover<T, Splits, Order, HasQ>::crossover (const CircuitSetup& setup) : FilterBank<T, Splits> (setup)
{
    this->nameInputs ({ "In" });
    for (int k = 0; k <= Splits; ++k)
        this->getOutputPin (k).name = "Out" + juce::String (k);
}

template <typename T, int Splits, int Order, bool HasQ>
juce::String crossover<T, Splits, Order, HasQ>::getPrefix (int section) const
{
    // The hyphen is a separator in parameter paths, so "filter_0-freq" is the property freq in the
    // child node filter_0.
    return "filter_" + juce::String (section) + "-";
}

template <typename T, int Splits, int Order, bool HasQ>
void crossover<T, Splits, Order, HasQ>::declareParameters()
{
    // 200 Hz x 1.75 for each split. Modules store them as these texts.
    constexpr const char* frequencies[]{ "200", "350", "612.5", "1071.88", "1875.78", "3282.62", "5744.58" };

    // The table has seven values, which limits Splits to 7. Usable values that are already stored
    // stay, since overwrite is false.
    for (int k = 0; k < Splits; ++k)
    {
        this->declareParameter (getPrefix (k) + "freq", frequencies[k], false);
        if (HasQ)
            this->declareParameter (getPrefix (k) + "q", 0.7, false);
    }
}

template <typename T, int Splits, int Order, bool HasQ>
void crossover<T, Splits, Order, HasQ>::applyParameters()
{
    // Without a q parameter the fixed 0.5 gives a second-order low-pass two equal real poles, so
    // that it doesn't ring.
    for (int k = 0; k < Splits; ++k)
        this->sections[(size_t) k].setLowPass (this->sampleRate, this->getSetting (k, "freq"),
                                               HasQ ? (double) this->getSetting (k, "q") : 0.5);
}

template <typename T, int Splits, int Order, bool HasQ>
bool crossover<T, Splits, Order, HasQ>::parameterChanged (const juce::String& name, const juce::var& value)
{
    const auto [section, setting] = this->findSetting (name);
    if (section < 0)
        return FilterBank<T, Splits>::parameterChanged (name, value);

    const auto lock = this->lockAudio();
    if (setting == "freq")
        this->change (section, &genfilter<T>::frequency, value);
    else if (HasQ && setting == "q")
        this->change (section, &genfilter<T>::q, value);
    return false;
}

template <typename T, int Splits, int Order, bool HasQ>
std::array<T, Splits + 1> crossover<T, Splits, Order, HasQ>::split (T x, int channel)
{
    std::array<T, Splits + 1> bands;
    // Each section gets what the ones before it left over. With x = 1 and bands of 0.25 and 0.5,
    // the last output gets 1 - 0.25 - 0.5 = 0.25, so the bands add up to the input again, but for
    // rounding.
    for (size_t k = 0; k < Splits; ++k)
    {
        auto& section = this->sections[k];
        bands[k] = Order == 1 ? section.onePoleStep (x, channel) : section.processSample (x, channel);
        x -= bands[k];
    }
    bands[Splits] = x;
    return bands;
}

template <typename T, int Splits, int Order, bool HasQ>
void crossover<T, Splits, Order, HasQ>::processMono()
{
    const auto bands = split (this->in (0).left, 0);
    for (int k = 0; k <= Splits; ++k)
        this->out (k).set (bands[(size_t) k]);
}

template <typename T, int Splits, int Order, bool HasQ>
void crossover<T, Splits, Order, HasQ>::processStereo()
{
    const auto input = this->in (0);
    // Each side passes its own channel number, so that the filters can keep the two signals apart.
    const auto left = split (input.left, 0), right = split (input.right, 1);
    for (int k = 0; k <= Splits; ++k)
        this->out (k).set (left[(size_t) k], right[(size_t) k]);
}

namespace
{
template <int Splits, int Order, bool HasQ>
void addCrossover (circuitTypeRegistry& registry)
{
    // Three outputs, second order and a Q give the name "crossover_v2_3_2nd". The registry's find
    // compares names exactly, so a changed name is a different type.
    const juce::String outputs (Splits + 1);
    registry.add (makeCircuitTypeEntry (
        juce::String (HasQ ? "crossover_v2_" : "crossover_") + outputs + (Order == 1 ? "" : "_2nd"),
        createCircuitOf<crossover<float, Splits, Order, HasQ>>, createCircuitOf<crossover<double, Splits, Order, HasQ>>,
        { "iir filter order crossover split", "IIR filters\nFilters",
          juce::String (Order == 1 ? "1st" : "2nd") + " order crossover splitter with " + outputs + " outputs.",
          HasQ ? "140903" : "140618" }));
}

template <int Order, bool HasQ, int... Splits>
void addCrossovers (circuitTypeRegistry& registry, std::integer_sequence<int, Splits...>)
{
    (addCrossover<Splits + 1, Order, HasQ> (registry), ...);
}
} // namespace

void registerCrossovers (circuitTypeRegistry& registry)
{
    // The sequence runs from 0 to 6 and addCrossovers adds 1, so each family has types with 2 to 8
    // outputs.
    constexpr std::make_integer_sequence<int, 7> splits;
    addCrossovers<1, false> (registry, splits);
    addCrossovers<2, false> (registry, splits);
    addCrossovers<2, true> (registry, splits);
}
