#pragma once

#include "spice/simulator/simulatorrun.h"

#include <array>

/** What the named nodes of a circuit do while the source "Vdcinput" moves: stepped by the simulator, read anywhere in
    between.

    A circuit with tubes has more than one solution once its grid is driven hard, so each point has to grow out of the
    one before it. That is why such a curve is stepped through in one go, upwards from where the tube is cut off. */
class SweptCurve
{
public:
    enum Node
    {
        outA,
        outB,
        dcInput,
        dcOutput,
        cathode,
        numNodes
    };

    explicit SweptCurve (SimulatorRun& simulation);

    bool has (Node node) const { return names[node].isNotEmpty(); }

    /** Steps from one voltage up to another and appends what lies beyond the end so far. False when there is nothing.
     */
    bool append (double from, double to, double step);

    /** Steps closer wherever the first output (less the input, if asked) moves by more than so many volts from one
        point to the next. Only for circuits with a single solution: each part is solved afresh. */
    void refine (double largestMove, bool lessInput);

    /** Keeps the first points only. */
    void truncate (size_t newSize);

    size_t size() const { return inputs.size(); }
    double getInput (size_t index) const { return inputs[index]; }
    double getValue (Node node, size_t index) const { return has (node) ? values[node][index] : 0.0; }
    double getEnd() const { return inputs.empty() ? 0.0 : inputs.back(); }

    /** The voltage of a node, 0 for one that the circuit doesn't have. */
    double at (Node node, double input) const;

private:
    struct Points
    {
        std::vector<double> inputs;
        std::array<std::vector<double>, numNodes> values;
    };

    Points sweep (double from, double to, double step);
    void insert (size_t position, const Points& points, size_t first, size_t last);

    SimulatorRun& run;
    std::array<juce::String, numNodes> names;
    std::vector<double> inputs;
    std::array<std::vector<double>, numNodes> values;
};
