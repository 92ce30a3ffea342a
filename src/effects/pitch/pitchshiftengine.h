#pragma once

#include "dsp/fftreal.h"
#include "effects/pitch/envelopematchfollower.h"

#include <memory>
#include <vector>

struct PitchShiftSettings
{
    int fftLength = 1024;        ///< a power of two
    double oversampling = 8.0;   ///< how many frames cover each sample
    bool matchesEnvelope = true; ///< gives the attacks back that the overlapping frames soften
    double attackMs = 1.0, releaseMs = 10.0;
};

/** Shifts the pitch of one channel in the frequency domain. Frames of the signal overlap; the phase of each bin tells
    the true frequency in it, and the bins move up or down with their frequencies. */
template <typename T>
class stft_pitchshift_engine
{
public:
    /** Starts from silence. */
    void setup (double sampleRate, const PitchShiftSettings&);

    /** 2 is an octave up. Applies from the next frame on. */
    void setPitchFactor (double newFactor) { pitchFactor = withinLimits (newFactor, 0.0, 1e6); }

    T processSample (T x);

private:
    struct Bin
    {
        T magnitude = 0;
        double frequency = 0; ///< in bins
    };

    void processFrame();
    void analyse();
    void shift();
    void synthesise();
    T matchEnvelope (T dry, T wet);

    std::unique_ptr<ffft::FFTReal<T>> fft;
    int length = 0, hop = 1, position = 0;
    double pitchFactor = 1.0;

    std::vector<T> window, input, frame, spectrum, output, ready;
    std::vector<double> lastPhases, phases;
    std::vector<Bin> analysed, shifted;

    bool matchesEnvelope = false;
    envelopeMatchFollower follower;
    std::vector<T> dryLine;
    size_t dryPosition = 0;
};

extern template class stft_pitchshift_engine<float>;
extern template class stft_pitchshift_engine<double>;
