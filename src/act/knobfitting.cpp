/*
 * Splits a change of gain into one multiplier per knob, applies multipliers to positions, and
 * finds positions between two settings. It works with products and powers, so equal steps are
 * equal ratios. What shareFactor returns has the form that turn takes as its factors.
 */
#include "act/knobfitting.h"

#include <algorithm>
#include <cmath>

namespace knobfitting
{
Knobs shareFactor (Rules rule, int channel, double factor, Knobs weights)
{
    const bool isThird = rule == Rules::third;
    if (channel < 0 || channel > (isThird ? 5 : 3))
        return {};

    // Channels with a second gain in front of the volume.
    const bool hasThreeGains = isThird ? channel == 2 || channel == 4 : channel >= 2;
    double sum = weights.primary + weights.master + (hasThreeGains ? weights.secondary : 0.0);
    if (sum == 0.0)
    {
        weights = { 0.5, hasThreeGains ? 0.5 : weights.secondary, 0.5 };
        sum = hasThreeGains ? 1.5 : 1.0;
    }

    // Weights of 0.5, 0 and 0.5 add up to 1, so a factor of 4 becomes shares of 2, 1 and 2, whose
    // product is 4 again. A negative sum leaves the knobs alone.
    const double step = sum > 0.0 ? std::pow (factor, 1.0 / sum) : 1.0;
    const Knobs shares{ std::pow (step, weights.primary), std::pow (step, weights.secondary),
                        std::pow (step, weights.master) };

    const bool movesTogether = hasThreeGains || (isThird && channel == 3);
    const double mean = std::cbrt (shares.getProduct());
    if (isThird)
        return movesTogether ? Knobs{ mean, std::pow (mean, 0.75), std::pow (mean, 0.125) }
                             : Knobs{ shares.primary, 1.0, std::pow (shares.master, 0.125) };
    return movesTogether ? Knobs{ mean, mean, mean } : Knobs{ shares.primary, 1.0, shares.master };
}

Knobs turn (const Knobs& positions, const Knobs& factors)
{
    // The floor of 0.005 matters: no factor could move a knob away from 0, and findBetween divides
    // by a position.
    const auto move = [] (double position, double factor) { return std::clamp (position * factor, 0.005, 1.0); };
    return { move (positions.primary, factors.primary), move (positions.secondary, factors.secondary),
             move (positions.master, factors.master) };
}

Knobs findBetween (const Knobs& from, const Knobs& to, double share)
{
    // Halfway from 0.2 to 0.8 is 0.2 * 4^0.5 = 0.4.
    const auto move = [share] (double a, double b) { return a * std::pow (b / a, share); };
    return { move (from.primary, to.primary), move (from.secondary, to.secondary), move (from.master, to.master) };
}
} // namespace knobfitting
