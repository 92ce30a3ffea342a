#pragma once

#include "circuit/filters/filterbank.h"

/** Splits its input into adjacent bands, the lowest first. Each split takes the low part of what the splits below it
    left, and the last output carries the rest, so the bands always add up to the input. */
template <typename T, int Splits, int Order, bool HasQ = false>
class crossover final : public FilterBank<T, Splits>
{
public:
    explicit crossover (const CircuitSetup& setup);

    void declareParameters() override;
    void applyParameters() override;
    bool parameterChanged (const juce::String& name, const juce::var& value) override;

    void processMono() override;
    void processStereo() override;

private:
    juce::String getPrefix (int section) const override;
    std::array<T, Splits + 1> split (T x, int channel);
};

/** Second-order crossover with a Q for each split. */
template <typename T, int Splits>
using crossover_v2 = crossover<T, Splits, 2, true>;
