/*
 * Finds the marker tones in a recording and, from them, the passages that lie between. The
 * recording is cut into frames, the spectrum of each frame gives one level per marker tone, and
 * the longest loud stretch of each tone becomes a range of frames. Ranges of plausible length that
 * end in the order of testtone::markerHz count as markers. Both public functions take this path:
 * one needs the full set and turns the gaps into samples, the other just counts.
 */
#include "act/clipmarkers.h"

#include "act/testtone.h"
#include "common/numbers.h"
#include "dsp/fftreal.h"
#include "dsp/genfilter.h"
#include <array>
#include <numbers>
#include <vector>

namespace
{
constexpr size_t markerCount = std::size (testtone::markerHz);

/** How loud each marker tone is, frame by frame; silent where anything else is heard. */
struct MarkerTable
{
    int frameLength = 0;
    std::array<std::vector<float>, markerCount> levels;
};

MarkerTable measure (const alignedbuffer<float>& clip, double sampleRate)
{
    MarkerTable table;
    // The FFT needs a power of two: 44100 / 12 = 3675 becomes 4096 samples, which puts the bins
    // about 10.8 Hz apart.
    const int size = table.frameLength = nextPowerOfTwo ((int) (sampleRate / 12.0)), bins = size / 2;
    const auto findBin = [&] (double hz) { return (int) (hz * size / sampleRate); };
    const float inaudible = 2.5e-7f * (float) size; // -120 dB: remains of other tones are no marker, however alone

    genfilter<float> withoutHum;
    withoutHum.setHighPass (sampleRate, 400.0, 0.7);

    ffft::FFTReal<float> fft (size);
    alignedbuffer<float> frame (size), transform (size), magnitudes (bins);
    // Frames don't overlap, so the filter, which keeps its state between them, gets each sample
    // once and in order. A rest shorter than a frame is left out.
    for (int start = 0; start + size <= clip.length(); start += size)
    {
        for (int i = 0; i < size; ++i)
        {
            const double window = 0.5 - 0.5 * std::cos (2.0 * std::numbers::pi * i / (size - 1));
            frame[i] = (float) window * withoutHum.processSample (clip[start + i], 0);
        }
        fft.doFft (transform.data(), frame.data());
        // The imaginary parts begin at bins + 1. transform[bins] is the real part at half the
        // sample rate, so bin 0 must not take it for its own.
        for (int i = 0; i < bins; ++i)
            magnitudes[i] = std::hypot (transform[i], i > 0 ? transform[bins + i] : 0.0f);

        for (size_t i = 0; i < markerCount; ++i)
        {
            const int bin = findBin (testtone::markerHz[i]);
            const float tone = bin + 2 <= bins ? magnitudes.findPeak (std::max (0, bin - 2), bin + 2) : 0.0f;
            // A marker sounds alone, but for the harmonics that an amplifier adds from its octave on. Notes have all
            // their other harmonics, and so has a room that they ring in.
            const int octave = std::min (2 * bin - 6, findBin (3000.0));
            const float others = std::max (magnitudes.findPeak (0, bin - 6), magnitudes.findPeak (bin + 7, octave));
            table.levels[i].push_back (tone > std::max (inaudible, 2.0f * others) ? tone : 0.0f);
        }
    }
    return table;
}

struct FrameRange
{
    int first, last;
};

/** The longest time for which a tone is loud, as long as anything of it is left. */
FrameRange findLoudSection (const std::vector<float>& levels)
{
    const int count = (int) levels.size();
    float sum = 0.0f, loudest = 0.0f;
    for (const float level : levels)
    {
        sum += level;
        loudest = std::max (loudest, level);
    }
    // With 100 frames, 10 of them at 1 and the others at 0, this is 0.075 + 0.25 = 0.325.
    const float threshold = 0.75f * sum / (float) std::max (1, count) + 0.25f * loudest;

    int centre = 0;
    for (int i = 0, length = 0, longest = 0; i < count; ++i)
    {
        length = levels[(size_t) i] > threshold ? length + 1 : 0;
        if (length > longest)
        {
            longest = length;
            centre = i - length / 2;
        }
    }

    // Far below the threshold that found the centre, so that the fading ends of a tone still
    // belong to it.
    const auto isOver = [&] (int i) { return levels[(size_t) i] <= 0.1f * threshold; };
    int first = centre, last = centre;
    while (first > 0 && !isOver (first))
        --first;
    while (last < count && !isOver (last))
        ++last;
    // One more frame on either side, kept within the table. Without levels this gives { 0, -1 },
    // which findMarkers rejects as too short.
    return { std::max (0, first - 1), std::min (last + 1, count - 1) };
}

/** Those that follow each other in their order. */
std::vector<FrameRange> findMarkers (const MarkerTable& table, double sampleRate)
{
    // In frames, rounded down: 5 at 44100 Hz, so a marker must span 6 to 29 frames.
    const int halfSecond = (int) (sampleRate / table.frameLength * 0.5);
    std::vector<FrameRange> markers;
    for (const auto& levels : table.levels)
    {
        const auto [first, last] = findLoudSection (levels);
        const bool isNext = markers.empty() || last > markers.back().last;
        if (isNext && last - first > halfSecond && last - first < 6 * halfSecond)
            markers.push_back ({ first, last });
    }
    return markers;
}
} // namespace

std::optional<ClipSections> findClipMarkers (const alignedbuffer<float>& clip, double sampleRate)
{
    const auto table = measure (clip, sampleRate);
    const auto markers = findMarkers (table, sampleRate);
    // A tone that wasn't found leaves no gap in the list, so an index stands for a certain marker
    // only when all are there.
    if (markers.size() < markerCount)
        return {};

    const int size = table.frameLength;
    const auto getPassageAfter = [&] (size_t i)
    {
        // With frames of 4096, a marker that ends at frame 11 and a next one from frame 50 give
        // start 49152 and length 155648.
        const int start = size * (markers[i].last + 1);
        return ClipSection{ start, std::max (0, size * markers[i + 1].first - start) };
    };
    return ClipSections{ getPassageAfter (0), getPassageAfter (1), getPassageAfter (2), getPassageAfter (3) };
}

int countClipMarkers (const alignedbuffer<float>& clip, double sampleRate)
{
    return (int) findMarkers (measure (clip, sampleRate), sampleRate).size();
}
