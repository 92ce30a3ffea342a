#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <numeric>

/** Brings samples to K times their rate, or back. A windowed sinc passes what the lower rate can hold. */
template <size_t K, size_t taps = 6>
class UpDownConverter
{
public:
    UpDownConverter();

    void clear() { history = {}; }

    std::array<float, K> upsample (float x)
    {
        if constexpr (K == 1)
            return { x };

        std::copy (history.begin() + 1, history.begin() + taps, history.begin());
        history[taps - 1] = x;
        std::array<float, K> result{};
        for (size_t tap = 0; tap < taps; ++tap)
            for (size_t phase = 0; phase < K; ++phase)
                result[phase] += history[taps - 1 - tap] * filter[tap][phase];
        return result;
    }

    /** Makes one sample of each K. */
    template <size_t count>
    std::array<float, count> downsample (const std::array<float, K * count>& block)
    {
        if constexpr (K == 1)
            return block;

        constexpr size_t kept = (taps - 1) * K;
        std::array<float, kept + K * count> samples;
        std::copy_n (history.begin(), kept, samples.begin());
        std::copy (block.begin(), block.end(), samples.begin() + kept);
        std::copy (samples.end() - kept, samples.end(), history.begin());

        std::array<float, count> result;
        for (size_t i = 0; i < count; ++i)
        {
            std::array<float, K> sums{};
            for (size_t tap = 0; tap < taps; ++tap)
                for (size_t phase = 0; phase < K; ++phase)
                    sums[phase] += samples[(i + tap) * K + phase] * filter[tap][phase];
            result[i] = std::accumulate (sums.begin(), sums.end(), 0.0f) * (1.0f / K);
        }
        return result;
    }

private:
    std::array<std::array<float, K>, taps> filter; // each phase adds up to 1
    std::array<float, taps * K> history{};         // the oldest first; going up only the first taps of them
};

extern template class UpDownConverter<1>;
extern template class UpDownConverter<2>;
extern template class UpDownConverter<4>;
extern template class UpDownConverter<1, 16>;
extern template class UpDownConverter<2, 16>;
extern template class UpDownConverter<4, 16>;
