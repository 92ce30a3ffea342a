#pragma once

#include <algorithm>
#include <vector>

/** White noise from -1 to 1, the same for the same seed. */
inline std::vector<float> makeNoise (int length, unsigned seed)
{
    std::vector<float> noise (static_cast<std::size_t> (length));

    for (auto& value : noise)
    {
        seed = seed * 1664525u + 1013904223u;
        value = static_cast<float> (static_cast<double> (seed) / 2147483648.0 - 1.0);
    }

    return noise;
}

/** The convolution by its definition, as long as the signal. */
inline std::vector<double> convolve (const std::vector<float>& signal, const std::vector<float>& impulse)
{
    std::vector<double> result (signal.size());

    for (std::size_t i = 0; i < signal.size(); ++i)
        for (std::size_t j = 0; j < std::min (i + 1, impulse.size()); ++j)
            result[i] += static_cast<double> (signal[i - j]) * impulse[j];

    return result;
}
