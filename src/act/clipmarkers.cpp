#include "act/clipmarkers.h"

#include "act/testtone.h"
#include "common/numbers.h"
#include "dsp/fftreal.h"
#include "dsp/genfilter.h"
#include <array>
#include <numbers>
#include <numeric>
#include <vector>

namespace
{
constexpr size_t markerCount = std::size (testtone::markerHz);

/** How loud each marker tone is, frame by frame, weighed by its share of all that is heard. */
struct MarkerTable
{
    int frameLength = 0;
    std::array<std::vector<float>, markerCount> levels;
    std::vector<float> below; ///< what a tone has to exceed
};

/** The level that has to be exceeded by a tone for it to count. */
enum class Background
{
    mean, ///< twice the mean of what lies below the markers
    peak
};

MarkerTable measure (const alignedbuffer<float>& clip, double sampleRate, Background floor)
{
    MarkerTable table;
    const int size = table.frameLength = nextPowerOfTwo ((int) (sampleRate / 12.0)), bins = size / 2;
    const auto findBin = [&] (double hz) { return (int) (hz * size / sampleRate); };
    const int lowEnd = findBin (testtone::markerHz[0]);
    const float inaudible = 2.5e-7f * (float) size; // -120 dB: remains of other tones are no marker, however alone

    genfilter<float> rumble;
    if (floor == Background::mean)
        rumble.setHighPass (sampleRate, 200.0, 0.7);
    else
        rumble.resetToNone();

    ffft::FFTReal<float> fft (size);
    alignedbuffer<float> frame (size), transform (size), magnitudes (bins);
    for (int start = 0; start + size <= clip.length(); start += size)
    {
        for (int i = 0; i < size; ++i)
        {
            const double window = 0.5 - 0.5 * std::cos (2.0 * std::numbers::pi * i / (size - 1));
            frame[i] = (float) window * rumble.processSample (clip[start + i], 0);
        }
        fft.doFft (transform.data(), frame.data());
        for (int i = 0; i < bins; ++i)
            magnitudes[i] = std::hypot (transform[i], i > 0 ? transform[bins + i] : 0.0f);

        float below = 0.0f;
        if (floor == Background::peak)
            below = lowEnd - 3 > 2 ? magnitudes.findPeak (2, lowEnd - 3) : 0.0f;
        else if (const int count = lowEnd - 7; count > 0)
        {
            for (int i = 0; i < count; ++i)
                below += magnitudes[i];
            below *= 2.0f / (float) count;
        }

        // A marker sounds alone. Notes have all their other harmonics, and so has a room that they ring in.
        const float total =
            std::accumulate (magnitudes.begin(), magnitudes.begin() + std::min (bins, findBin (3000.0)), 1e-20f);
        table.below.push_back (below);
        for (size_t i = 0; i < markerCount; ++i)
        {
            const int bin = findBin (testtone::markerHz[i]);
            const float tone = bin + 2 <= bins ? magnitudes.findPeak (std::max (0, bin - 2), bin + 2) : 0.0f;
            table.levels[i].push_back (tone > inaudible ? std::max (0.0f, tone - below) * tone / total : 0.0f);
        }
    }
    return table;
}

struct FrameRange
{
    int first = 0, last = -1;
};

/** The times for which a tone is loud, each as long as anything of it is left. The one with the longest loud part comes
    first; of the others only those count where hardly anything else is heard. */
std::vector<FrameRange> findLoudSections (const std::vector<float>& levels, const std::vector<float>& below)
{
    const int count = (int) levels.size();
    float sum = 0.0f, loudest = 0.0f;
    for (const float level : levels)
    {
        sum += level;
        loudest = std::max (loudest, level);
    }
    const float threshold = 0.75f * sum / (float) std::max (1, count) + 0.25f * loudest;

    struct Run
    {
        int length, end;
    };
    std::vector<Run> runs;
    for (int i = 0, length = 0; i < count; ++i)
        if (levels[(size_t) i] > threshold)
            ++length;
        else if (length > 0)
            runs.push_back ({ std::exchange (length, 0), i });
    std::stable_sort (runs.begin(), runs.end(), [] (const Run& x, const Run& y) { return x.length > y.length; });

    const auto isOver = [&] (int i) { return levels[(size_t) i] < 0.1f * threshold; };
    std::vector<FrameRange> sections;
    for (const auto& [length, end] : runs)
    {
        const int centre = end - length / 2;
        if (!sections.empty() && levels[(size_t) centre] < 2.0f * below[(size_t) centre])
            continue;
        int first = centre, last = centre;
        while (first > 0 && !isOver (first))
            --first;
        while (last < count && !isOver (last))
            ++last;
        if (last < count)
            sections.push_back ({ std::max (0, first - 1), std::min (last + 1, count - 1) });
    }
    return sections;
}

using MarkerPlaces = std::array<FrameRange, markerCount>;

/** Music may hold the tone of a marker for longer than the marker does, so the next best place is tried where the order
    doesn't fit. */
bool placeMarkers (const std::array<std::vector<FrameRange>, markerCount>& candidates, size_t next,
                   MarkerPlaces& places)
{
    if (next == markerCount)
        return true;
    for (const auto& candidate : candidates[next])
    {
        places[next] = candidate;
        if ((next == 0 || candidate.last > places[next - 1].last) && placeMarkers (candidates, next + 1, places))
            return true;
    }
    return false;
}
} // namespace

std::optional<ClipSections> findClipMarkers (const alignedbuffer<float>& clip, double sampleRate)
{
    const auto table = measure (clip, sampleRate, Background::mean);
    const int size = table.frameLength, halfSecond = (int) (sampleRate / size * 0.5);

    std::array<std::vector<FrameRange>, markerCount> candidates;
    for (size_t i = 0; i < markerCount; ++i)
    {
        candidates[i] = findLoudSections (table.levels[i], table.below);
        std::erase_if (candidates[i],
                       [&] (const FrameRange& range)
                       {
                           const int length = range.last - range.first;
                           return length <= halfSecond || length >= 6 * halfSecond;
                       });
        // A few are enough: a marker is among the longest.
        candidates[i].resize (std::min (candidates[i].size(), (size_t) 4));
    }
    MarkerPlaces markers;
    if (!placeMarkers (candidates, 0, markers))
        return {};

    const auto getPassageAfter = [&] (size_t i)
    {
        const int start = size * (markers[i].last + 1);
        return ClipSection{ start, std::max (0, size * markers[i + 1].first - start) };
    };
    return ClipSections{ getPassageAfter (0), getPassageAfter (1), getPassageAfter (2), getPassageAfter (3) };
}

std::optional<ClipSections> findLoudestMarkers (const alignedbuffer<float>& clip, double sampleRate)
{
    const auto table = measure (clip, sampleRate, Background::peak);
    std::array<int, markerCount> places;
    for (size_t i = 0; i < markerCount; ++i)
    {
        const auto& levels = table.levels[i];
        if (levels.empty())
            return {};
        const auto loudest = std::max_element (levels.begin(), levels.end()) - levels.begin();
        places[i] = (int) loudest * table.frameLength + table.frameLength / 2;
        if (i > 0 && places[i] <= places[i - 1])
            return {};
    }

    const int guard = (int) (0.75 * sampleRate);
    const auto getPassageAfter = [&] (size_t i) {
        return ClipSection{ places[i] + guard, std::max (0, places[i + 1] - places[i] - 2 * guard) };
    };
    return ClipSections{ getPassageAfter (0), {}, {}, getPassageAfter (3) };
}
