#pragma once

#include "circuit/filters/filterbank.h"

/** One to eight filters in series, of first or second order. */
template <typename T, int N, int Order>
class FilterChain final : public FilterBank<T, N>
{
public:
    explicit FilterChain (const CircuitSetup& setup);

    void declareParameters() override;
    void applyParameters() override;
    bool parameterChanged (const juce::String& name, const juce::var& value) override;

    /** Only an "ENABLE" of 1 filters. */
    processRoutine getProcessRoutine (bool mono) override;
    void processMono() override;
    void processStereo() override;

private:
    juce::String getPrefix (int section) const override;
    void convertLegacyConfig (int section);
    T runChain (T x, int channel);
};

template <typename T, int N>
using s_filter_1st = FilterChain<T, N, 1>;
template <typename T, int N>
using s_filter_2nd = FilterChain<T, N, 2>;
