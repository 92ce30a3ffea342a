/*
 * Delays the audio by a time that swings around a centre. applyDepth turns the settings into a
 * swing and a centre in samples, both of which glide, and takeRate sets how far the phase moves
 * per step. processChannel adds the sine of the phase to the centre and reads the line there.
 * Settings change under the audio lock, whereas tap holds it only while it updates the tap history
 * and then passes its result on as the fDelayDepth parameter.
 */
#include "effects/modulation/chorus.h"

#include "circuit/temposync.h"
#include "common/soundpause.h"

template <typename T>
chorus_circuit<T>::chorus_circuit (const CircuitSetup& setup) : standard_digital<T> (setup)
{
    this->nameInputs ({ "In", "InModulation" });
    this->nameOutputs ({ "Out" });
}

template <typename T>
void chorus_circuit<T>::declareParameters()
{
    this->declareParameter ("fChorusRate", 0.5, false); // share of fChorusRateHz
    this->declareParameter ("fChorusDepth", 0.5, false);
    this->declareParameter ("fDelayDepth", 0.5, false);       // where the centre lies in the line
    this->declareParameter ("fChorusAllowance", 0.01, false); // share of the line that the swing may use
    this->declareParameter ("fDelayLineMS", 1000.0, false);
    this->declareParameter ("fChorusRateHz", 3.5, false);
    this->declareParameter ("fSlewRateLimit", 0.5, false);
    this->declareParameter ("iTapTempo", 0, false);
    this->declareParameter ("fStereoDiffRadians", 0.0, false);
    this->declareParameter ("iModulationMode", 0, false);
    this->declareParameter ("iSync", 0, false);
    this->declareParameter ("iSyncIndex", 5, false);
}

template <typename T>
void chorus_circuit<T>::initFromParameters()
{
    const auto lock = this->lockAudio();
    line.setLength (int (numericSetting (*this, "fDelayLineMS", 1.0, 5000.0) * 0.001 * this->sampleRate));
    line.longestStep = numericSetting (*this, "fSlewRateLimit", 0.0);
    highestHz = numericSetting (*this, "fChorusRateHz", 0.01, 200.0);
    phaseOfRight = numericSetting (*this, "fStereoDiffRadians");
    // The order matters from here on: takeRate needs highestHz, and the jumps need the centre and
    // amplitude from applyDepth, which gets length 0 so as not to glide. At phase 0 the left side
    // starts right at the centre and the right side at its own offset.
    phase = 0.0;
    takeRate();
    applyDepth (0);
    line.jumpTo (centre.get(), 0);
    line.jumpTo (centre.get() + std::sin (phaseOfRight) * amplitude.get(), 1);
    tapCount = 0;
}

template <typename T>
bool chorus_circuit<T>::parameterChanged (const juce::String& name, const juce::var& value)
{
    const auto is = [&name] (const char* other) { return name.equalsIgnoreCase (other); };
    // Taps are handled before the lock below, because tap takes the lock itself and must have
    // released it by the time it sets a parameter. Values other than 1 are not counted as taps.
    if (is ("iTapTempo"))
    {
        if (int (value) == 1)
            tap (SoundPause::getMilliseconds());
        return false;
    }

    const auto lock = this->lockAudio();
    if (is ("iModulationMode"))
        this->getModule()->refreshProcessRoutine (*this);
    else if (is ("fChorusRate"))
        takeRate();
    else if (is ("fStereoDiffRadians"))
        phaseOfRight = numericSetting (*this, "fStereoDiffRadians");
    else if (is ("fChorusDepth") || is ("fDelayDepth") || isTempoSetting (name))
        applyDepth (int (0.1 * this->sampleRate));
    return false;
}

template <typename T>
void chorus_circuit<T>::takeRate()
{
    // The result is in radians per step. A rate of 0.5 with 3.5 Hz as the highest gives 1.75 Hz,
    // which at 48 kHz is about 0.00023.
    increment = numericSetting (*this, "fChorusRate", 0.0, 1.0) * highestHz * 6.28 / this->sampleRate;
}

template <typename T>
void chorus_circuit<T>::applyDepth (int glideLength)
{
    const double lineMs = numericSetting (*this, "fDelayLineMS", 1.0);
    const double allowance = numericSetting (*this, "fChorusAllowance", 0.0, 1.0), delayShare = 1.0 - allowance;
    const double samples = lineMs * 0.001 * this->sampleRate;

    const auto synced = syncedMilliseconds (*this);
    // A synced time is turned into the share that the formula for the centre multiplies out again.
    // With a line of 1000 ms and an allowance of 0.01, 495 ms becomes 0.5 and then 495 ms worth of
    // samples.
    const double depth = synced ? *synced / (delayShare * lineMs) : double (this->getParameter ("fDelayDepth"));
    // The swing is added to the centre as well, so that its lowest point stays at the chosen delay
    // and cannot reach zero. With the default settings at 48 kHz the swing is 117.6 samples and
    // the centre 23760 + 117.6 = 23877.6. Even with both knobs full, centre plus swing is 47990.4
    // and fits the line of 48000.
    const double swing = numericSetting (*this, "fChorusDepth", 0.0, 1.0) * 0.49 * samples * allowance;
    const double middle =
        std::min (withinLimits (depth, 0.01, 1.0) * samples * delayShare + swing, line.getLength() - 1.0);

    amplitude.glideTo (swing, glideLength);
    centre.glideTo (middle, line.jumpOverSilence (middle) ? 0 : glideLength);
}

