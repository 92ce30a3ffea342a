#pragma once

#include "amps/simulation/campsimprocessasrtas.h"

#include <string>
#include <vector>

/** The networks that some models have in the engine itself, as they stand. No record can change them. */
class EngineNetworks : private CAmpSimProcessASRTAS
{
public:
    explicit EngineNetworks (int model);

    struct Response
    {
        std::vector<double> dB; // at the frequencies of the fits
        bool inverts = false;
    };

    /** "net" stands in front of the second stage, "net2" in front of the third, "pots" behind the splitter and "back"
        in the negative feedback. All knobs are at half. */
    Response measure (const std::string& name, double gain1Position = 0.5);
};
