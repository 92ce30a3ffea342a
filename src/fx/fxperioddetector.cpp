/*
 * Correlates a low-passed note of even loudness with its own past. Samples are averaged into
 * blocks, next to blocks from firstLag earlier that go into a ring, and process() adds the
 * products of each new block with the ring to likeness. When searchLeft runs out, search() turns
 * these sums into a period and clears them.
 */
#include "fx/fxperioddetector.h"

template <typename T>
void FxPeriodDetector<T>::prepare (T newRate, const Settings& newSettings)
{
    sampleRate = newRate;
    settings = newSettings;
    // Longer blocks at high rates keep the reach: 595 steps of 4 at 48 kHz and of 8 at 96 kHz are
    // both 49.6 ms.
    blockLength = sampleRate > 48000 ? 8 : 4;
    lowPass.prepare (sampleRate, 1000, 40);
    loudness.design (sampleRate, 1, 500);
    history.prepare ((std::size_t) (sampleRate * T (0.04)) + 128);
    setShortest (settings.shortestSeconds);
    reset();
}

template <typename T>
void FxPeriodDetector<T>::reset()
{
    lowPass.reset();
    loudness.reset();
    history.reset();
    samplesLeft = searchLeft = 0;
    sum = laggedSum = block = laggedBlock = 0;
    newest = lags - 1;
    ring.fill (0);
    likeness.fill (0);
    period = firstLag;
}

template <typename T>
void FxPeriodDetector<T>::process (T x)
{
    history.advance();
    history.store (loudness.normalise (lowPass.process (x)));

    const T share = T (1) / T (blockLength);
    const T now = share * history[0], before = share * history[(int) firstLag];
    if (samplesLeft <= 0)
    {
        block = sum;
        laggedBlock = laggedSum;
        sum = now;
        laggedSum = before;
        samplesLeft = blockLength - 1;
        newest = newest > 0 ? newest - 1 : lags - 1;
    }
    else
    {
        --samplesLeft;
        sum += now;
        laggedSum += before;
        ring[(std::size_t) newest] = ring[(std::size_t) (newest + lags)] = laggedBlock;
    }

    if (samplesLeft < phases)
    {
        // Spreads the lags over the last four samples of a block: 3 takes 456 to 607, 0 takes 0 to
        // 151. Lag 0 thus comes after the ring has received its newest block.
        const std::size_t first = (std::size_t) (samplesLeft * lagsPerPhase), place = first + (std::size_t) newest;
        const T newestBlock = block;
        for (std::size_t i = 0; i < lagsPerPhase; ++i)
            likeness[first + i] += ring[place + i] * newestBlock;
    }

    if (--searchLeft < 0)
        search();
}

template <typename T>
void FxPeriodDetector<T>::search()
{
    const auto end = likeness.begin() + lags;
    auto begin = likeness.begin();
    while (settings.leavesStart && begin + 1 < end && begin[1] < begin[0])
        ++begin;
    const auto best = std::max_element (begin, end);
    int i = 0;
    // Prefers a period to its multiples: with peaks of 0.99 at lag 100 and 1 at lag 200, the first
    // value above 0.98 leads to 100. Silence leaves i at 0.
    if (*best > 0)
        i = (int) (std::find_if (begin, best, [&] (T x) { return x > settings.likeness * *best; }) - likeness.begin());

    const auto at = [this] (int lag) { return lag >= 0 && lag < lags ? likeness[(std::size_t) lag] : T (0); };
    while (i < lags - 1 && at (i + 1) > at (i))
        ++i;

    // The top of a parabola through three values: 8, 10 and 9 bend by 3, which puts it 0.5 / 3, a
    // sixth of a block, later.
    const T bend = 2 * at (i) - at (i - 1) - at (i + 1);
    const T between = T (0.5) * (at (i + 1) - at (i - 1)) / (bend != 0 ? bend : T (1));
    period = std::clamp (firstLag + T (blockLength) * (T (i) + between), T (0), settings.longestSamples);

    searchLeft = (int) (settings.intervalSeconds * sampleRate);
    likeness.fill (0);
}

template class FxPeriodDetector<float>;
template class FxPeriodDetector<double>;
