/*
 * Scales the input by a running sine plus an offset, at a rate given in Hz or taken from the
 * tempo. Settings pass through takeSettings(), which puts them in place under the audio lock.
 * nextGain() then makes one factor for each sample from them and moves the phase on. Amplitude and
 * offset glide to new values.
 */
#pragma once

#include "circuit/standard_digital.h"
#include "circuit/temposync.h"
#include "common/glide.h"

/** Multiplies a signal by a sine: with an offset of 1 it is a tremolo, without one a ring modulator. */
template <typename T>
class frequencymodulator final : public standard_digital<T>
{
public:
    explicit frequencymodulator (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        this->nameInputs ({ "In" });
        this->nameOutputs ({ "Out" });
    }

    void declareParameters() override
    {
        this->declareParameter ("fFrequency", 10.0, false);
        this->declareParameter ("fAmplitude", 1.0, false);
        this->declareParameter ("fOffset", 0.0, false);
        this->declareParameter ("iSync", 0, false);
        this->declareParameter ("iSyncIndex", 5, false);
    }

    void initFromParameters() override
    {
        takeSettings (0);
        phase = 0.0;
    }

    bool parameterChanged (const juce::String& name, const juce::var& value) override
    {
        // Runs whichever name has changed. The glide lasts a twentieth of a second, 2400 samples
        // at 48 kHz.
        takeSettings (int (this->sampleRate / 20.0));
        return standard_digital<T>::parameterChanged (name, value);
    }

    void reset() override
    {
        phase = 0.0;
        amplitude.jumpTo (amplitude.getTarget());
        offset.jumpTo (offset.getTarget());
    }

    /** In time it never rests: after a pause it has to be where the song is. */
    double getEchoSeconds() const override { return isInTime ? std::numeric_limits<double>::infinity() : 0; }

    void processMono() override { this->out (0).set (nextGain() * this->in (0).left); }

    void processStereo() override
    {
        // Taken once for both sides: a second call would move the sine on twice in one sample.
        const T gain = nextGain();
        this->out (0).set (gain * this->in (0).left, gain * this->in (0).right);
    }

private:
    void takeSettings (int glideLength)
    {
        const auto period = syncedMilliseconds (*this);
        // A synced period takes the place of fFrequency: 500 ms gives 2 Hz.
        const double hz = period ? 1000.0 / *period : numericSetting (*this, "fFrequency");
        const double newAmplitude = numericSetting (*this, "fAmplitude"), newOffset = numericSetting (*this, "fOffset");

        const auto lock = this->lockAudio();
        isInTime = period.has_value();
        // 10 Hz at 48 kHz is about 0.0013 radians a sample. A new rate needs no glide, because the
        // phase carries on from where it is and the sine makes no jump.
        increment = hz * 6.28318 / this->sampleRate;
        amplitude.glideTo (newAmplitude, glideLength);
        offset.glideTo (newOffset, glideLength);
    }

    T nextGain()
    {
        const double sine = std::sin (phase);
        phase += increment;
        return T (sine * amplitude.next() + offset.next());
    }

    double phase = 0, increment = 0; ///< radians
    bool isInTime = false;
    glide<double> amplitude, offset;
};
