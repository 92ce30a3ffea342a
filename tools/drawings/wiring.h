#pragma once

#include "drawings/placement.h"

/** The wires of a sheet. Where two nets cross, both go straight on; where a net branches there is a dot. */
struct Wiring
{
    struct Wire
    {
        Node from, to;
    };

    std::vector<Wire> wires;
    std::vector<Node> dots;
    double cost = 0; ///< length, corners and crossings, and a lot for each fault
    int faults = 0;  ///< pins that no wire reaches, and names that one crosses
};

/** Gives up where the wires cost more than the limit. */
Wiring drawWires (const Sheet& sheet, double limit = 1e9);

/** Takes out the columns and rows that show nothing new. */
void removeGaps (Sheet& sheet, Wiring& wiring);
