/*
 * Passes the left input through unchanged while measuring its spectrum in decibels. Samples fill a
 * frame, and each full frame is windowed, transformed and blended into a smoothed spectrum, which
 * can also be summed for a long-term average. Readers fetch either one as a block of floats by
 * asking for the parameter FETCH_FFT. The audio lock guards the buffers and counters whenever
 * settings or readers touch them.
 */
#include "act/fft_analyzer.h"

#include "common/decibels.h"
#include "common/numbers.h"
#include <cmath>
#include <numbers>

template <typename T>
fft_analyzer<T>::fft_analyzer (const CircuitSetup& setup) : standard_digital<T> (setup)
{
    this->nameInputs ({ "In" });
    this->nameOutputs ({ "Out" });
}

template <typename T>
void fft_analyzer<T>::declareParameters()
{
    this->declareParameter ("iFFTSIZE", 4096, true);
    this->declareParameter ("iDisplayMode", 0, true);
    this->declareParameter ("iAccumulate", 0, true);
}

template <typename T>
void fft_analyzer<T>::initFromParameters()
{
    const int wanted = this->getParameter ("iFFTSIZE");
    const int size = wanted > 0 ? nextPowerOfTwo (std::clamp (wanted, 16, longestFrame)) : fftSize;
    // Everything is allocated before the lock is taken, and the old buffers, swapped into these
    // locals, are freed after it is released, so the audio waits only for the swaps.
    auto newFft = std::make_unique<ffft::FFTReal<T>> (size);
    alignedbuffer<T> input (size), hann (size), output (size), levels (size / 2), sums (size / 2);
    for (int i = 0; i < size; ++i)
        hann[i] = T (0.5 - 0.5 * std::cos (2 * std::numbers::pi * i / size));

    const auto lock = this->lockAudio();
    fftSize = size;
    std::swap (fft, newFft);
    std::swap (inputBuffer, input);
    std::swap (window, hann);
    std::swap (fftOutput, output);
    std::swap (spectrumDb, levels);
    std::swap (accumulatorDb, sums);
    writePos = frameCount = 0;
    displayMode = this->getParameter ("iDisplayMode");
    accumulate = (int) this->getParameter ("iAccumulate") == 1;
    // A tenth of an old level is left after one second, whatever the frame size: 4096 samples at
    // 48 kHz keep about 0.82 per frame.
    smoothing = T (std::pow (0.1, size / std::max (this->sampleRate, 1.0)));
}

template <typename T>
bool fft_analyzer<T>::parameterChanged (const juce::String& name, const juce::var&)
{
    if (name.equalsIgnoreCase ("iAccumulate"))
    {
        const bool isOn = (int) this->getParameter ("iAccumulate") == 1;
        const auto lock = this->lockAudio();
        accumulate = isOn;
        // With no frames counted, the next sum overwrites the old one, so the accumulator needs no
        // clearing.
        frameCount = 0;
    }
    else if (name.equalsIgnoreCase ("iFFTSIZE") || name.equalsIgnoreCase ("iDisplayMode"))
        initFromParameters();
    return false;
}

template <typename T>
juce::var fft_analyzer<T>::getParameterRaw (const juce::String& name)
{
    if (!name.equalsIgnoreCase ("FETCH_FFT"))
        return standard_digital<T>::getParameterRaw (name);

    alignedbuffer<T> shown;
    T share = 1;
    {
        const auto lock = this->lockAudio();
        shown = frameCount > 0 ? accumulatorDb : spectrumDb;
        // The accumulator holds a sum of decibels, so its share turns it into their mean; the live
        // spectrum keeps a share of 1.
        share = T (1) / T (std::max (frameCount, 1));
    }
    std::vector<float> levels;
    for (const auto level : shown)
        levels.push_back (float (level * share));
    return juce::MemoryBlock (levels.data(), levels.size() * sizeof (float));
}

template <typename T>
void fft_analyzer<T>::processMono()
{
    const T x = this->in (0).left;
    this->out (0).set (x, T (0));
    if (fft == nullptr)
        return;
    inputBuffer[writePos] = x;
    if (++writePos == fftSize)
        analyse();
}

template <typename T>
void fft_analyzer<T>::analyse()
{
    const int bins = fftSize / 2;
    for (int i = 0; i < fftSize; ++i)
        inputBuffer[i] *= window[i];
    fft->doFft (fftOutput.data(), inputBuffer.data());

    // Weighted by the frequency, a falling spectrum such as that of music lies flat.
    const T weightPerBin = displayMode == 1 ? T (this->sampleRate / fftSize / 2000.0) : T (0);
    for (int i = 0; i < bins; ++i)
    {
        // Imaginary parts start at bins + 1. The slot at bins holds the real Nyquist value, so bin
        // 0 must not read it.
        const T magnitude = std::hypot (fftOutput[i], i > 0 ? fftOutput[bins + i] : T (0)) *
                            (displayMode == 1 ? weightPerBin * T (i) : T (1));
        const T level = magnitude > T (0) ? T (decibels::fromGain (magnitude)) : T (-192);
        spectrumDb[i] += (T (1) - smoothing) * (level - spectrumDb[i]);
    }
    writePos = 0;

    if (accumulate)
    {
        for (int i = 0; i < bins; ++i)
            accumulatorDb[i] = spectrumDb[i] + (frameCount > 0 ? accumulatorDb[i] : T (0));
        ++frameCount;
    }
}

template class fft_analyzer<float>;
template class fft_analyzer<double>;
