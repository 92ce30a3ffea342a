#pragma once

#include <juce_core/juce_core.h>

#include <vector>

/** One subcircuit that netlists call with an "X" line: a tube or an op-amp, in its large-signal form ("dc") or its
    linearised form ("pz"). */
struct tubeModelRecord
{
    juce::String name;    // what the value of a tube or op-amp instance holds; compared ignoring case
    juce::String kind;    // "triode", "tetrode", "opamp" or "misc"
    juce::String variant; // "dc" or "pz"
    juce::String description;
    juce::String displayName;
    juce::StringArray pins;  // in the order in which a calling line gives its nodes
    juce::StringArray lines; // one element a line, fields separated by single blanks
    juce::StringPairArray parameters;
};

/** Both variants of every model, in a fixed order. Made at the first call, constant afterwards. */
const std::vector<tubeModelRecord>& tubeModelLibrary();

/** Makes the library now, so that no later look-up has to. */
inline void buildTubeModelLibrary() { tubeModelLibrary(); }

/** Null past either end of the library. */
const tubeModelRecord* getTubeModelByIndex (int index);

/** The first record shown under that name, or null. */
const tubeModelRecord* findTubeModelByDisplayName (const juce::String& displayName);

/** What the component editors tell about a model; empty when there is nothing to tell. */
juce::String getTubeModelNetlist (const juce::String& name);

/** The name under which the tetrode editor lists a model, "EL34" for "el34_kv"; empty for an unknown model. */
juce::String getTubeModelDisplayName (const juce::String& name);
