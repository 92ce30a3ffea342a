#include "act/registration.h"

#include "circuit/circuitregistry.h"
#include "engine/core/registration.h"

#include "act/matchingcircuits.h"
#include <mutex>

void registerActProfilerCircuits (circuitTypeRegistry& /*registry*/) {}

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
