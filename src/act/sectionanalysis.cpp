/*
 * Measures the power spectrum of what was played and of the amplifier's answer in the same
 * overlapping frames, then compares how strongly two answers follow the loudness of the playing.
 * The constructor fills playedDb and answered, whose equal indices mean the same moment, and takes
 * the average hiss off the answer. compareDynamics brings both answers to one tone and relates
 * their slopes in decibels.
 */
#include "act/sectionanalysis.h"

#include "act/cliptools.h"
#include "common/numbers.h"
#include "dsp/fftreal.h"
#include <limits>
#include <numbers>
#include <numeric>

namespace
{
/** What is softer says more about the room. */
constexpr double softestDb = -30.0;

double toDb (double power) { return 10.0 * std::log10 (power); }
} // namespace

// Both measurements span played.length() samples, so they yield equally many frames, wherever in
// the answer the first one begins.
sectionanalysis::sectionanalysis (const alignedbuffer<float>& played, const alignedbuffer<float>& answer,
                                  double sampleRate, const alignedbuffer<float>& hiss)
    : answered (measure (answer, cliptools::findPlaying (played, answer), played.length(), sampleRate))
{
    for (const auto& spectrum : measure (played, 0, played.length(), sampleRate))
        playedDb.push_back (toDb (std::accumulate (spectrum.begin(), spectrum.end(), 0.0)));
    if (!playedDb.empty())
        for (const double loudest = *std::max_element (playedDb.begin(), playedDb.end()); auto& dB : playedDb)
            dB -= loudest;

    // Soft playing would seem louder than it is.
    const auto silence = measure (hiss, 0, hiss.length(), sampleRate);
    // The difference may fall below zero in a weak bin, so compareDynamics checks its sums before
    // it takes a logarithm.
    for (const auto& quiet : silence)
        for (auto& spectrum : answered)
            for (size_t bin = 0; bin < spectrum.size(); ++bin)
                spectrum[bin] -= quiet[bin] / (float) silence.size();
}

/** Frames that overlap, from a sample that may lie before the sound. What is missing is silent. */
std::vector<sectionanalysis::Spectrum> sectionanalysis::measure (const alignedbuffer<float>& sound, int first,
                                                                 int length, double sampleRate)
{
    // At 48 kHz this is 3808 and then 4096 samples, about 85 ms.
    const int size = nextPowerOfTwo (std::max (2, (int) std::floor (sampleRate * 5.0 / 63.0) - 1));
    alignedbuffer<float> window (size), frame (size), transform (size);
    for (int i = 0; i < size; ++i)
        window[i] = (float) (0.5 - 0.5 * std::cos (2.0 * std::numbers::pi * i / size));
    ffft::FFTReal<float> fft (size);
    // At 48 kHz and 4096 samples, 80 Hz gives bin 7 and 6400 Hz gives 547, which is the first one
    // left out.
    const auto findBin = [&] (double hz) { return std::min (size / 2, (int) std::ceil (hz * size / sampleRate)); };
    const int lowest = findBin (80.0), end = findBin (6400.0);
    std::vector<Spectrum> moments;
    for (int start = first; start + size <= first + length; start += size / 4)
    {
        for (int i = 0; i < size; ++i)
        {
            const bool isThere = start + i >= 0 && start + i < sound.length();
            frame[i] = isThere ? sound[start + i] * window[i] : 0.0f;
        }
        fft.doFft (transform.data(), frame.data());

        auto& spectrum = moments.emplace_back();
        // The transform holds the real parts in its first half and the imaginary ones from size /
        // 2 on. That fits because lowest is at least 1 and end at most size / 2.
        for (int i = lowest; i < end; ++i)
            spectrum.push_back (transform[i] * transform[i] + transform[size / 2 + i] * transform[size / 2 + i]);
    }
    return moments;
}

double sectionanalysis::compareDynamics (const sectionanalysis& other) const
{
    // In the same tone: what the loudspeaker does to each note says nothing about the amplifier.
    const size_t count = std::min (answered.size(), other.answered.size()),
                 bins = count > 0 ? std::min (answered[0].size(), other.answered[0].size()) : 0;
    std::vector<double> tone (bins), otherTone (bins), correction (bins);
    for (size_t i = 0; i < count; ++i)
        for (size_t bin = 0; bin < bins; ++bin)
        {
            tone[bin] += answered[i][bin];
            otherTone[bin] += other.answered[i][bin];
        }
    // A bin that sums to 2 here and to 6 in the other is multiplied by 3 in each moment. A bin
    // without power here drops out.
    for (size_t bin = 0; bin < bins; ++bin)
        correction[bin] = tone[bin] > 0.0 ? otherTone[bin] / tone[bin] : 0.0;

    struct Moment
    {
        double played, here, there;
    };
    std::vector<Moment> moments;
    Moment mean{};
    for (size_t i = 0; i < count; ++i)
    {
        const double here = std::inner_product (correction.begin(), correction.end(), answered[i].begin(), 0.0);
        const double there = std::accumulate (other.answered[i].begin(), other.answered[i].end(), 0.0);
        // Written as a negation so that a NaN, which playedDb holds when everything played is
        // silent, is skipped too.
        if (!(playedDb[i] > softestDb && here > 0.0 && there > 0.0))
            continue;
        const auto& moment = moments.emplace_back (Moment{ playedDb[i], toDb (here), toDb (there) });
        mean.played += moment.played;
        mean.here += moment.here;
        mean.there += moment.there;
    }
    const auto total = (double) moments.size();
    double here = 0.0, there = 0.0;
    for (const auto& moment : moments)
    {
        const double played = moment.played - mean.played / total;
        here += played * (moment.here - mean.here / total);
        there += played * (moment.there - mean.there / total);
    }
    // Both sums contain the same spread of the playing, which cancels out. Played at -20 and 0 dB,
    // an answer from -6 to 0 dB gives 60 and one from -12 to 0 dB gives 120, so the result is 0.5.
    // The floor keeps it at 0.001 or more; without a usable moment it is NaN.
    return there > 0.0 ? std::max (here, 0.001 * there) / there : std::numeric_limits<double>::quiet_NaN();
}
