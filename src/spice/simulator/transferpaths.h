#pragma once

#include "spice/simulator/simulatorrecords.h"

/** The nodes of a transfer path. */
struct TransferPathNodes
{
    TransferPath path;
    const char* input; // the input that drives the stage while the path is measured
    const char *from, *to;

    // The roots are searched between the pairs (from, against) and (to, ground). An option word of a stage swaps ground
    // and the other node for `against`.
    const char* against = "0";
    const char* option = "";
    const char* againstWithOption = "0";
};

/** In the order in which their roots are searched. */
inline constexpr std::array<TransferPathNodes, numTransferPaths> transferPaths{
    { { TransferPath::InA_OutA, "InA", "InA", "OutA" },
      { TransferPath::InA_OutB, "InA", "InA", "OutB" },
      { TransferPath::OutA_OutC, "InA", "OutA", "OutC", "0", "pz_OutA_InA_OutC_0", "InA" },
      { TransferPath::OutB_OutD, "InA", "OutB", "OutD", "0", "pz_OutB_InB_OutD_0", "InB" },
      { TransferPath::InA_DcIn, "InA", "InA", "dcinput" },
      { TransferPath::DcIn_DcOut, "InA", "dcinput", "dcoutput" },
      { TransferPath::OutA_OutE, "InA", "OutA", "OutE", "InA", "pz_OutA_0_OutE_0", "0" },
      { TransferPath::InB_OutA, "InB", "InB", "OutA" },
      { TransferPath::InB_OutB, "InB", "InB", "OutB" },
      { TransferPath::OutB_OutE, "InB", "OutB", "OutE", "InB", "pz_OutB_0_OutE_0", "0" } }
};
