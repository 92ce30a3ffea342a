#pragma once

#include "circuit/numericsetting.h"
#include "common/notelengths.h"

#include <limits>
#include <optional>

/** The note length that a circuit follows, in milliseconds: "iSyncIndex" at the tempo "fTempo". Nothing while "iSync"
   is off, and endless before a tempo is known. */
inline std::optional<double> syncedMilliseconds (II_circuit& circuit)
{
    if (!isSwitchedOn (circuit, "iSync"))
        return {};
    const double beatsPerMinute = numericSetting (circuit, "fTempo", 0.0);
    return beatsPerMinute > 0.0 ? 60000.0 / beatsPerMinute * notelengths::inBeats (wholeSetting (circuit, "iSyncIndex"))
                                : std::numeric_limits<double>::infinity();
}

/** True for the parameters that syncedMilliseconds() reads. */
inline bool isTempoSetting (const juce::String& name)
{
    return name.equalsIgnoreCase ("iSync") || name.equalsIgnoreCase ("iSyncIndex") || name.equalsIgnoreCase ("fTempo");
}
