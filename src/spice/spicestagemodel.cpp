/*
 * Silences a stage and looks up values among the simulator's results. A reset clears the histories
 * of filters and slew limiters, and a changed rate also zeroes the AC deck hashes, so that those
 * decks count as never run. The look-up is a linear search that ignores case and takes the first
 * match.
 */
#include "spice/spicestagemodel.h"

#include <algorithm>

template <typename T>
void spiceStageModel<T>::resetForSampleRate (double rate)
{
    // The stored rate begins at -1, so the first real rate counts as a change too. The DC and
    // operating point hashes stay as they are.
    if (rate < sampleRate || rate > sampleRate)
    {
        sampleRate = rate;
        acDeckHashA = acDeckHashB = 0;
    }

    const auto silence = [this] (auto& path, TransferPath place)
    {
        auto& fit = pathFits[size_t (place)];
        if (fit.forgetPast() || path.isChanging()) // nothing glides out of silence
            path.beginCoefficientChange (fit, 0);
        path.clearHistory();
    };
    silence (this->pathInA_OutA, TransferPath::InA_OutA);
    silence (this->pathInB_OutA, TransferPath::InB_OutA);
    silence (this->pathInA_OutB, TransferPath::InA_OutB);
    silence (this->pathInB_OutB, TransferPath::InB_OutB);
    silence (this->pathOutA_OutC, TransferPath::OutA_OutC);
    silence (this->pathOutB_OutD, TransferPath::OutB_OutD);
    silence (this->pathOutA_OutE, TransferPath::OutA_OutE);
    silence (this->pathOutB_OutE, TransferPath::OutB_OutE);
    this->slewLimiterA.clearHistory();
    this->slewLimiterB.clearHistory();
}

namespace
{
const spiceNamedValue* find (const std::vector<spiceNamedValue>& results, const juce::String& name)
{
    // A name with one of these beginnings is taken as it stands: "out" is looked up as "Vout", but
    // a node called "input" has to be passed as "Vinput".
    const bool isFullName = name.startsWithIgnoreCase ("v") || name.startsWithIgnoreCase ("i") ||
                            name.startsWithIgnoreCase ("dv") || name.startsWithIgnoreCase ("di");
    const auto wanted = isFullName ? name : "V" + name;
    const auto found = std::find_if (results.begin(), results.end(),
                                     [&] (const auto& result) { return result.name.equalsIgnoreCase (wanted); });
    return found == results.end() ? nullptr : &*found;
}
} // namespace

double findOperatingPointValue (const std::vector<spiceNamedValue>& results, const juce::String& name)
{
    const auto* result = find (results, name);
    return result != nullptr ? result->value : 0.0;
}

// The fallback is used only when the name is missing, so a value of 0 that was found is returned
// as it is. With both names missing the result is 0.
double findOperatingPointValueOr (const std::vector<spiceNamedValue>& results, const juce::String& name,
                                  const juce::String& fallbackName)
{
    const auto* result = find (results, name);
    return result != nullptr ? result->value : findOperatingPointValue (results, fallbackName);
}

template struct spiceStageModel<float>;
template struct spiceStageModel<double>;
