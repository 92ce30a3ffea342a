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

/** How loud each marker tone is, frame by frame. */
struct markertable
{
    int frameLength = 0;
    std::array<std::vector<float>, markerCount> levels;
};

/** The level that has to be exceeded by a tone for it to count. */
enum class background
{
    mean, ///< twice the mean of what lies below the markers
    peak
};

markertable measure (const alignedbuffer<float>& clip, double sampleRate, background floor)
{
    markertable table;
    const int size = table.frameLength = nextPowerOfTwo ((int) (sampleRate / 12.0)), bins = size / 2;
    const auto findBin = [&] (double hz) { return (int) (hz * size / sampleRate); };
    const int lowEnd = findBin (testtone::markerHz[0]);

    genfilter<float> rumble;
    if (floor == background::mean)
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
        if (floor == background::peak)
            below = lowEnd - 3 > 2 ? magnitudes.findPeak (2, lowEnd - 3) : 0.0f;
        else if (const int count = lowEnd - 7; count > 0)
        {
            for (int i = 0; i < count; ++i)
                below += magnitudes[i];
            below *= 2.0f / (float) count;
        }

        for (size_t i = 0; i < markerCount; ++i)
        {
            const int bin = findBin (testtone::markerHz[i]);
            const float tone = bin + 2 <= bins ? magnitudes.findPeak (std::max (0, bin - 2), bin + 2) : 0.0f;
            table.levels[i].push_back (std::max (0.0f, tone - below));
        }
    }
    return table;
}

struct framerange
{
    int first = 0, last = -1;
};

/** The longest time for which a tone is loud, and from there on both sides as long as anything of it is left. */
framerange findLoudSection (const std::vector<float>& levels)
{
    const int count = (int) levels.size();
    float sum = 0.0f, loudest = 0.0f;
    for (const float level : levels)
    {
        sum += level;
        loudest = std::max (loudest, level);
    }
    const float threshold = 0.75f * sum / (float) std::max (1, count) + 0.25f * loudest;

    int longest = 0, centre = -1;
    for (int i = 0, length = 0; i < count; ++i)
        if (levels[(size_t) i] > threshold)
            ++length;
        else
        {
            if (length > longest)
            {
                longest = length;
                centre = i - length / 2;
            }
            length = 0;
        }
    if (centre < 0)
        return {};

    const auto isOver = [&] (int i) { return levels[(size_t) i] < 0.1f * threshold; };
    framerange found{ centre, centre };
    while (found.first > 0 && !isOver (found.first))
        --found.first;
    while (found.last < count && !isOver (found.last))
        ++found.last;
    if (found.last == count)
        return {};
    return { std::max (0, found.first - 1), std::min (found.last + 1, count - 1) };
}
} // namespace

std::optional<clipsections> findClipMarkers (const alignedbuffer<float>& clip, double sampleRate)
{
    const auto table = measure (clip, sampleRate, background::mean);
    const int size = table.frameLength, halfSecond = (int) (sampleRate / size * 0.5);

    std::array<framerange, markerCount> markers;
    for (size_t i = 0; i < markerCount; ++i)
    {
        markers[i] = findLoudSection (table.levels[i]);
        const int length = markers[i].last - markers[i].first;
        if (length <= halfSecond || length >= 4 * halfSecond)
            return {};
        if (i > 0 && markers[i].last <= markers[i - 1].last)
            return {};
    }

    const auto getPassageAfter = [&] (size_t i)
    {
        const int start = size * (markers[i].last + 1);
        return clipsection{ start, std::max (0, size * markers[i + 1].first - start) };
    };
    return clipsections{ getPassageAfter (0), getPassageAfter (1), getPassageAfter (2), getPassageAfter (3) };
}

std::optional<clipsections> findLoudestMarkers (const alignedbuffer<float>& clip, double sampleRate)
{
    const auto table = measure (clip, sampleRate, background::peak);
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
    const auto getPassageAfter = [&] (size_t i)
    { return clipsection{ places[i] + guard, std::max (0, places[i + 1] - places[i] - 2 * guard) }; };
    return clipsections{ getPassageAfter (0), {}, {}, getPassageAfter (3) };
}
