#pragma once

#include "dsp/fftreal.h"
#include "dsp/filterdesign.h"
#include "dsp/genfilter.h"
#include <atomic>

/** Finds the note that a string sounds. Every third of a second it looks how long the sound takes to repeat itself, and
    tunes a narrow filter to that. The time between zero crossings behind it gives the pitch to a fraction of a cent. */
class EngineTuner
{
public:
    static constexpr int noteCount = 98; ///< 96 notes, then the hum of the mains at 50 and 60 Hz

    EngineTuner();

    // Under the audio lock
    void prepare (double sampleRate);
    void setReference (double newReferenceHz);
    void runTuner (const float* left, const float* right, int count);

    // Any thread
    void setActive (bool shouldListen) { active = shouldListen; }
    bool isActive() const { return active; }
    double getReference() const { return referenceHz; }
    double getFrequency() const { return shownFrequency; }
    double getCents() const { return cents; }
    /** How steady the note is, 0 to 1. */
    double getLock() const { return lock; }
    juce::String getNoteName() const { return getNoteName (note); }

    static juce::String getNoteName (int index);

private:
    static constexpr int windowLength = 2048, windowStep = 8;

    void listen (float x);
    void crossed (double time);
    void findNote();
    void estimateTunerPitch();
    double findPeriod();
    int findClearHarmonic (double hz) const;
    void tuneBandPass (double hz);
    bool isNear (double hz, double tolerance) const;

    std::atomic<bool> active{ false };
    std::atomic<double> referenceHz{ 440.0 };
    std::atomic<double> shownFrequency{ 80.0 }, cents{ 0.0 }, lock{ 0.0 };
    std::atomic<int> note{ -1 }; ///< none was heard yet

    std::array<double, noteCount> noteFrequencies{};

    // Whatever the sample rate is, strings sound at the same frequencies: only some of the samples are needed.
    double sampleRate = 44100.0; ///< of those that are taken
    int step = 1, untilNext = 0;

    DesignedFilter<chebyshev1LowPass, 1> lowPass;
    DesignedFilter<chebyshev1HighPass, 1> highPass;
    std::array<genfilter<double>, 2> bandPass; ///< one after the other
    int harmonic = 0;                          ///< that passes them; none before anybody has played
    int unsettledCrossings = 0;                ///< until filters that were moved have found their phase

    ffft::FFTReal<float> fft{ windowLength };
    std::vector<float> hann, window, spectrum;
    int windowFill = 0;

    double frequency = 0.0; // smoothed
    juce::int64 sampleCount = 0;
    double lastCrossing = 0.0;
    double previous = 0.0;

    /** How little the pitch moved at each of the last crossings, oldest first, to the twentieth power. */
    std::array<float, 200> steadiness{};
    int steadinessCount = 0;
};