template <typename T>
void chorus_circuit<T>::tap (double milliseconds)
{
    const double lineMs = numericSetting (*this, "fDelayLineMS", 1.0);
    double beat = 0.0;
    {
        const auto lock = this->lockAudio();
        // A pause longer than one and a half lines starts a new count, so taps from an earlier
        // tempo do not enter the mean.
        if (milliseconds > taps.back() + 1.5 * lineMs)
            tapCount = 0;
        std::rotate (taps.begin(), taps.begin() + 1, taps.end());
        taps.back() = milliseconds;
        if (++tapCount < int (taps.size()))
            return;
        tapCount = int (taps.size());
        // Four taps enclose three beats. Taps at 0, 500, 1010 and 1500 ms give 500 ms, as the ones
        // in between cancel out.
        beat = (taps.back() - taps.front()) / 3.0;
    }

    const double delayShare = 1.0 - numericSetting (*this, "fChorusAllowance", 0.0, 1.0);
    // This is the inverse of the formula in applyDepth: 500 ms in a line of 1000 ms with an
    // allowance of 0.01 becomes about 0.505. A beat longer than the usable line ends at 1.
    this->setParameter ("fDelayDepth", withinLimits (beat / (delayShare * lineMs), 0.0, 1.0), false);
    if (this->getParameterTransformation ("fDelayDepth").isNotEmpty())
        this->getModule()->showNotification (
            "The 'fDelayDepth' parameter may not have a transformation equation if the Tap Tempo is to be used. The "
            "result will be unpredictable.");
    this->refreshModulePanel();
}

template <typename T>
juce::var chorus_circuit<T>::getParameterRaw (const juce::String& name)
{
    if (name.equalsIgnoreCase ("fActualDelayCoeff"))
        return line.getDelay (0) / line.getLength();
    return II_circuit::getParameterRaw (name);
}

template <typename T>
void chorus_circuit<T>::reset()
{
    line.clear();
    phase = 0.0;
}

template <typename T>
processRoutine chorus_circuit<T>::getProcessRoutine (bool mono)
{
    // The mode is compiled into the routines, so they need not test it for each sample. A new mode
    // therefore takes effect only once the routine is fetched again, which parameterChanged asks
    // for.
    switch (wholeSetting (*this, "iModulationMode"))
    {
        case 0:
            return mono ? processRoutine::of<&chorus_circuit::runMono<fixed>> (this)
                        : processRoutine::of<&chorus_circuit::runStereo<fixed>> (this);
        case 1:
            return mono ? processRoutine::of<&chorus_circuit::runMono<followsInput>> (this)
                        : processRoutine::of<&chorus_circuit::runStereo<followsInput>> (this);
        case 2:
            return mono ? processRoutine::of<&chorus_circuit::runMono<followsInverse>> (this)
                        : processRoutine::of<&chorus_circuit::runStereo<followsInverse>> (this);
        default:
            return processRoutine::of<&chorus_circuit::runStereo<fixed>> (this);
    }
}

template <typename T>
template <typename chorus_circuit<T>::Speed speed>
double chorus_circuit<T>::speedFactor (float control)
{
    // A control of -0.3 gives 0.3 when following and 0.7 when inverse. From 1 upwards the inverse
    // mode stands still.
    const double level = std::min (1.0f, std::abs (control));
    return speed == fixed ? 1.0 : speed == followsInput ? level : 1.0 - level;
}

template <typename T>
template <typename chorus_circuit<T>::Speed speedMode>
void chorus_circuit<T>::runMono()
{
    speed = speedFactor<speedMode> (this->in (1).left);
    const T x = this->in (0).left;
    this->out (0).set (processChannel (x, 0));
    line.process (x, line.getDelay (0), 1); // the right side goes along, for a module that turns to stereo
}

template <typename T>
template <typename chorus_circuit<T>::Speed speedMode>
void chorus_circuit<T>::runStereo()
{
    const auto x = this->in (0), control = this->in (1);
    speed = speedFactor<speedMode> (0.5f * (control.left + control.right));
    // The right side runs first and so still uses the amplitude and centre of the step before,
    // since channel 0 moves them on.
    const T right = processChannel (x.right, 1);
    this->out (0).set (processChannel (x.left, 0), right);
}

/** Each channel moves the swing on, so it is twice as fast in stereo. */
template <typename T>
T chorus_circuit<T>::processChannel (T x, int channel)
{
    // Only channel 0 advances the glides, so they take the same time in mono and stereo.
    if (channel == 0)
    {
        amplitude.next();
        centre.next();
    }
    phase += speed * increment;
    const double swing = std::sin (phase + (channel == 1 ? phaseOfRight : 0.0)) * amplitude.get();
    return line.process (x, centre.get() + swing, channel);
}

template class chorus_circuit<float>;
template class chorus_circuit<double>;
