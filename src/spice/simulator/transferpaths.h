#pragma once

#include "spice/simulator/simulatorrecords.h"

/** The nodes of a transfer path. */
struct transferPathNodes
{
    transferPath path;
    const char* input; // the input that drives the stage while the path is measured
    const char *from, *to;

    // The roots are searched between the pairs (from, against) and (to, ground). An option word of a stage swaps ground
    // and the other node for `against`.
    const char* against = "0";
    const char* option = "";
    const char* againstWithOption = "0";
};

/** In the order in which their roots are searched. */
inline constexpr std::array<transferPathNodes, numTransferPaths> transferPaths{
    { { transferPath::InA_OutA, "InA", "InA", "OutA" },
      { transferPath::InA_OutB, "InA", "InA", "OutB" },
      { transferPath::OutA_OutC, "InA", "OutA", "OutC", "0", "pz_OutA_InA_OutC_0", "InA" },
      { transferPath::OutB_OutD, "InA", "OutB", "OutD", "0", "pz_OutB_InB_OutD_0", "InB" },
      { transferPath::InA_DcIn, "InA", "InA", "dcinput" },
      { transferPath::DcIn_DcOut, "InA", "dcinput", "dcoutput" },
      { transferPath::OutA_OutE, "InA", "OutA", "OutE", "InA", "pz_OutA_0_OutE_0", "0" },
      { transferPath::InB_OutA, "InB", "InB", "OutA" },
      { transferPath::InB_OutB, "InB", "InB", "OutB" },
      { transferPath::OutB_OutE, "InB", "OutB", "OutE", "InB", "pz_OutB_0_OutE_0", "0" } }
};
