/*
 * Sends each sample through N filter sections in series. applyParameters turns the stored
 * parameters, older number-coded types included, into coefficients for the whole chain, while
 * parameterChanged later alters one section at a time under the audio lock. ENABLE is read when
 * the routines are fetched, not per sample, so a change of it takes effect through
 * refreshProcessRoutine. The registration at the end offers both orders in several lengths, in
 * float and double.
 */
#include "circuit/filters/filterchain.h"

#include "circuit/filters/iirfiltercircuits.h"

template <typename T, int N, int Order>
FilterChain<T, N, Order>::FilterChain (const CircuitSetup& setup) : FilterBank<T, N> (setup)
{
    this->nameInputs ({ "In" });
    this->nameOutputs ({ "Out" });
}

template <typename T, int N, int Order>
juce::String FilterChain<T, N, Order>::getPrefix (int section) const
{
    // Section 3 gives "filter_03-". The closing dash is part of the prefix because findSetting
    // takes what follows it as the setting's name.
    return "filter_0" + juce::String (section) + "-";
}

template <typename T, int N, int Order>
void FilterChain<T, N, Order>::declareParameters()
{
    for (int k = 0; k < N; ++k)
    {
        const auto prefix = getPrefix (k);
        this->declareParameter (prefix + "cType", "none", false);
        this->declareParameter (prefix + "freq", 1000.0, false);
        this->declareParameter (prefix + "db", 0.0, false);
        this->declareParameter (prefix + "q", 0.5, false);
        this->declareParameter (prefix + "gaindb", 0.0, false);
    }
    this->declareParameter ("ENABLE", 1, false);
}

template <typename T, int N, int Order>
void FilterChain<T, N, Order>::applyParameters()
{
    // Goes to 8 whatever N is, so old entries for sections beyond this chain are converted and
    // removed too. It must run before the loop below, which reads cType.
    constexpr int longestChain = 8;
    for (int k = 0; k < longestChain; ++k)
        convertLegacyConfig (k);

    for (int k = 0; k < N; ++k)
    {
        auto& section = this->sections[(size_t) k];
        section.type = this->getSetting (k, "cType").toString();
        section.frequency = this->getSetting (k, "freq");
        section.gainDb = this->getSetting (k, "db");
        section.q = this->getSetting (k, "q");
        section.outputGainDb = this->getSetting (k, "gaindb");
        section.sampleRate = this->sampleRate;
        // Designs once per section, after all values are in place; going through change() could
        // design again for each value.
        section.updateCoefficients();
    }
}

/** Old presets hold a number in place of the type's name, and each order counted its own types. */
template <typename T, int N, int Order>
void FilterChain<T, N, Order>::convertLegacyConfig (int section)
{
    const auto path = getPrefix (section) + "config";
    const auto code = this->getParameterRaw (path);
    // A missing entry is void and a text is no integer, so both end here and leave cType as it is.
    if (!code.isInt() && !code.isInt64())
        return;

    // The same number means different types: 3 is "lp" in first order but "hs" in second.
    const juce::StringArray types = Order == 1 ? juce::StringArray{ "ls", "hp", "hs", "lp" }
                                               : juce::StringArray{ "eq", "ls", "hp", "hs", "lp", "bp", "n" };
    // Stays at 64 bits until the range check: 4294967296 cut to 32 bits would become 0 and pass as
    // the first type, whereas here it gives "none", as a negative number does.
    const auto index = (juce::int64) code;
    const auto type = juce::isPositiveAndBelow (index, (juce::int64) types.size()) ? types[(int) index] : "none";
    this->declareParameter (getPrefix (section) + "cType", type, true);
    // With the number gone, a later applyParameters can't put the old type back over one chosen
    // since.
    this->removeParameter (path);
}

template <typename T, int N, int Order>
bool FilterChain<T, N, Order>::parameterChanged (const juce::String& name, const juce::var& value)
{
    // The setting comes back in lower case, hence "ctype" below although it is declared as
    // "cType".
    const auto [section, setting] = this->findSetting (name);
    const bool isSwitch = name.equalsIgnoreCase ("ENABLE");
    if (section < 0 && !isSwitch)
        return FilterBank<T, N>::parameterChanged (name, value);

    // Covers both branches: the routines read the coefficients that change here, and
    // refreshProcessRoutine expects its caller to hold this lock.
    const auto lock = this->lockAudio();
    if (isSwitch)
        this->getModule()->refreshProcessRoutine (*this);
    else if (setting == "ctype")
        this->sections[(size_t) section].setType (value.toString());
    else if (setting == "freq")
        this->change (section, &genfilter<T>::frequency, value);
    else if (setting == "db")
        this->change (section, &genfilter<T>::gainDb, value);
    else if (setting == "q")
        this->change (section, &genfilter<T>::q, value);
    else if (setting == "gaindb")
        this->change (section, &genfilter<T>::outputGainDb, value);
    return false;
}

template <typename T, int N, int Order>
processRoutine FilterChain<T, N, Order>::getProcessRoutine (bool mono)
{
    if ((int) this->getParameter ("ENABLE") == 1)
        return FilterBank<T, N>::getProcessRoutine (mono);
    return processRoutine::of<&FilterChain::processBypass> (this);
}

template <typename T, int N, int Order>
T FilterChain<T, N, Order>::runChain (T x, int channel)
{
    // Each section's output is the next one's input. The order is fixed at compile time, so a
    // chain never mixes the two kinds of step.
    for (auto& section : this->sections)
        x = Order == 1 ? section.onePoleStep (x, channel) : section.processSample (x, channel);
    return x;
}

template <typename T, int N, int Order>
void FilterChain<T, N, Order>::processMono()
{
    this->out (0).set (runChain (this->in (0).left, 0));
}

template <typename T, int N, int Order>
void FilterChain<T, N, Order>::processStereo()
{
    const auto input = this->in (0);
    this->out (0).set (runChain (input.left, 0), runChain (input.right, 1));
}

namespace
{
template <int N, int Order>
void addChain (circuitTypeRegistry& registry)
{
    const juce::String order = Order == 1 ? "1st" : "2nd";
    const auto description = N == 1 ? "One " + order + " order IIR filter."
                                    : order + " order IIR filters (" + juce::String (N) + " in series).";
    registry.add (makeCircuitTypeEntry ("s_filter_" + order + "_" + juce::String (N),
                                        createCircuitOf<FilterChain<float, N, Order>>,
                                        createCircuitOf<FilterChain<double, N, Order>>,
                                        { "iir filter order", "IIR filters\nFilters", description, "140618" }));
}

template <int Order, int... N>
void addChains (circuitTypeRegistry& registry)
{
    (addChain<N, Order> (registry), ...);
}
} // namespace

void registerFilterChains (circuitTypeRegistry& registry)
{
    // The first number is the order and the rest are lengths, so this line registers
    // "s_filter_2nd_1" up to "s_filter_2nd_8".
    addChains<2, 1, 2, 4, 6, 8> (registry);
    addChains<1, 1, 2, 4, 6, 8> (registry);
}
