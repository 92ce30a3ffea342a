#include "amps/simulation/updownconverter.h"

#include <cmath>
#include <numbers>

namespace
{
/** The Kaiser window: as steep as so few taps allow with images 50 dB down. */
double window (double x)
{
    constexpr double shape = 4.6;
    double sum = 1, term = 1; // a Bessel function: the library's writes to a variable that all threads share
    for (int k = 1; k < 20; ++k)
        sum += term *= shape * shape / 4 * (1 - x * x) / (k * k);
    return sum;
}
} // namespace

template <size_t K, size_t taps>
UpDownConverter<K, taps>::UpDownConverter()
{
    constexpr double centre = (taps * K - 1) / 2.0;
    for (size_t phase = 0; phase < K; ++phase)
    {
        std::array<double, taps> row;
        for (size_t tap = 0; tap < taps; ++tap)
        {
            const double t = ((double) (tap * K + phase) - centre) / K; // in samples of the lower rate
            const double x = std::numbers::pi * t;
            row[tap] = (x == 0 ? 1 : std::sin (x) / x) * window (t * K / (centre + 0.5));
        }
        const double sum = std::accumulate (row.begin(), row.end(), 0.0);
        for (size_t tap = 0; tap < taps; ++tap)
            filter[tap][phase] = (float) (row[tap] / sum);
    }
}

template class UpDownConverter<1>;
template class UpDownConverter<2>;
template class UpDownConverter<4>;
template class UpDownConverter<1, 16>;
template class UpDownConverter<2, 16>;
template class UpDownConverter<4, 16>;
