#pragma once

#include "fx/fxdelayline.h"
#include "fx/fxenvelope.h"
#include "fx/fxsinclowpass.h"

#include <array>

/** Finds after how many samples a note repeats itself. It compares the note, brought to one loudness, with 596 earlier
    places at once; the work is spread evenly over the samples. */
template <typename T>
class FxPeriodDetector
{
public:
    struct Settings
    {
        T shortestSeconds = T (0.033); ///< where the search begins
        T longestSamples = 0;
        T likeness = T (0.98);        ///< the first place this near to the best one counts
        bool leavesStart = false;     ///< where the search begins, slow waves are still like themselves: not a period
        T intervalSeconds = T (0.05); ///< between two searches
    };

    void prepare (T sampleRate, const Settings& newSettings);
    /** Begins the search at another period; takes effect with the next sample. */
    void setShortest (T seconds) { firstLag = seconds * sampleRate; }
    void reset();

    void process (T x);

    /** In samples; the shortest one when nothing sounds. */
    T getPeriod() const { return period; }
    /** The note as it was compared, some samples ago. */
    T getHistory (int delay) const { return history[delay]; }

private:
    void search();

    static constexpr int lags = 596, phases = 4;
    static constexpr int lagsPerPhase = 152; ///< a little more than needed, so that four go at a time

    Settings settings;
    T sampleRate = 44100, firstLag = 0;
    int blockLength = 4; ///< samples that are compared as one
    FxSincLowpass<T> lowPass;
    FxEnvelopeFollower<T> loudness;
    FxDelayLine<T> history;

    int samplesLeft = 0; ///< in this block
    int searchLeft = 0;
    T sum = 0, laggedSum = 0, block = 0, laggedBlock = 0;
    int newest = lags - 1;                              ///< in the ring
    std::array<T, lags + lagsPerPhase * phases> ring{}; ///< kept twice, so that no lag wraps around
    std::array<T, lagsPerPhase * phases> likeness{};
    T period = 0;
};

extern template class FxPeriodDetector<float>;
extern template class FxPeriodDetector<double>;
