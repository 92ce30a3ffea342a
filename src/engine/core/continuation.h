#pragma once

#include <algorithm>
#include <array>
#include <functional>

/** Guesses how a sound goes on that breaks off: its last samples tell which tones ring in it, and they ring on. */
class Continuation
{
public:
    void hear (const float* samples, int count)
    {
        const auto added = (size_t) std::min (count, (int) heard.size());
        std::copy (heard.begin() + added, heard.end(), heard.begin());
        std::copy_n (samples + count - added, added, heard.end() - added);
    }

    void beSilent()
    {
        heard.fill (0);
        weights.fill (0);
        recent.fill (0);
    }

    /** From here on next() goes on. */
    void breakOff()
    {
        // Each round finds what the samples before and after have in common beyond the rounds before it. Tones that are
        // found in this way never grow.
        std::array<double, memory> after, before;
        std::copy (heard.begin(), heard.end(), after.begin());
        before = after;
        std::array<double, order + 1> filter{ 1 };
        for (size_t round = 1; round <= order; ++round)
        {
            double common = 0, power = 1e-20;
            for (size_t i = round; i < memory; ++i)
            {
                common += after[i] * before[i - 1];
                power += after[i] * after[i] + before[i - 1] * before[i - 1];
            }
            if (!(power < 1e12)) // that was no sound
                return beSilent();
            const double share = -2 * common / power;
            for (size_t i = memory - 1; i >= round; --i)
            {
                const double x = after[i], y = before[i - 1];
                after[i] = x + share * y;
                before[i] = y + share * x;
            }
            const auto last = filter;
            for (size_t i = 1; i <= round; ++i)
                filter[i] += share * last[round - i];
        }
        std::transform (filter.begin() + 1, filter.end(), weights.begin(), std::negate<>());
        std::reverse_copy (heard.end() - order, heard.end(), recent.begin());
    }

    float next()
    {
        double sum = 0;
        for (size_t i = 0; i < order; ++i)
            sum += weights[i] * recent[i];
        std::copy_backward (recent.begin(), recent.end() - 1, recent.end());
        recent[0] = sum;
        return (float) sum;
    }

private:
    static constexpr size_t memory = 256, order = 6;

    std::array<float, memory> heard{};
    std::array<double, order> weights{}, recent{}; ///< the newest first
};
