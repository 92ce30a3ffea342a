#include "amps/simulation/glidingiirfilter.h"

void bilinearTransformPolynomial (std::span<double> c, double rate)
{
    if (c.size() < 2)
        return;

    // By Horner's rule: c0 (1 + 1/z)^N + 2 rate (1 - 1/z) x (what the other terms, one power lower, turn into).
    const size_t n = c.size() - 1;
    const double constant = c[0];
    bilinearTransformPolynomial (c.subspan (1), rate);
    c[0] = 0;
    for (size_t q = 1; q <= n; ++q)
    {
        const double d = 2 * rate * c[q];
        c[q - 1] += d;
        c[q] = -d;
    }
    double binomial = constant;
    for (size_t k = 0; k <= n; ++k)
    {
        c[k] += binomial;
        binomial *= (double) (n - k) / (double) (k + 1);
    }
}

void digitise (std::span<double> numerator, std::span<double> denominator, double rate)
{
    // The weight of a term near the top of the spectrum, against that of all others.
    const auto isNothing = [&] (std::span<const double> polynomial, size_t order)
    {
        double all = 0, power = 1;
        for (size_t i = 0; i < order; ++i, power *= 2 * rate)
            all += std::abs (polynomial[i]) * power;
        return std::abs (polynomial[order]) * power <= 1e-6 * all;
    };
    size_t order = denominator.size() - 1;
    while (order > 0 && isNothing (denominator, order) && isNothing (numerator, order))
    {
        numerator[order] = denominator[order] = 0;
        --order;
    }

    bilinearTransformPolynomial (numerator.first (order + 1), rate);
    bilinearTransformPolynomial (denominator.first (order + 1), rate);
    const double scale = 1 / denominator[0];
    for (auto polynomial : { numerator, denominator })
        for (auto& c : polynomial)
            c *= scale;
}
