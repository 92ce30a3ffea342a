#include "spice/simulator/simulatorentry.h"

#include "spice/simulator/dcsweep.h"
#include "spice/simulator/polezero.h"
#include "spice/simulator/smallsignal.h"

#include <cmath>

void spiceInitialise() { SimulatorRun::initialise(); }

int getSpiceRunCount() { return SimulatorRun::getRunCount(); }

int spiceRunTransferFunctions (const juce::StringArray& deck, const juce::String& inputName, spiceAcResult& responses,
                               spicePoleZeroResult& roots, const std::vector<spiceNodeAlias>& aliases)
{
    SimulatorRun run (deck, aliases);
    if (!run.isLoaded())
        return spiceDeckRefused;
    if (const int error = runAcNodePairs (run, inputName, responses); error != 0)
        return error;
    runPoleZeroSearch (run, inputName, responses, roots);
    return 0;
}

int spiceRunPoleZero (const juce::StringArray& deck, spicePhaserSweep& sweep,
                      const std::vector<spiceNodeAlias>& aliases)
{
    SimulatorRun run (deck, aliases);
    if (!run.isLoaded())
        return spiceDeckRefused;
    measureNodes (run, 1000); // brings the transistors to their operating point
    runPhaserSweep (run, sweep);
    return 0;
}

int spiceRunDcSweep (const juce::StringArray& deck, spiceDcSweep& sweep, const std::vector<spiceNodeAlias>& aliases)
{
    SimulatorRun run (deck, aliases);
    return run.isLoaded() ? runDcSweep (run, sweep) : spiceDeckRefused;
}

int spiceRunOperatingPoint (const juce::StringArray& deck, std::vector<spiceNamedValue>& results,
                            const std::vector<spiceNodeAlias>& aliases)
{
    results.clear();
    SimulatorRun run (deck, aliases);
    if (!run.isLoaded())
        return spiceDeckRefused;
    run.command ("op");

    std::map<juce::String, double> voltages;
    for (const auto& node : run.getNodes())
    {
        const auto values = run.getReal (node);
        if (values.empty() || !std::isfinite (values.front()))
            return spiceNoSolution;
        voltages[node] = values.front();
    }

    for (const auto& node : run.getNodes())
        results.push_back ({ "V" + node, voltages[node] });
    for (const auto& element : run.getDeck().getElements())
        if (element.type() == 'r')
            results.push_back (
                { "I" + element.name,
                  std::abs (voltages[element.words[0]] - voltages[element.words[1]]) / getResistance (element) });
    return 0;
}

int spiceRunOutputImpedance (const juce::StringArray& deck, spiceOutputImpedanceRequest& request,
                             const std::vector<spiceNodeAlias>& aliases)
{
    SimulatorRun run (deck, aliases);
    if (!run.isLoaded())
        return spiceDeckRefused;
    runOutputImpedance (run, request);
    return 0;
}
