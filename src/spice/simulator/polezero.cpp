/*
 * Finds poles and zeros by asking a LinearCircuit for its roots, with no further simulation. The
 * circuit takes its small-signal values from the run once, so an AC analysis has to come first.
 * One function goes through the transfer paths; the other changes a single resistor step by step
 * and looks for all-pass sections.
 */
#include "spice/simulator/polezero.h"

#include "spice/simulator/linearcircuit.h"
#include "spice/simulator/transferpaths.h"

void runPoleZeroAnalysis (SimulatorRun& run, const juce::String& inputName, const spiceAcResult& responses,
                          spicePoleZeroResult& result)
{
    const LinearCircuit circuit (run);
    for (const auto& nodes : transferPaths)
    {
        auto& path = result[nodes.path];
        const auto& measured = responses.paths[size_t (nodes.path)].responses;
        if (!isMeasuredFrom (nodes.path, inputName) || !path.wanted || measured.empty())
            continue;

        const bool hasOption = result.options.contains (nodes.option, true);
        const juce::String against = hasOption ? nodes.againstWithOption : nodes.against;
        auto reference = against == "0" ? against : run.findNode (against);
        // This path alone has a second choice: without its usual reference node it is measured
        // against InA.
        if (reference.isEmpty() && nodes.path == TransferPath::OutB_OutD)
            reference = run.findNode ("InA");
        const auto from = run.findNode (nodes.from), to = run.findNode (nodes.to);
        if (from.isEmpty() || to.isEmpty() || reference.isEmpty())
            continue;

        path.poles = circuit.findRoots ({ from, reference }, { from, reference });
        // A zero is a frequency at which driving the input leaves the output at ground potential,
        // hence the different second pair.
        path.zeros = circuit.findRoots ({ from, reference }, { to, "0" });
    }
}

void runPhaserSweep (SimulatorRun& run, spicePhaserSweep& sweep)
{
    const juce::String variable ("RALLPASSVARIABLE");
    const auto in = run.findNode ("InA"), out = run.findNode ("OutA");
    const auto* resistor = run.getDeck().findElement (variable);
    // Cleared before the checks, so a deck without the variable resistor gives an empty sweep.
    sweep.points.clear();
    if (in.isEmpty() || out.isEmpty() || resistor == nullptr)
        return;

    LinearCircuit circuit (run);
    const double whole = getResistance (*resistor), taper = sweep.taper * 0.9999;
    for (int i = 0; i < sweep.steps; ++i)
    {
        const double position = double (i) / (sweep.steps - 1);
        // With 100k and a taper of 1 this runs from 10 ohms at position 0 over 25007.5 at 0.5 to
        // 100k at 1. The factor 0.9999 keeps the lower end above zero.
        const double ohms = whole * (1 - taper + taper * position * position);
        circuit.setResistor (variable, ohms);
        const auto poles = circuit.findRoots ({ in, "0" }, { in, "0" });
        const auto zeros = circuit.findRoots ({ in, "0" }, { out, "0" });

        // A pole and a zero that mirror each other are one all-pass section.
        for (const auto& zero : zeros)
            for (const auto& pole : poles)
                if (const double corner = -pole.real(); zero.real() > 0 && corner != 0 &&
                                                        std::abs (corner - zero.real()) / corner < 0.01 &&
                                                        zero.real() / 6.28 < 1e6)
                    sweep.points.push_back ({ position, zero.real(), ohms });
    }
}
