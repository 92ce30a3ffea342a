#pragma once

#include "drawings/circuitplan.h"
#include "paint/gallery.h"

/** Draws a circuit type: its drawing file, and the picture that lies behind it with everything that can't be clicked:
    the title, the names of the ports and values, and the dots where wires meet. */
void drawCircuit (Gallery& gallery, const CircuitPlan& plan);
