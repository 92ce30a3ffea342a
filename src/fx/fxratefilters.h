#pragma once

#include <algorithm>
#include <array>
#include <cstddef>

/** The low-passes between a rate and a multiple of it: what each phase of the fast rate has of the samples of the low
    one, the newest first. */
struct FxRateFilters
{
    static constexpr std::size_t maxPhases = 4, upLength = 10, downLength = 14;

    /** One, two or four phases. */
    FxRateFilters (double lowRate, std::size_t phases);

    double up[upLength][maxPhases] = {}, down[downLength][maxPhases] = {};
};

/** Makes several samples of each one. */
template <typename T>
class FxRateRaiser
{
public:
    using Phases = std::array<T, FxRateFilters::maxPhases>;

    void design (const FxRateFilters& filters)
    {
        std::copy_n (&filters.up[0][0], sizeof (taps) / sizeof (T), &taps[0][0]);
        reset();
    }

    Phases process (T x)
    {
        std::copy_backward (last.begin(), last.end() - 1, last.end());
        last[0] = x;
        Phases result{};
        for (std::size_t i = 0; i < last.size(); ++i)
            for (std::size_t phase = 0; phase < result.size(); ++phase)
                result[phase] += last[i] * taps[i][phase];
        return result;
    }

    void reset() { last.fill (0); }

private:
    T taps[FxRateFilters::upLength][FxRateFilters::maxPhases] = {};
    std::array<T, FxRateFilters::upLength> last{};
};

/** Makes one sample of several. */
template <typename T>
class FxRateReducer
{
public:
    using Phases = std::array<T, FxRateFilters::maxPhases>;

    void design (const FxRateFilters& filters)
    {
        std::copy_n (&filters.down[0][0], sizeof (taps) / sizeof (T), &taps[0][0]);
        reset();
    }

    T process (const Phases& x)
    {
        newest = newest > 0 ? newest - 1 : length - 1;
        history[newest] = history[newest + length] = x;
        Phases sums{};
        for (std::size_t i = 0; i < length; ++i)
            for (std::size_t phase = 0; phase < sums.size(); ++phase)
                sums[phase] += history[newest + i][phase] * taps[i][phase];
        return (sums[0] + sums[1]) + (sums[2] + sums[3]);
    }

    void reset() { history.fill ({}); }

private:
    static constexpr std::size_t length = FxRateFilters::downLength;

    T taps[length][FxRateFilters::maxPhases] = {};
    std::array<Phases, 2 * length> history{}; ///< every sample twice, so that the taps find the last ones in a row
    std::size_t newest = 0;
};
