#include "spice/simulator/dcsweep.h"

#include "spice/simulator/sweptcurve.h"

#include <cmath>
#include <map>

namespace
{
const juce::String gridShort ("RGRIDSHORT");

/** Writes the points that the rules pick from a curve into the record. */
class Recorder
{
public:
    Recorder (spiceDcSweep& sweepToFill, const SweptCurve& curveToRead) : sweep (sweepToFill), curve (curveToRead)
    {
        for (auto* list :
             { &sweep.inputs, &sweep.outputsA, &sweep.outputsB, &sweep.dcInputs, &sweep.dcOutputs, &sweep.cathodes })
            list->clear();
    }

    /** Records the outputs at an input voltage and returns output A. */
    double addOutputs (double x)
    {
        const double a = curve.at (SweptCurve::outA, x);
        sweep.inputs.push_back (x);
        sweep.outputsA.push_back (a);
        add (sweep.outputsB, SweptCurve::outB, x);
        return a;
    }

    void addInnerNodes (double x)
    {
        add (sweep.dcInputs, SweptCurve::dcInput, x);
        add (sweep.dcOutputs, SweptCurve::dcOutput, x);
        add (sweep.cathodes, SweptCurve::cathode, x);
    }

    void dropLast()
    {
        for (auto* list : { &sweep.inputs, &sweep.outputsA, &sweep.outputsB })
            if (!list->empty())
                list->pop_back();
    }

    void dropFirst (size_t count)
    {
        for (auto* list : { &sweep.inputs, &sweep.outputsA, &sweep.outputsB })
            list->erase (list->begin(), list->begin() + std::ptrdiff_t (std::min (count, list->size())));
    }

private:
    void add (std::vector<double>& list, SweptCurve::Node node, double x) const
    {
        if (curve.has (node))
            list.push_back (curve.at (node, x));
    }

    spiceDcSweep& sweep;
    const SweptCurve& curve;
};

/** The swept tube's plate never falls below its cathode. A solution where it does is a false one. */
bool isFalseSolution (const SweptCurve& curve, size_t i)
{
    return curve.getValue (SweptCurve::outA, i) < curve.getValue (SweptCurve::cathode, i) - 1;
}

/** How every node voltage and resistor current answers to the source, 0.01 V around the bias. Stepped up to the bias
    from below, with the grids of a pair apart. */
bool recordDerivatives (SimulatorRun& run, spiceDcSweep& sweep)
{
    constexpr double step = 0.02;
    run.setResistor (gridShort, 1e9);

    SweptCurve curve (run);
    for (const int steps : { 100, 3000 }) // from further down when the first approach led to a false solution
    {
        curve.truncate (0);
        curve.append (sweep.bias - step / 2 - steps * step, sweep.bias + step, step);
        if (curve.size() < 2)
            return false;
        if (!isFalseSolution (curve, curve.size() - 1))
            break;
    }

    sweep.derivatives.clear();
    std::map<juce::String, std::pair<double, double>> voltages;
    voltages["0"] = voltages["gnd"] = { 0.0, 0.0 };
    for (const auto& node : run.getNodes())
        if (const auto v = run.getReal (node); v.size() > 1)
        {
            voltages[node] = { v.end()[-2], v.back() };
            sweep.derivatives.push_back ({ "dV" + node, (v.back() - v.end()[-2]) / step });
        }

    for (const auto& element : run.getDeck().getElements())
        if (element.type() == 'r')
        {
            const double ohms = element.name.equalsIgnoreCase (gridShort) ? 1e9 : getResistance (element);
            const auto &a = voltages[element.words[0]], &b = voltages[element.words[1]];
            const double change = std::abs (a.second - b.second) - std::abs (a.first - b.first);
            sweep.derivatives.push_back ({ "dI" + element.name, change / (step * ohms) });
        }
    return true;
}

/** Steps from deep cut-off up to where the tube saturates. In cut-off nothing happens, so the steps are wide there. */
class TubeCurve
{
public:
    TubeCurve (SimulatorRun& run, const spiceDcSweep& sweep) : curve (run), start (sweep.start), bias (sweep.bias)
    {
        if (!curve.append (start, std::max (bias, start + coarse), coarse))
            return;

        const auto isStraight = [this] (size_t i)
        {
            const auto bend = [&] (SweptCurve::Node node)
            { return curve.getValue (node, i - 1) - 2 * curve.getValue (node, i) + curve.getValue (node, i + 1); };
            return std::abs (bend (SweptCurve::outA)) < 0.01 && std::abs (bend (SweptCurve::outB)) < 0.01;
        };
        size_t i = 1;
        while (i + 1 < curve.size() && isStraight (i))
            ++i;
        curve.truncate (i);
        edge = curve.getEnd();
        extendTo (bias + 40);
    }

    const SweptCurve& get() const { return curve; }

    /** Makes the curve reach so far, and returns false where there is no true solution any more. */
    bool reaches (double x)
    {
        while (x > curve.getEnd() && !ended)
            extendTo (2 * std::max (x, curve.getEnd()) - bias);
        return x <= curve.getEnd();
    }

private:
    /** Steps up from the edge again, since every solution has to grow out of the one before, but keeps the closer steps
        that are there already. */
    void extendTo (double end)
    {
        const size_t first = curve.size();
        const double step = std::max (finest, (end - edge) / 600);
        ended = !curve.append (edge, end, step) || end > bias + 1000 || curve.getEnd() < end - 2 * step;
        for (size_t i = first; i < curve.size(); ++i)
            if (isFalseSolution (curve, i))
            {
                curve.truncate (i);
                ended = true;
            }
    }

