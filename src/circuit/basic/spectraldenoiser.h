#pragma once

#include "dsp/alignedbuffer.h"
#include "dsp/fftreal.h"

#include <memory>

struct DenoiserSettings
{
    int frameLength = 1024;      ///< samples; a power of two from 8 to 65536, or the next one above
    double noiseFloor = 0;       ///< magnitude that is taken off every bin of a frame's spectrum
    double smallestGain = 0;     ///< of a bin
    bool recoverSpectrum = true; ///< lets every bin vouch for the one an octave above
    bool realTime = true;        ///< filters the sample that arrives, not the one that leaves the frame
};

/** Measures the spectrum of every frame of N samples, works out a gain for each bin that removes the noise floor, and
    runs the signal through the minimum-phase filter of those gains. Each frame's filter fades over into the next. */
template <typename T>
class SpectralDenoiser
{
public:
    explicit SpectralDenoiser (const DenoiserSettings& settings = {});

    void reset();
    T process (T x);

private:
    void analyseFrame();
    void designFilter();

    int length;
    T noiseFloor, smallestGain;
    bool recoverSpectrum, realTime;

    std::unique_ptr<ffft::FFTReal<T>> fft;
    alignedbuffer<T> window, frame, scratch, spectrum;
    alignedbuffer<T> gains; ///< magnitudes of the bins below half the rate, then what the filter does to them
    int framePosition = 0;

    // The filters lie in reverse, so that they meet the history in the order in which it lies.
    alignedbuffer<T> newFilter, filterChange; ///< the change leads back to the previous filter
    alignedbuffer<T> history;                 ///< the last N samples, twice in a row
    int historyPosition = 0;
    T previousShare = 1;
};

extern template class SpectralDenoiser<float>;
extern template class SpectralDenoiser<double>;
