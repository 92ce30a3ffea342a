#pragma once

#include "amps/simulation/glidingcoefficients.h"

#include <span>

/** Turns c0 + c1 s + ... + cN s^N into the polynomial in 1/z that s = 2 rate (1 - 1/z) / (1 + 1/z) makes of it, times
    (1 + 1/z)^N. */
void bilinearTransformPolynomial (std::span<double> coefficients, double rate);

/** A ratio of two polynomials in s, the constant terms first. Terms that aren't named are 0. */
template <size_t N>
struct AnalogNetwork
{
    std::array<double, N + 1> numerator{}, denominator{};
};

/** Makes the digital filter of a network: b0..bN in the numerator and 1, a1..aN in the denominator. Where both
    polynomials have lost their highest terms, the filter has a lower order: a common factor (1 + 1/z) would leave it
    with a pole that never dies out. */
void digitise (std::span<double> numerator, std::span<double> denominator, double rate);

/** A whole passive network as one filter, computed in double precision. */
template <size_t N>
class GlidingIirFilter
{
public:
    GlidingIirFilter() { coefficients.setTargets ({ 1 }); }

    /** The gain scales the numerator. */
    void setNetwork (AnalogNetwork<N> network, double rate, double gain = 1)
    {
        digitise (network.numerator, network.denominator, rate);
        std::array<double, 2 * N + 1> targets;
        for (size_t i = 0; i <= N; ++i)
            targets[i] = network.numerator[i] * gain;
        std::copy_n (network.denominator.begin() + 1, N, targets.begin() + N + 1);
        coefficients.setTargets (targets);
    }

    void setGlide (double rate) { coefficients.setGlide (rate); }
    void glide() { coefficients.glide(); }
    void jump() { coefficients.jump(); }
    bool isMoving() const { return coefficients.isMoving(); }
    void clear() { state = {}; }

    double next (double x)
    {
        const double y = coefficients[0] * x + state[0];
        for (size_t i = 1; i < N; ++i)
            state[i - 1] = (coefficients[i] * x + state[i]) - coefficients[N + i] * y; // y comes last
        state[N - 1] = coefficients[N] * x - coefficients[2 * N] * y;
        return y;
    }

    // What next() will answer is getGain() times its input, plus getRest().
    double getGain() const { return coefficients[0]; }
    double getRest() const { return state[0]; }

    template <size_t K>
    void process (std::array<float, K>& block)
    {
        for (auto& x : block)
            x = (float) next (x);
    }

private:
    GlidingCoefficients<double, 2 * N + 1> coefficients; // b0..bN, a1..aN
    std::array<double, N> state{};
};
