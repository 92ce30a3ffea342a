#pragma once

#include "spice/simulator/simulatorrecords.h"
#include "spice/simulator/simulatorrun.h"

/** Steps the source "Vdcinput" through the range that the record asks for. 0 for success. */
int runDcSweep (SimulatorRun& run, spiceDcSweep& sweep);
