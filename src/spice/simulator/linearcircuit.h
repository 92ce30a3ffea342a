#pragma once

#include "spice/simulator/simulatorrecords.h"
#include "spice/simulator/simulatorrun.h"

#include <Eigen/Dense>

#include <map>

/** A circuit at its operating point as a linear system: (conductances + s x capacitances) x voltages = currents. Test
    sources are open, supplies are short circuits.

    Its transfer functions are ratios of determinants, so their roots are eigenvalues. */
class LinearCircuit
{
public:
    /** Transistors and diodes take their small-signal values from the AC analysis that the run did last. */
    explicit LinearCircuit (SimulatorRun& run);

    void setResistor (const juce::String& name, double ohms);

    using NodePair = std::pair<juce::String, juce::String>; // empty names and "0" are ground

    /** The frequencies in rad/s at which a current into one pair leaves no voltage across the other, one for each
        conjugate pair. With the same pair twice: the poles of every response to a voltage there. */
    ComplexList findRoots (const NodePair& driven, const NodePair& silent) const;

private:
    /** A value between two pairs of unknowns: the voltage across the second drives a current through the first. */
    struct Stamp
    {
        int to = -1, toReturn = -1, from = -1, fromReturn = -1; // -1 is ground
        double value = 0;
    };

    int unknownOf (const juce::String& node);
    int findUnknown (const juce::String& node) const;
    int addUnknown() { return size++; }
    void conduct (int a, int b, double siemens) { conductances.push_back ({ a, b, a, b, siemens }); }
    void store (int a, int b, double farads);
    void control (int a, int b, int plus, int minus, double siemens)
    {
        conductances.push_back ({ a, b, plus, minus, siemens });
    }
    int constrain (int a, int b);

    /** The unknown behind the resistance of a device's terminal: the terminal itself when it has none. */
    int inside (int terminal, double siemens);

    void addElement (SimulatorRun& run, const DeckElement& element);
    void addDiode (SimulatorRun& run, const DeckElement& element);
    void addBipolar (SimulatorRun& run, const DeckElement& element);
    void addFieldEffect (SimulatorRun& run, const DeckElement& element);

    std::map<juce::String, int> unknowns;
    std::map<juce::String, size_t> resistors;
    std::vector<Stamp> conductances, capacitances;
    int size = 0;
};
