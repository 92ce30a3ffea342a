/*
 * Feeds a signal summed to mono to a pitch shifting engine, at a reduced rate where the sample
 * rate is high. initFromParameters() derives a rate divisor and a transform length from the
 * settings and hands them to stage and engine. After that each sample goes through shift(),
 * straight into the engine or by way of the stage. parameterChanged() passes a new pitch factor on
 * without a new setup.
 */
#include "effects/pitch/stft_pitchshifter.h"

#include "circuit/numericsetting.h"

template <typename T>
stft_pitchshifter<T>::stft_pitchshifter (const CircuitSetup& setup) : standard_digital<T> (setup)
{
    this->nameInputs ({ "In" });
    this->nameOutputs ({ "Out" });
}

template <typename T>
void stft_pitchshifter<T>::declareParameters()
{
    this->declareParameter ("fPitchFactor", 1.0, false);
    this->declareParameter ("iNominalFFTlength", 1024, false);
    this->declareParameter ("fNominalOversampling", 8.0, false);
    this->declareParameter ("iEnvelopeMatching", 1, false);
    this->declareParameter ("fEnvelopeMatchingAttackMs", 1.0, false);
    this->declareParameter ("fEnvelopeMatchingReleaseMs", 10.0, false);
    this->declareParameter ("iTargetMaxSampleRate", 14700, false);
}

template <typename T>
void stft_pitchshifter<T>::initFromParameters()
{
    const double target = wholeSetting (*this, "iTargetMaxSampleRate");
    // At 44100 Hz and a target of 14700 the factor is 3; at 96000 Hz, 6.53 is cut to 6. A target
    // of 0 or less keeps the full rate and avoids the division.
    const int factor = target > 0.0 ? int (withinLimits (this->sampleRate / target, 1.0, 6.0)) : 1;
    const int nominalLength = nextPowerOfTwo (wholeSetting (*this, "iNominalFFTlength"));

    // Engine and stage have to change together, as the transform length is chosen for one factor.
    const auto lock = this->lockAudio();
    // The transform shrinks as the factor grows, so that it covers a similar stretch of time: a
    // nominal 1024 becomes 512 at factor 3 and 256 at factor 6, both 1536 samples at the full
    // rate.
    engine.setup (this->sampleRate, {
                                        .fftLength = nominalLength / (factor == 1   ? 1
                                                                      : factor <= 3 ? 2
                                                                                    : 4),
                                        .oversampling = numericSetting (*this, "fNominalOversampling"),
                                        .matchesEnvelope = wholeSetting (*this, "iEnvelopeMatching") >= 1,
                                        .attackMs = numericSetting (*this, "fEnvelopeMatchingAttackMs"),
                                        .releaseMs = numericSetting (*this, "fEnvelopeMatchingReleaseMs"),
                                    });
    engine.setPitchFactor (numericSetting (*this, "fPitchFactor"));
    stage.setFactor (factor);
}

template <typename T>
bool stft_pitchshifter<T>::parameterChanged (const juce::String& name, const juce::var& value)
{
    const auto lock = this->lockAudio();
    if (name == "fPitchFactor" && value.isDouble())
        engine.setPitchFactor (value);
    else if (name == "iNominalRadix") // how a module asks for its new length at once
        initFromParameters();
    return false;
}

template <typename T>
void stft_pitchshifter<T>::shift (T x)
{
    const auto shifted = [this] (T sample) { return engine.processSample (sample); };
    this->out (0).set (stage.getFactor() > 1 ? stage.processSample (x, shifted) : shifted (x));
}

template class stft_pitchshifter<float>;
template class stft_pitchshifter<double>;
