/*
 * Models a power supply whose voltages sag under load. The circuit's operating point gives the
 * nominal voltages and the depth of the sag; while playing, each node has only a level relative to
 * its nominal voltage, where 1 is full. The load lowers the first level, mains peaks raise it
 * again, and the further nodes follow through a chain of filters. The operating point is computed
 * when somebody asks for it, guarded by operatingPointIsOld and knowsLoads, so whatever changes
 * its inputs has to set the flag.
 */
#include "models/poweramp/powersupply.h"

#include "spice/componentcodes.h"
#include "spice/variablescope.h"

#include <cmath>

namespace
{
constexpr std::array nodeNames{ "VHT", "VHT2", "VA", "VB", "VC", "VD" };
constexpr std::array loadNames{ "RLOADHT", "RLOADHT2", "RLOADA", "RLOADB", "RLOADC", "RLOADD" };

constexpr double noSagAbove = 0.97; // less than this isn't heard, and costs nothing

constexpr double noLoad = 1e8; // ohms

/** All consumers of a node in parallel. Circuits that don't know their resistance don't count; that of a tube in
   cut-off is infinite. */
double combineLoads (const std::vector<juce::var>& resistances)
{
    if (resistances.empty())
        return noLoad;

    double conductance = 0;
    for (const auto& resistance : resistances)
        if (const double ohms = resistance.isDouble() ? std::abs (double (resistance)) : 0; ohms > 0)
            conductance += 1 / std::min (ohms, noLoad);
    return conductance > 0 ? 1 / conductance : 1;
}
} // namespace

template <typename T>
void standard_powersupply<T>::declareParameters()
{
    spicecircuit<T>::declareParameters();
    this->declareParameter ("fGridHz", 60.0, false);
    this->declareParameter ("fReferenceVolt", 400.0, false);
}

template <typename T>
void standard_powersupply<T>::prepareStage2()
{
    // The smallest resistance of the first output's consumers sets the depth of the sag; the
    // ordinary ones below load the nodes for the operating point.
    this->declareParameter ("RLOADHTmin", combineLoads (this->getDownstreamInputProperties (0, "InZmin")), true);
    for (size_t i = 0; i < countOutputs(); ++i)
        this->declareParameter (loadNames[i], combineLoads (this->getDownstreamInputProperties (int (i), "InZ")), true);
    operatingPointIsOld = true;
}

template <typename T>
void standard_powersupply<T>::updateOperatingPoint()
{
    const bool askedForLoads = this->preparePhase >= 2;
    // The exchange stands first so that the flag is cleared in either case. A run is also due when
    // the loads have become known, or unknown again, since the last one.
    if (!std::exchange (operatingPointIsOld, false) && askedForLoads == knowsLoads)
        return;

    // The stages first ask before they know what they draw. Every preparation begins with the same answer, so that it
    // ends with the same result.
    knowsLoads = askedForLoads;
    // Puts the loads of the nominal model back, so that values left by an earlier preparation
    // don't enter this result.
    if (!knowsLoads)
        for (const auto& entry : this->nominalModel.values)
            if (entry.name.startsWith ("RLOAD"))
                this->declareParameter (entry.name, resistorComponentCode (entry.value), true);

    this->runOperatingPoint (this->nominalModel, 1.0);
    if (this->takesStandardParts())
        this->runOperatingPoint (this->nominalModel, 1.0);

    // Before the loads are known there is nothing to sag under.
    const double drop = knowsLoads ? evaluateSpiceExpression (*this, "RLOADHTmin / (RINPUT + RLOADHTmin)",
                                                              this->nominalModel.values, nullptr, nullptr)
                                   : 1.0;
    // The drop is that of a voltage divider. With 100 ohms for RINPUT and 1900 for RLOADHTmin it
    // is 0.95, which makes sagDepth 0.05 and sagNormaliser 20. At a depth of 0.01 or less the
    // normaliser stays 1, which avoids dividing by nearly nothing.
    vDrop = T (juce::jlimit (0.0, 1.0, drop));
    sagDepth = 1 - vDrop;
    sagNormaliser = sagDepth > T (0.01) ? 1 / sagDepth : T (1);

    const double reservoir = getNodeVoltage (0);
    drainScale = reservoir > 0 ? T (2 / reservoir) : T (0);
}

template <typename T>
double standard_powersupply<T>::getNodeVoltage (size_t output) const
{
    return findOperatingPointValue (this->nominalModel.opResults, nodeNames[output]);
}

template <typename T>
void standard_powersupply<T>::prepareStage3()
{
    // The voltages are read from the results of this run, so it must come first.
    updateOperatingPoint();
    for (size_t i = 0; i < countOutputs(); ++i)
        nominalVoltage[i] = T (getNodeVoltage (i));
}

template <typename T>
double standard_powersupply<T>::measure (const juce::String& expressionName)
{
    // This 1 is the answer if the evaluation leaves the value untouched.
    double value = 1;
    this->evaluateMeasuredExpression (expressionName, this->nominalModel, value);
    return value;
}

