#pragma once

#include "dsp/alignedbuffer.h"

/** What tone matching does with magnitude spectra: one value for each bin from 0 Hz to below half the sample rate, so
    half as many as the transform is long. */
namespace spectrumtools
{
/** The quietest gain of a correction, -128 dB. Nothing is quieter, so that every value has a logarithm. */
constexpr double floorGain = 3.783558492935415e-07;

/** The bin of a frequency, from 1 to half the transform's length. */
int findBin (double hz, int fftSize, double sampleRate);

/** Replaces each value by the mean, in decibels, of its neighbourhood. That reaches `halfWidth` bins to each side at
    0 Hz and grows by a constant factor from bin to bin: up to `low` to `atLow` times, from there to `high` to `atHigh`
    times that width. */
void smooth (alignedbuffer<double>& spectrum, double halfWidth, int low, double atLow, int high, double atHigh);

/** The same spectrum with another number of values and for another sample rate. What lies above its own range continues
    at the level of its top tenth. */
alignedbuffer<double> resample (const alignedbuffer<double>& spectrum, double sampleRate, int newLength,
                                double newSampleRate);

/** The mean, in decibels, from 30 Hz to 1 kHz, where the low end counts most: how loud a correction makes an
    instrument. */
double findLoudnessDb (const alignedbuffer<double>& spectrum, double sampleRate);
} // namespace spectrumtools
