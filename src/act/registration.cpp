#include "act/registration.h"

#include "act/act_profiler.h"
#include "circuit/circuitregistry.h"
#include "engine/core/registration.h"

#include "act/matchingcircuits.h"
#include <mutex>

void registerActProfilerCircuits (circuitTypeRegistry& registry)
{
    registry.add<act_profiler> ("act_profiler", { "act profiler", "Misc", "ACT profiler.", "150106" });
    registry.add<act_profiler_v3> ("act_profiler_v3", { "act profiler", "Misc", "ACT profiler V3.", "200828" });
}

void registerEveryCircuitType()
{
    static std::once_flag done;
    std::call_once (done,
                    []
                    {
                        registerAllCircuitTypes();
                        registerActProfilerCircuits (circuitTypeRegistry::getInstance());
                        registerMatchingCircuits (circuitTypeRegistry::getInstance());
                    });
}
