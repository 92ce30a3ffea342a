/*
 * Draws the transfer curve of a driver from its parameters and sets the filters around it.
 * drawCurve makes 43 points of a clipping curve, and initFromParameters shifts them along the
 * input, has a table built through them and copies that table into place under the audio lock. The
 * filters are set in applyParameters, apart from the curve, so moving a filter's parameter needs
 * no new table.
 */
#include "circuit/basic/jcompensator.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace
{
// Index 21 stands for 0, so the points run from -2.1 at index 0 to 2.1 at index 42.
constexpr int centre = 21;
using Curve = std::array<double, 2 * centre + 1>; ///< a value every 0.1

/** A hard clip at -1 and 1 whose lower half is averaged over a window, the more the further down. */
Curve drawCurve (double lowerKnee)
{
    Curve hard;
    for (int i = 0; i < int (hard.size()); ++i)
        hard[size_t (i)] = std::clamp ((i - centre) * 0.1, -1.0, 1.0);
    Curve soft = hard;

    // Half the width of the window in points: a knee of 0.5 reaches 3.5 points to each side. A
    // negative knee counts as 0.
    const double reach = std::clamp (lowerKnee * 7, 0.0, double (hard.size()));
    for (int i = 0; i <= centre; ++i)
    {
        // With a reach of 3.5, point 10 averages the points 7 to 13, the end being exclusive. Near
        // the lower edge the window is cut off and the mean taken over what is left.
        const int from = std::max (0, int (i - reach + 1));
        const int to = std::min (int (hard.size()), int (i + reach + 1));
        // With a reach of 0, both ends are i + 1 and the window is empty; the other branch avoids
        // a division by zero.
        const double mean = from < to ? std::accumulate (hard.begin() + from, hard.begin() + to, 0.0) / (to - from)
                                      : hard[size_t (std::min (from, int (hard.size()) - 1))];
        // Full averaging up to index 10, then less and less: 20/21 at index 11 and 0 at the
        // centre. The softened half thus joins the untouched upper half without a step.
        const double softness = std::min (1.0, double (2 * centre - 2 * i) / centre);
        soft[size_t (i)] = hard[size_t (i)] * (1 - softness) + mean * softness;
    }
    return soft;
}
} // namespace

template <typename T>
j_compensator<T>::j_compensator (const CircuitSetup& setup) : ChannelCircuit<T, j_compensator<T>> (setup, "In", "Out")
{
}

template <typename T>
void j_compensator<T>::declareParameters()
{
    this->declareParameter ("fRange", 2.0, false); // kept for the presets that hold it
    this->declareParameter ("fMiddle", 0.66, false);
    this->declareParameter ("fGain", -5.0, false);
    this->declareParameter ("fLowerKnee", 0.5, false);
    this->declareParameter ("fLsHz", 80.0, false);
    this->declareParameter ("fLsDb", 0.0, false);
    this->declareParameter ("fLpHz", 15000.0, false);
    this->declareParameter ("fHpHz", 10, false);
}

template <typename T>
void j_compensator<T>::applyParameters()
{
    // All three use the sample rate, so they have to be set again when it changes.
    lowShelf.setLowShelf (this->sampleRate, this->getParameter ("fLsHz"), this->getParameter ("fLsDb"), 0.5);
    lowPass.setLowPass (this->sampleRate, this->getParameter ("fLpHz"), 0.5);
    highPass.setHighPass (this->sampleRate, this->getParameter ("fHpHz"), 0.5);
}

template <typename T>
void j_compensator<T>::initFromParameters()
{
    // Maps 0 to 1 onto -1 to 1. The default of 0.66 puts the curve's zero at an input of 0.32, and
    // its points between -1.78 and 2.42.
    const double middle = 2 * double (this->getParameter ("fMiddle")) - 1;
    // Despite its name, this goes to the table as a slope and not as decibels; the negative
    // default makes the stage invert.
    const double slope = std::clamp (double (this->getParameter ("fGain")), -100.0, 100.0);
    const auto points = drawCurve (this->getParameter ("fLowerKnee"));

    Table newCurve;
    for (int i = 0; i < int (points.size()); ++i)
        newCurve.addPoint (middle + (i - centre) * 0.1, points[size_t (i)]);
    newCurve.conditionAndBuild (tableAkima | tableExtendLinear | tableNormaliseSlope, slope);

    // The table is finished by now, so the lock covers no more than the copy.
    const auto lock = this->lockAudio();
    curve = newCurve;
}

template <typename T>
bool j_compensator<T>::parameterChanged (const juce::String& name, const juce::var&)
{
    if (name == "fRange" || name == "fMiddle" || name == "fGain" || name == "fLowerKnee")
        initFromParameters();
    return false;
}

template <typename T>
void j_compensator<T>::reset()
{
    lowShelf.clearHistory();
    lowPass.clearHistory();
    highPass.clearHistory();
}

template class j_compensator<float>;
template class j_compensator<double>;