    static constexpr double coarse = 5, finest = 0.1; // volts

    SweptCurve curve;
    const double start, bias;
    double edge = 0; // the tube is cut off below
    bool ended = false;
};

int runTubeSweep (SimulatorRun& run, spiceDcSweep& sweep)
{
    const bool hasDerivatives = recordDerivatives (run, sweep);
    run.setResistor (gridShort, 0.1);

    TubeCurve tube (run, sweep);
    const auto& curve = tube.get();
    Recorder record (sweep, curve);
    if (!hasDerivatives || curve.size() == 0)
        return spiceNoSolution;

    const double b = sweep.bias;
    double x = sweep.start;
    double e = record.addOutputs (x);
    const double upper = e - 0.1, lower = e - 1.0; // the edge of cut-off lies between them
    const auto next = [&] (double newX)
    {
        x = newX;
        if (int (sweep.inputs.size()) >= sweep.pointLimit || !tube.reaches (x))
            return false;
        e = record.addOutputs (x);
        return true;
    };

    // Out of cut-off in wide steps, then closing in on its edge.
    double before = x;
    bool going = true;
    while (going && e >= lower)
    {
        before = x;
        going = next (x + (e > upper ? 10 : 5));
    }
    if (going)
        going = next ((x + before) / 2);
    while (going && (e < lower || e > upper))
    {
        if (e < lower)
            going = next ((x + before) / 2);
        else
        {
            const double last = x;
            going = next ((3 * x - before) / 2);
            before = last;
        }
    }

    // From the edge to saturation, each step the shorter the steeper the curve runs towards its end.
    double fromX = x, fromE = e;
    if (going)
        going = next (x + std::abs (b - x) / 20);
    if (going)
        going = next (x + std::abs (b - x) / 3);
    for (int retries = 10; going && retries > 0;)
    {
        const double slope = (e - fromE) / (x - fromX);
        if (slope > 0)
        {
            record.dropLast();
            if (--retries > 0)
                going = next (0.8 * fromX + 0.2 * x);
            continue;
        }
        if (slope >= -std::abs (upper - e) * 1e-4)
            break;
        fromE = e;
        fromX = x;
        going = next (x + 0.33 * (curve.at (SweptCurve::cathode, x) - e) / slope);
    }

    const auto firstBelow =
        std::find_if (sweep.outputsA.begin(), sweep.outputsA.end(), [=] (double v) { return v < upper; });
    const auto index = size_t (firstBelow - sweep.outputsA.begin());
    if (index > 2)
        record.dropFirst (index - 2);
    return 0;
}

int runSteppedSweep (SimulatorRun& run, spiceDcSweep& sweep)
{
    constexpr int finer = 8; // the simulator takes smaller steps than the record
    const double range = std::abs (sweep.start), step = 4;

    const bool hasDerivatives = recordDerivatives (run, sweep);
    run.setResistor (gridShort, 0.1);

    SweptCurve curve (run);
    Recorder record (sweep, curve);
    if (!curve.append (sweep.bias - range, sweep.bias + range + 1.5 * step, step / finer) || !hasDerivatives)
        return spiceNoSolution;

    for (size_t i = 0; i < curve.size(); i += finer)
    {
        record.addOutputs (curve.getInput (i));
        if (curve.getInput (i) > sweep.bias + range)
            break;
    }
    return 0;
}

int runLinearSweep (SimulatorRun& run, spiceDcSweep& sweep)
{
    const double range = std::abs (sweep.end - sweep.start), widest = range / 10;
    const double small = sweep.fixedStep ? range / sweep.stepsPerRange : 1.0 / (sweep.stepsPerRange * sweep.stepFactor);
    const bool lessInput = sweep.mode == dcSweepMode::clipper;

    SweptCurve curve (run);
    Recorder record (sweep, curve);
    if (!curve.append (sweep.start, sweep.end + widest, sweep.fixedStep ? small : range / 100))
        return spiceNoSolution;
    if (!sweep.fixedStep)
        curve.refine (4 * small, lessInput);

    constexpr size_t mostPoints = 20000;
    double x = sweep.start, lastX = 0, lastY = 0;
    for (bool first = true; sweep.inputs.size() < mostPoints; first = false)
    {
        double y = record.addOutputs (x);
        if (lessInput)
            sweep.outputsA.back() = y = y - curve.at (SweptCurve::dcInput, x);
        record.addInnerNodes (x);
        if (x >= sweep.end)
            break;

        double step = widest;
        if (!first)
            step = sweep.fixedStep ? small
                   : y == lastY    ? widest
                                   : std::min (widest, std::abs ((x - lastX) / (y - lastY)) * small);
        lastX = x;
        lastY = y;
        x += step;
    }
    return 0;
}
} // namespace

int runDcAnalysis (SimulatorRun& run, spiceDcSweep& sweep)
{
    constexpr double highest = 1e5; // volts; steps around a bias far beyond would get nowhere, and never end
    if (!(std::abs (sweep.bias) < highest))
        return spiceNoSolution;

    switch (sweep.mode)
    {
        case dcSweepMode::tube:
            return runTubeSweep (run, sweep);
        case dcSweepMode::follower:
            return runSteppedSweep (run, sweep);
        case dcSweepMode::clipper:
        case dcSweepMode::diode:
        case dcSweepMode::gate:
        case dcSweepMode::transistor:
            return runLinearSweep (run, sweep);
    }
    return spiceNoSolution;
}
