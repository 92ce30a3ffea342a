/*
 * Enters three circuit templates in the given registry, each under its type name;
 * registerActProfilerCircuits adds the same three with the same strings, so a change to an entry
 * concerns both places.
 */
#include "act/matchingcircuits.h"

#include "act/act_profiler_v2.h"
#include "act/fft_analyzer.h"
#include "act/parameter_matrix.h"
#include "circuit/circuitregistry.h"

void registerMatchingCircuits (circuitTypeRegistry& registry)
{
    registry.add<fft_analyzer> ("fft_analyzer", { "fft analyzer", "Misc", "fft analyzer.", "150402" });
    registry.add<parameter_matrix> ("parameter_matrix",
                                    { "internal parameter matrix transform", "Misc", "Parameter matrix.", "150106" });
    registry.add<act_profiler_v2> ("act_profiler_v2",
                                   { "act eq matching master filter", "Misc", "ACT eq matching", "150503" });
}
