#pragma once

#include "circuit/standard_digital.h"
#include "dsp/genfilter.h"

/** What filter chains and crossovers share: a fixed number of filter sections, each with parameters of its own, named
    like "filter_3-freq". */
template <typename T, int N>
class FilterBank : public standard_digital<T>
{
public:
    using standard_digital<T>::standard_digital;

    void initFromParameters() override
    {
        for (auto& section : sections)
            section.prepare (this->sampleRate);
    }

    void reset() override
    {
        for (auto& section : sections)
            section.clearHistory();
    }

protected:
    /** The name of a section's parameter without its last word. */
    virtual juce::String getPrefix (int section) const = 0;

    juce::var getSetting (int section, const char* setting)
    {
        return this->getParameter (getPrefix (section) + setting);
    }

    /** Finds the section that a parameter belongs to and what it sets there; -1 for names of no section. */
    std::pair<int, juce::String> findSetting (const juce::String& parameter) const
    {
        for (int k = 0; k < N; ++k)
            if (const auto prefix = getPrefix (k); parameter.startsWithIgnoreCase (prefix))
                return { k, parameter.substring (prefix.length()).toLowerCase() };
        return { -1, {} };
    }

    /** Stores a new value and designs the section again, unless nothing changed. The history stays. */
    void change (int section, double genfilter<T>::*setting, double value)
    {
        auto& filter = sections[(size_t) section];
        if (std::isnan (value) || filter.*setting == value)
            return;
        filter.*setting = value;
        filter.updateCoefficients();
    }

    std::array<genfilter<T>, N> sections;
};
