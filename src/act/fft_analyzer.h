#pragma once

#include "circuit/standard_digital.h"
#include "dsp/alignedbuffer.h"
#include "dsp/fftreal.h"

/** Shows the spectrum of what passes through it, smoothed over about a second or averaged since the player asked for
    it. It listens only in mono modules. */
template <typename T>
class fft_analyzer : public standard_digital<T>
{
public:
    explicit fft_analyzer (const CircuitSetup& setup);

    void declareParameters() override;
    void initFromParameters() override;
    bool parameterChanged (const juce::String& name, const juce::var& value) override;
    /** "FETCH_FFT": packed floats in dB, from 0 Hz to below half the sample rate. */
    juce::var getParameterRaw (const juce::String& name) override;
    void processMono() override;

private:
    void analyse();

    static constexpr int longestFrame = 1 << 20;

    int fftSize = 4096;
    std::unique_ptr<ffft::FFTReal<T>> fft;
    alignedbuffer<T> inputBuffer, window, fftOutput, spectrumDb, accumulatorDb;
    int writePos = 0, frameCount = 0, displayMode = 0;
    bool accumulate = false;
    T smoothing = 0;
};

extern template class fft_analyzer<float>;
extern template class fft_analyzer<double>;
