/*
 * Runs a signal through a triode's stored curve while a slow sine shifts the point at which the
 * curve is read. applyParameters restarts the sine and sends the stored settings through
 * parameterChanged, which turns them into the increment, gain and offset that the process methods
 * read. Per sample, nextBias gives one bias, throughTube adds it to the amplified input and looks
 * up the curve, and what the bias alone contributes is subtracted or filtered out. The inverse
 * pregain then undoes the input gain.
 */
#include "models/preamp/tubetremolo.h"

#include "circuit/temposync.h"

#include <cmath>

template <typename T>
void tube_tremolo<T>::declareParameters()
{
    this->declareParameter ("tremolo_hz", 3.0, false);
    this->declareParameter ("tremolo_noisereduction", 1, false);
    this->declareParameter ("tremolo_fixed_offset", -100.0, false);
    this->declareParameter ("tremolo_sine_amplitude", 10.0, false);
    this->declareParameter ("tremolo_pregain", 1.0, false);
    this->declareParameter ("tremolo_highpass", 10.0, false);
    this->declareParameter ("iSync", 0, false);
    this->declareParameter ("iSyncIndex", 5, false);
    spicecircuit<T>::declareParameters();
}

/** The curve of the triode is all that this stage needs, so its transfer functions are never computed. */
template <typename T>
void tube_tremolo<T>::applyParameters()
{
    lfoPhase = 0;
    // parameterChanged skips a frequency that the filter already has, so the coefficients for this
    // sample rate have to be made here, before the loop.
    highPass.setHighPass (this->sampleRate, 10.0, 0.5);
    for (const auto* name : { "tremolo_highpass", "tremolo_pregain", "tremolo_hz", "tremolo_noisereduction",
                              "tremolo_fixed_offset", "tremolo_sine_amplitude" })
        parameterChanged (name, this->getParameter (name));
}

template <typename T>
bool tube_tremolo<T>::parameterChanged (const juce::String& name, const juce::var& value)
{
    const auto is = [&name] (const char* other) { return name.equalsIgnoreCase (other); };
    const auto lock = this->lockAudio();

    // The value is a tempo setting here, not a speed, so the rate is worked out again from the
    // stored tremolo_hz.
    if (isTempoSetting (name))
        updateRate (this->getParameter ("tremolo_hz"));
    else if (is ("tremolo_pregain"))
        setPregain (value);
    else if (is ("tremolo_noisereduction"))
    {
        // The filter stands still while subtraction is on, so its history would be stale when it
        // takes over again.
        noiseReduction = int (value) == 1;
        highPass.clearHistory();
    }
    // A number that isn't finite would stay in the oscillator or the filter for good.
    else if (const double number = value; std::isfinite (number))
    {
        if (is ("tremolo_hz"))
            updateRate (number);
        else if (is ("tremolo_fixed_offset"))
            biasOffset = number;
        else if (is ("tremolo_sine_amplitude"))
            sineAmplitude = number;
        else if (is ("tremolo_highpass") && number != highPass.frequency)
        {
            highPass.frequency = number;
            highPass.updateCoefficients();
        }
    }
    return false;
}

template <typename T>
void tube_tremolo<T>::updateRate (double hz)
{
    const auto beat = syncedMilliseconds (*this);
    isInTime = beat.has_value();
    if (isInTime)
        hz = 1000.0 / *beat;
    // Stored speeds were chosen by ear with the rounded value; a beat is exact.
    const double turn = isInTime ? juce::MathConstants<double>::twoPi : 6.28;
    // An unusable speed keeps the old increment. At 48 kHz, 3 Hz gives 3 * 6.28 / 48000 =
    // 0.0003925 radians per sample, and a beat of 500 ms counts as 2 Hz.
    if (std::isfinite (hz) && this->sampleRate > 0)
        lfoIncrement = std::clamp (hz, -this->sampleRate, this->sampleRate) * turn / this->sampleRate;
}

template <typename T>
void tube_tremolo<T>::setPregain (double newPregain)
{
    // NaN fails this comparison and ends at the lower limit, so the inverse stays between 0.001
    // and 1000.
    pregain = newPregain > 0.001 ? std::min (newPregain, 1000.0) : 0.001;
    inversePregain = 1.0 / pregain;
}

template <typename T>
processRoutine tube_tremolo<T>::getProcessRoutine (bool mono)
{
    return mono ? processRoutine::of<&tube_tremolo::processMono> (this)
                : processRoutine::of<&tube_tremolo::processStereo> (this);
}

template <typename T>
double tube_tremolo<T>::nextBias()
{
    const auto sine = std::sin (lfoPhase);
    lfoPhase += lfoIncrement;
    return sine * sineAmplitude + biasOffset;
}

template <typename T>
T tube_tremolo<T>::throughTube (double x, double bias, T biasAlone, int channel)
{
    const T y = this->nominalModel.transferTableA.evaluate (T (T (x * pregain) + bias));
    // With x at 0 both lookups get the same argument and cancel. The filter keeps a history per
    // channel instead.
    return noiseReduction ? y - biasAlone : highPass.onePoleStep (y, channel);
}

template <typename T>
void tube_tremolo<T>::processMono()
{
    const auto x = this->in (0).left;
    const auto bias = nextBias();
    const T biasAlone = noiseReduction ? this->nominalModel.transferTableA.evaluate (T (bias)) : T (0);
    this->out (0).set (throughTube (x, bias, biasAlone, 0) * inversePregain);
}

template <typename T>
void tube_tremolo<T>::processStereo()
{
    const auto x = this->in (0);
    // Taken once for both sides: a second call would advance the phase twice per sample and double
    // the speed.
    const auto bias = nextBias();
    const T biasAlone = noiseReduction ? this->nominalModel.transferTableA.evaluate (T (bias)) : T (0);
    this->out (0).set (throughTube (x.left, bias, biasAlone, 0) * inversePregain,
                       throughTube (x.right, bias, biasAlone, 1) * inversePregain);
}

template class tube_tremolo<float>;
template class tube_tremolo<double>;
