#pragma once

#include "spice/kernels/kernelstage.h"
#include "spice/simulator/simulatorrecords.h"
#include "spice/stagedefinition.h"

/** A stage and what the simulator found out about it so far. An analysis composes its deck and runs it only when the
    deck's hash differs from the one stored here; 0 stands for a deck that never ran. */
struct StageAnalysis : StageDefinition
{
    juce::StringArray acLines, dcLines, opLines; // of the three netlists

    /** Values that AC decks put in place of a name in braces, such as the "gm.v1a" that a sweep measured. */
    std::vector<spiceNamedValue> acOverrides;

    std::vector<spiceNamedValue> opResults;       // "V" + node in volts, "I" + resistor in amperes
    std::vector<spiceNamedValue> opResultsBefore; // the ones that these replaced
    std::vector<spiceNamedValue> sweepResults;    // "dV" + node and "dI" + resistor, per volt at the bias

    juce::StringArray acDeckLinesA, acDeckLinesB, dcDeckLines, opDeckLines, outzDeckLines; // composed last
    juce::uint64 lastDeckHash = 0;                                                         // of any kind
    juce::uint64 acDeckHashA = 0, acDeckHashB = 0, dcDeckHash = 0, opDeckHash = 0, opDeckHashBefore = 0;
    std::array<juce::uint64, 8> outzDeckHash{};
    std::array<double, 8> outzByOutput{}; // ohms

    std::array<polefilter_base, numTransferPaths> pathFits; // what the filters of the paths are made from

    double sampleRate = -1; // that the record was last reset for
};

/** All there is to one stage: definition, analyses, and the filters and tables that kernels run. */
template <typename T>
struct spiceStageModel : StageAnalysis, StageSignalPath<T>
{
    /** Silences the stage; a noise gate goes on following its level. A new rate also makes the transfer functions run
        again, since their filters are made for one rate. */
    void resetForSampleRate (double rate);
};

/** The value of a name, ignoring case; 0 for none. A plain node name means its voltage. */
double findOperatingPointValue (const std::vector<spiceNamedValue>& results, const juce::String& name);
double findOperatingPointValueOr (const std::vector<spiceNamedValue>& results, const juce::String& name,
                                  const juce::String& fallbackName);

extern template struct spiceStageModel<float>;
extern template struct spiceStageModel<double>;
