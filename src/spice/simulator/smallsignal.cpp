/*
 * Asks the simulator for small-signal responses and turns them into path ratios or an output
 * impedance. measureNodes runs one frequency and gathers the complex node voltages. The other two
 * runs build on it: one divides the voltages of node pairs, the other compares two loads on a
 * probe resistor. An empty map stands for a failed analysis.
 */
#include "spice/simulator/smallsignal.h"

#include "common/numbers.h"
#include "spice/simulator/transferpaths.h"

namespace
{
const juce::String probe ("Rout_OUTZ");
} // namespace

bool isMeasuredFrom (TransferPath path, const juce::String& inputName)
{
    const char* const input = inputName.equalsIgnoreCase ("InA") ? "InA" : "InB";
    return std::any_of (transferPaths.begin(), transferPaths.end(),
                        [&] (const auto& nodes) { return nodes.path == path && juce::String (nodes.input) == input; });
}

NodeResponses measureNodes (SimulatorRun& run, double hz)
{
    // Old results go first, or a failed analysis would leave them to be read as new ones.
    run.command ("destroy all");
    run.command ("ac lin 1 " + numberText (hz) + " " + numberText (hz));

    NodeResponses responses;
    for (const auto& node : run.getNodes())
        if (const auto values = run.getComplex (node); !values.empty())
            responses[node] = values.front();
    // Ground is added only beside other nodes, so that an empty map still means failure.
    if (!responses.empty())
        responses["0"] = 0.0;
    return responses;
}

int runAcNodePairs (SimulatorRun& run, const juce::String& inputName, spiceAcResult& result)
{
    result.frequencies.clear();
    for (auto& path : result.paths)
        path.responses.clear();

    for (const double hz : { 20.0, 40.0, 250.0, 500.0, 750.0 })
    {
        const auto responses = measureNodes (run, hz);
        if (responses.empty())
            return spiceNoSolution;

        const auto at = [&] (const char* node)
        {
            // An unknown node has an empty name, which isn't in the map. It reads as 0, and its
            // paths are left out below.
            const auto found = responses.find (run.findNode (node));
            return found == responses.end() ? std::complex<double>() : found->second;
        };
        result.frequencies.push_back (hz);
        for (const auto& nodes : transferPaths)
        {
            auto& path = result[nodes.path];
            const auto from = at (nodes.from), to = at (nodes.to);
            if (path.wanted && isMeasuredFrom (nodes.path, inputName) && from != 0.0 && to != 0.0)
                path.responses.push_back (to / from);
        }
    }
    return 0;
}

void runOutputImpedance (SimulatorRun& run, spiceOutputImpedanceRequest& request)
{
    const auto* resistor = run.getDeck().findElement (probe);
    if (resistor == nullptr)
        return;
    // The end of the probe that isn't grounded, whichever way round the deck names it.
    const auto node = resistor->words[1] != "0" ? resistor->words[1] : resistor->words[0];

    const auto measure = [&] (double ohms)
    {
        // For the signal alone: a load at rest would pull the tubes to another operating point.
        run.command ("alter " + probe.toLowerCase() + " ac = " + numberText (ohms));
        const auto responses = measureNodes (run, request.testFrequency);
        const auto found = responses.find (node);
        return found == responses.end() ? std::complex<double>() : found->second;
    };

    // The circuit is linear at one operating point, so two loads tell the voltage at any other: 1 / v = a + b / load.
    constexpr double open = 1e8, loaded = 1e5;
    const auto openVoltage = measure (open), loadedVoltage = measure (loaded);
    if (openVoltage == 0.0 || loadedVoltage == 0.0)
    {
        request.impedance = 50000;
        return;
    }
    // A source of 1 V behind 10 kilohms gives 1 / v = 1 + 10000 / load, so b is 10000 and a is 1.
    const auto b = (1.0 / loadedVoltage - 1.0 / openVoltage) / (1.0 / loaded - 1.0 / open);
    const auto a = 1.0 / openVoltage - b / open;

    // The load that halves the voltage: |a + b g| = 2 / |v open| with the conductance g.
    const double target = 2 / std::abs (openVoltage), p = (a * std::conj (b)).real(), bb = std::norm (b);
    // The positive root of bb g² + 2 p g + |a|² - target² = 0, which is the condition above
    // squared. In the example the open voltage is 0.9999 V and the target 2.0002, so g is
    // 1.0002e-4 and the impedance about 9998 ohms.
    const double conductance = (std::sqrt (p * p + bb * (target * target - std::norm (a))) - p) / bb;
    constexpr double smallest = 0.1;
    request.impedance =
        conductance < 1 / smallest ? 1 / conductance : smallest; // also when an ideal source gives 0 / 0
}
