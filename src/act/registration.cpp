/*
 * Fills the circuit registry. registerEveryCircuitType first has the general circuits registered
 * and then adds the five types listed here to the shared instance, while
 * registerActProfilerCircuits alone serves any registry it is given.
 */
#include "act/registration.h"

#include "act/act_profiler.h"
#include "act/act_profiler_v2.h"
#include "act/fft_analyzer.h"
#include "act/parameter_matrix.h"
#include "circuit/circuitregistry.h"
#include "engine/core/registration.h"
#include <mutex>

void registerActProfilerCircuits (circuitTypeRegistry& registry)
{
    registry.add<act_profiler> ("act_profiler", { "act profiler", "Misc", "ACT profiler.", "150106" });
    registry.add<fft_analyzer> ("fft_analyzer", { "fft analyzer", "Misc", "fft analyzer.", "150402" });
    registry.add<parameter_matrix> ("parameter_matrix",
                                    { "internal parameter matrix transform", "Misc", "Parameter matrix.", "150106" });
    registry.add<act_profiler_v2> ("act_profiler_v2",
                                   { "act eq matching master filter", "Misc", "ACT eq matching", "150503" });
    registry.add<act_profiler_v3> ("act_profiler_v3", { "act profiler", "Misc", "ACT profiler V3.", "200828" });
}

void registerEveryCircuitType()
{
    static std::once_flag done;
    // A thread that comes while the first call is still running waits here for its end, so it
    // doesn't go on with a half-filled registry. After an exception the next call tries again.
    std::call_once (done,
                    []
                    {
                        registerAllCircuitTypes();
                        registerActProfilerCircuits (circuitTypeRegistry::getInstance());
                    });
}
