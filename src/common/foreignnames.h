#pragma once

#include <juce_core/juce_core.h>

#include <set>

/** Counts the different names that a file brings. JUCE keeps those of all elements and properties in one sorted list
   for the whole program: a million of them would make everything slow that has to do with names. */
class ForeignNames
{
public:
    /** False once there are more than any file of ours has. Asked before JUCE sees the name. */
    bool add (const juce::String& name)
    {
        constexpr size_t most = 10000;
        names.insert (name);
        return names.size() <= most;
    }

private:
    std::set<juce::String> names;
};
