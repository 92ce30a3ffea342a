/*
 * Computes a tone network from its knobs: each pot share becomes a set of powers, the terms of the
 * formula add up to polynomials in s, and one of two filters takes the result. The rate must be
 * set before computeToneStack, which alone reads it. Glide, jump and clear reach both filters,
 * whichever is in use.
 */
#include "amps/simulation/tonestackcoefs.h"

namespace
{
using Powers = std::array<double, 3>;

Powers readPosition (const StackPosition& position, const CToneStackCoefs::Positions& knobs)
{
    constexpr double leastBass = 0.03; // below it the network loses a whole order
    // In the order of StackPosition::Source, which is the index. A fixed source reads 0, so
    // without a taper only its offset remains.
    const std::array<double, 6> values{
        0, knobs.treble, knobs.middle, std::max (knobs.bass, leastBass), knobs.presence, knobs.fifth
    };
    double x = values[position.source];
    if (position.taper != 0)
        x = interpolateBreakpoints (getStackTaper (position.taper), x);
    x = x * position.scale + position.offset;
    return { 1, x, x * x };
}
} // namespace

bool CToneStackCoefs::follows (int topologyId, StackPosition::Source source)
{
    const auto* f = findToneStackFormula (topologyId);
    return f != nullptr &&
           (f->t.source == source || f->m.source == source || f->l.source == source || f->x.source == source);
}

void CToneStackCoefs::computeToneStack (const Positions& knobs, int topologyId)
{
    const auto* formula = findToneStackFormula (topologyId);
    if (formula == nullptr)
        return;

    const auto t = readPosition (formula->t, knobs), m = readPosition (formula->m, knobs),
               l = readPosition (formula->l, knobs), x = readPosition (formula->x, knobs);
    AnalogNetwork<5> network;
    // Several terms may share a coefficient, hence the sum. A value of 4 with t^2 and l^1 adds 4 x
    // 0.25 x 0.2 = 0.2 at t = 0.5 and l = 0.2.
    for (const auto& term : formula->terms)
        (term.denominator ? network.denominator : network.numerator)[term.power] +=
            term.value * t[term.t] * m[term.m] * l[term.l] * x[term.x];

    if (formula->useSlot2)
        return slot2.setNetwork (network, rate, formula->gain);

    // Only powers 0 to 4 are carried over, so a formula with s^5 needs useSlot2. The other slot
    // keeps its last network.
    AnalogNetwork<4> shorter;
    std::copy_n (network.numerator.begin(), 5, shorter.numerator.begin());
    std::copy_n (network.denominator.begin(), 5, shorter.denominator.begin());
    slot1.setNetwork (shorter, rate, formula->gain);
}

void CToneStackCoefs::setGlide (double glideRate)
{
    slot1.setGlide (glideRate);
    slot2.setGlide (glideRate);
}

void CToneStackCoefs::glide()
{
    slot1.glide();
    slot2.glide();
}

void CToneStackCoefs::jump()
{
    slot1.jump();
    slot2.jump();
}

void CToneStackCoefs::clear()
{
    slot1.clear();
    slot2.clear();
}
