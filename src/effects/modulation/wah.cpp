/*
 * Turns the position of a pedal into the settings of four filters and notices when it reaches the
 * toe. applyPedal() bends the position by the curve of the pot, looks up each value in the tables
 * and starts a glide. stepsOnSwitch() works on the unbent position and keeps in isArmed whether
 * the pedal may switch again. parameterChanged() does both under the audio lock and toggles the
 * bypass after letting it go.
 */
#include "effects/modulation/wah.h"

#include "circuit/numericsetting.h"
#include "dsp/breakpoints.h"

namespace
{
// Measured along the travel of the pedal, from the heel at 0 to the toe at 1.
constexpr Breakpoint topHz[]{
    { 0, 1573.03 }, { 0.25, 1792.314 }, { 0.5, 2122.41 }, { 0.75, 2785.485 }, { 1, 4485.106 }
};
constexpr Breakpoint topDb[]{ { 0, -30.362 }, { 0.25, -27.009 }, { 0.5, -24.252 }, { 0.75, -19.854 }, { 1, -2.828 } };
constexpr Breakpoint topLevelDb[]{ { 0, -1.918 }, { 0.25, -1.918 }, { 0.5, -1.561 }, { 0.75, -1.164 }, { 1, -0.351 } };
constexpr Breakpoint resonanceHz[]{ { 0, 457.655 },    { 0.25, 511.428 },  { 0.5, 603.071 },
                                    { 0.75, 801.268 }, { 0.95, 2235.451 }, { 0.98, 6000.451 } };
constexpr Breakpoint resonanceDb[]{ { 0, 24.174 },    { 0.25, 22.777 }, { 0.5, 21.509 },
                                    { 0.75, 19.944 }, { 0.95, 17.312 }, { 0.98, 12.312 } };
constexpr Breakpoint resonanceQ[]{ { 0, 2.004 },    { 0.25, 2.004 }, { 0.5, 2.004 },
                                   { 0.75, 1.763 }, { 0.95, 0.814 }, { 0.98, 0.514 } };
constexpr Breakpoint bassHz[]{ { 0, 198.713 }, { 0.25, 198.713 }, { 0.5, 198.713 }, { 0.75, 311.716 }, { 1, 700.286 } };
constexpr Breakpoint bassDb[]{ { 0, -3.759 }, { 0.25, -3.721 }, { 0.5, -3.721 }, { 0.75, -3.349 }, { 1, -3.423 } };
constexpr Breakpoint subHz[]{ { 0, 21.873 }, { 0.25, 21.873 }, { 0.5, 21.873 }, { 0.75, 25.345 }, { 1, 31.863 } };
constexpr Breakpoint subDb[]{ { 0, -7.186 }, { 0.25, -6.516 }, { 0.5, -6.516 }, { 0.75, -6.814 }, { 1, -6.59 } };

/** Not every pedal reaches the end of its way, and some tremble there: only one that has left it may arrive again. */
constexpr double toe = 0.94, beforeToe = 0.92;

/** The pot turns slowly at both ends of the travel and quickly in between. */
double turnedPot (double position, double curve)
{
    // The 0.1 keeps the division below from being 0 / 0 at a curve of 0, where the way is almost
    // straight. A curve of 0.5 gives a steepness of 5.1: a position of 0.25 turns to about 0.065,
    // while 0, 0.5 and 1 stay where they are.
    const double steepness = curve * 10.0 + 0.1;
    return withinLimits (std::atan ((position - 0.5) * 2.0 * steepness) * 0.5 / std::atan (steepness) + 0.5, 0.0, 1.0);
}
} // namespace

template <typename T>
void wah_circuit<T>::declareParameters()
{
    this->declareParameter ("iToeOnOff", 1, false);
    this->declareParameter ("POT_POSITION", 0.0, false);
    this->declareParameter ("POT_CURVE", 0.5, false);
}

template <typename T>
void wah_circuit<T>::initFromParameters()
{
    const auto lock = this->lockAudio();
    reset();
    applyPedal (0.0);
    // A pedal that already rests at the toe here is not armed, so it has to go back below 0.92
    // before it can switch.
    isArmed = numericSetting (*this, "POT_POSITION") < beforeToe;
}

template <typename T>
void wah_circuit<T>::reset()
{
    for (auto* filter : { &topShelf, &resonance, &bassShelf, &subShelf })
        filter->clearHistory();
}

template <typename T>
bool wah_circuit<T>::parameterChanged (const juce::String& name, const juce::var&)
{
    if (!name.equalsIgnoreCase ("POT_POSITION") && !name.equalsIgnoreCase ("POT_CURVE"))
        return false;

    bool steps = false;
    {
        const auto lock = this->lockAudio();
        applyPedal (25.0);
        // Asked even while iToeOnOff is off, so that isArmed keeps up with the pedal.
        steps = stepsOnSwitch (numericSetting (*this, "POT_POSITION"));
    }
    if (steps && isSwitchedOn (*this, "iToeOnOff"))
        this->getModule()->triggerTrueBypassToggle();
    return false;
}

/** True when the pedal arrives at the toe. */
template <typename T>
bool wah_circuit<T>::stepsOnSwitch (double position)
{
    const bool arrives = position > toe && isArmed;
    // From 0.92 to 0.94 the state stays as it was. The way 0.5, 0.95, 0.93, 0.95 switches once, at
    // the first 0.95; it takes a position below 0.92 to arm it again.
    isArmed = position < beforeToe || (isArmed && !arrives);
    return arrives;
}

template <typename T>
void wah_circuit<T>::applyPedal (double glideMs)
{
    const double pot = turnedPot (numericSetting (*this, "POT_POSITION"), numericSetting (*this, "POT_CURVE", 0.0));
    // The tables are read at the turned pot, not at the raw position of the pedal.
    const auto at = [pot] (std::span<const Breakpoint> curve) { return interpolateBreakpoints (curve, pot); };

    topShelf.type = "hsm";
    topShelf.sampleRate = this->sampleRate;
    topShelf.frequency = at (topHz);
    topShelf.gainDb = at (topDb);
    topShelf.outputGainDb = at (topLevelDb);
    topShelf.updateCoefficients();
    resonance.setPeak (this->sampleRate, at (resonanceHz), at (resonanceDb), at (resonanceQ));
    bassShelf.setLowShelfV2 (this->sampleRate, at (bassHz), at (bassDb), 0.5);
    subShelf.setLowShelfV2 (this->sampleRate, at (subHz), at (subDb), 0.5);

    // Comes last, when all four filters have their new settings to glide to.
    for (auto* filter : { &topShelf, &resonance, &bassShelf, &subShelf })
        filter->startGlide (glideMs);
}

template class wah_circuit<float>;
template class wah_circuit<double>;
