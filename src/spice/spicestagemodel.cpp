#include "spice/spicestagemodel.h"

#include <algorithm>

template <typename T>
void spiceStageModel<T>::resetForSampleRate (double rate)
{
    if (rate < sampleRate || rate > sampleRate)
    {
        sampleRate = rate;
        acDeckHashA = acDeckHashB = 0;
    }

    for (auto* path : { &this->pathInA_OutA, &this->pathInB_OutA, &this->pathInA_OutB, &this->pathInB_OutB,
                        &this->pathOutA_OutC, &this->pathOutB_OutD, &this->pathOutA_OutE, &this->pathOutB_OutE })
        path->clearHistory();
    this->slewLimiterA.clearHistory();
    this->slewLimiterB.clearHistory();
}

namespace
{
const spiceNamedValue* find (const std::vector<spiceNamedValue>& results, const juce::String& name)
{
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

double findOperatingPointValueOr (const std::vector<spiceNamedValue>& results, const juce::String& name,
                                  const juce::String& fallbackName)
{
    const auto* result = find (results, name);
    return result != nullptr ? result->value : findOperatingPointValue (results, fallbackName);
}

template struct spiceStageModel<float>;
template struct spiceStageModel<double>;
