#pragma once

#include "spice/simulator/simulatorrecords.h"
#include "spice/simulator/simulatorrun.h"

/** Steps the source "Vdcinput" through the range that the record asks for. 0 for success. */
int runDcAnalysis (SimulatorRun& run, spiceDcSweep& sweep);
