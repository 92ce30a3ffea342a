#pragma once

#include "spice/simulator/simulatorrecords.h"
#include "spice/simulator/simulatorrun.h"

#include <map>

/** Every node's response to the test source of a deck, ground included. */
using NodeResponses = std::map<juce::String, std::complex<double>>;

/** Responses at one frequency; empty when the simulator found none. */
NodeResponses measureNodes (SimulatorRun& run, double hz);

/** Fills the responses of all wanted paths from one input. */
int runAcNodePairs (SimulatorRun& run, const juce::String& inputName, spiceAcResult& result);

void runOutputImpedance (SimulatorRun& run, spiceOutputImpedanceRequest& request);