template <typename T>
void standard_powersupply<T>::applyParameters()
{
    const auto rate = this->sampleRate;
    sourceFilter.setLowPass (rate, measure ("<sourceHz>"), 0.5);
    drainFilter.setLowPass (rate, measure ("<drainHz>"), 0.5);
    for (size_t i = 1; i < countOutputs(); ++i)
        sectionFilters[i].setLowPass (rate, measure ("<out" + juce::String (int (i)) + "Hz>"), 0.5);

    double chokeQ = 0;
    // When the expression exists, the first section gets its own Q in place of the 0.5 from the
    // loop above, and play runs it with processSample instead of onePoleStep.
    hasChoke = this->evaluateMeasuredExpression ("<out1q>", this->nominalModel, chokeQ);
    if (hasChoke)
        sectionFilters[1].setLowPass (rate, measure ("<out1Hz>"), chokeQ);

    const double gridHz = this->getParameter ("fGridHz");
    ripplePhase = 0;
    // At 60 Hz and 48 kHz this is 0.00785 radians a sample. The limit of pi lets play bring the
    // phase back into range with a single subtraction.
    ripplePhaseIncrement =
        juce::jlimit (0.0, juce::MathConstants<double>::pi, gridHz * juce::MathConstants<double>::twoPi / rate);
    operatingPointIsOld = true;
}

template <typename T>
void standard_powersupply<T>::initFromParameters()
{
    // The levels start at 1, the nominal voltage, and the source and section filters are prepared
    // with the same value. The outputs are offered here because they get no further values when no
    // routine runs.
    sourceFilter.prepare (this->sampleRate, 1, 1);
    drainFilter.prepare (this->sampleRate);
    for (size_t i = 0; i < countOutputs(); ++i)
    {
        if (i > 0)
            sectionFilters[i].prepare (this->sampleRate, 1, 1);
        level[i] = 1;
        offer (i);
    }
}

template <typename T>
juce::var standard_powersupply<T>::getOutputProperty (int outputIndex, const juce::String& property)
{
    // Other circuits may ask before this one is fully prepared, so the result is brought up to
    // date first.
    updateOperatingPoint();
    if (property.equalsIgnoreCase ("Vdrop"))
        return this->saggy ? double (vDrop) : 1.0;
    if (!juce::isPositiveAndBelow (outputIndex, II_circuit::numPins))
        return {};

    const double voltage = outputIndex < int (countOutputs()) ? getNodeVoltage (size_t (outputIndex)) : 0.0;
    // Outputs beyond the supply's own and nodes at 10 volts or less answer with 350.
    return voltage > 10 ? voltage : 350.0;
}

template <typename T>
processRoutine standard_powersupply<T>::getProcessRoutine (bool mono)
{
    // An empty routine leaves the outputs as initFromParameters set them. A drop of 0.95 is
    // played, one of 0.98 isn't.
    if (!this->saggy || vDrop >= T (noSagAbove))
        return {};
    return mono ? processRoutine::of<&standard_powersupply::processMono> (this)
                : processRoutine::of<&standard_powersupply::processStereo> (this);
}

template <typename T>
void standard_powersupply<T>::offer (size_t output)
{
    // Nearness is 1 at full level and 0 when the level has sunk to vDrop. With a normaliser of 20,
    // a level of 0.975 gives 1 - 0.025 * 20 = 0.5.
    const T nearness = 1 - std::max (T (0), (1 - level[output]) * sagNormaliser);
    this->out (int (output)).set (level[output] * nominalVoltage[output], std::max (T (0), nearness));
}

/** What one side draws, as a share of the full load. */
template <typename T>
T standard_powersupply<T>::findLoad (T drain, int side)
{
    // A quarter of the drain, as its average counts, not its peak.
    const T average = std::abs (drain) * drainScale * T (0.25 * 0.71);
    return juce::jlimit (T (0), T (1), drainFilter.onePoleStep (average, side));
}

// Moves the supply on by one sample, so it must run once per sample, whatever the number of
// channels.
template <typename T>
void standard_powersupply<T>::play (T load)
{
    // The rectifier charges the reservoir only while the mains stands above it: near the top of its sine, where a few
    // terms of the series tell it to the last digit of a float.
    const double fromTop = ripplePhase - juce::MathConstants<double>::halfPi, q = fromTop * fromTop;
    const T mains =
        T (1 + q * (-1.0 / 2 + q * (1.0 / 24 + q * (-1.0 / 720 + q * (1.0 / 40320 - q * (1.0 / 3628800))))));
    ripplePhase += ripplePhaseIncrement;
    // Wrapping at pi instead of two pi repeats the positive half of the sine, so the reservoir is
    // charged twice in each period of the mains. It also keeps fromTop within half a pi of the
    // top, where the short series holds.
    if (ripplePhase > juce::MathConstants<double>::pi)
        ripplePhase -= juce::MathConstants<double>::pi;
    // While the mains is lower, the filter gets the reservoir's own last level and nothing is
    // charged. The load taken off below enters the next sample through that level, so the sag
    // builds up over time.
    const T charged = sourceFilter.onePoleStep (std::max (level[0], mains), 0);

    level[0] = std::max (T (0), charged - load * sagDepth);
    offer (0);

    // The order matters: each section follows the level that the one before it has just reached,
    // so ripple and sag arrive smoother at every further node.
    for (size_t i = 1; i < countOutputs(); ++i)
    {
        level[i] = hasChoke && i == 1 ? sectionFilters[i].processSample (level[i - 1], 0)
                                      : sectionFilters[i].onePoleStep (level[i - 1], 0);
        offer (i);
    }
}

template class standard_powersupply<float>;
template class standard_powersupply<double>;
