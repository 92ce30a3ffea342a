#pragma once

#include "spice/simulator/simulatorrecords.h"
#include "spice/simulator/simulatorrun.h"

/** Fills the poles and zeros of every wanted path that responds. Call it while the AC analysis of the same deck is the
    simulator's last: the transistors' small-signal values come from there. */
void runPoleZeroAnalysis (SimulatorRun& run, const juce::String& inputName, const spiceAcResult& responses,
                          spicePoleZeroResult& result);

void runPhaserSweep (SimulatorRun& run, spicePhaserSweep& sweep);
