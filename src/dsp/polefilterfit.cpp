/*
 * Turns the poles and zeros of an analog path into digital sections that polefilter can take over,
 * and checks them against reference responses. setFromPathResult() maps the roots, orders them
 * like the installed ones and builds sections, trying other variants until one fits.
 * buildSections() also decides whether a ramp from the installed filter is bearable or the
 * structure counts as changed. A valid build becomes the installed one that the next is compared
 * with, which assumes that the player takes them in turn.
 */
#include "dsp/polefilterfit.h"

#include "dsp/plotimage.h"

#include <limits>
#include <numbers>
#include <utility>

namespace
{
using StagingBlock = polefilter_base::StagingBlock;

struct Cascade
{
    double gain;
    std::vector<PoleFilterSection<double>> sections; ///< all of the second order
};

Cascade cascadeOf (const StagingBlock& block)
{
    Cascade cascade{ block.gain, block.sections };
    if (block.zPoleCount % 2 == 1)
    {
        auto& c = cascade.sections.back();
        // A first-order section keeps its coefficients at 0 and 2; as a second-order one it needs
        // them at 1 and 3, the places for one sample ago.
        c = { 0.0, c[0], 0.0, c[2] };
    }
    return cascade;
}

/** How many calls the judged ramp lasts. */
constexpr int rampLength = 1024;

/** A complex tone on its way through a cascade whose coefficients move. Its size is the envelope of a real tone in
    any phase. */
class RampedTone
{
public:
    /** Starts when the cascade has played the tone for ever. */
    RampedTone (const Cascade& from, double angle) : turn (std::polar (1.0, angle))
    {
        // The state of a tone that has always been there: the values one and two samples ago are
        // the present one turned back by one and two steps of the angle.
        std::complex<double> value = from.gain;
        const auto addTap = [&] { taps.push_back ({ value / turn, value / (turn * turn) }); };
        addTap();
        for (const auto& c : from.sections)
        {
            value *= (1.0 + (c[1] + c[0] / turn) / turn) / (1.0 - (c[3] + c[2] / turn) / turn);
            addTap();
        }
    }

    /** The square of the envelope behind the cascade. */
    double play (const Cascade& now)
    {
        std::complex<double> x = now.gain * tone;
        tone *= turn;
        for (size_t s = 0; s < now.sections.size(); ++s)
        {
            const auto& c = now.sections[s];
            const auto &before = taps[s], &behind = taps[s + 1];
            const auto past =
                c[1] * before.last + c[0] * before.beforeLast + c[3] * behind.last + c[2] * behind.beforeLast;
            taps[s] = { x, before.last };
            x += past;
        }
        taps.back() = { x, taps.back().last };
        return std::norm (x);
    }

private:
    struct Tap
    {
        std::complex<double> last, beforeLast;
    };
    std::vector<Tap> taps;
    std::complex<double> turn, tone = 1.0;
};

/** Between two shapes a ramp may pass filters that are far louder than both, and what the moving coefficients leave in
    the slow poles swells up behind it. A distortion that is turned down can leave many times the signal, which thumps
    in its clipper; the little that a volume leaves is soon gone. So the ramp is played before it is heard. */
bool swellsOnRamp (const StagingBlock& first, const StagingBlock& last, double sampleRate)
{
    const auto from = cascadeOf (first), to = cascadeOf (last);
    std::vector<RampedTone> tones;
    std::vector<double> bearable, bearableBehind;
    for (const double hz : { 30.0, 100.0, 300.0, 1000.0, 3000.0, 9000.0 })
    {
        const double angle = 2 * std::numbers::pi * hz / sampleRate;
        tones.emplace_back (from, angle);
        const double before = RampedTone (from, angle).play (from), after = RampedTone (to, angle).play (to);
        // Limits are squares like the levels: 1.25 times the louder end during the ramp. Behind
        // it, 15 times the final level or 15, whichever is more, can be stricter. From a level of
        // 1000 down to 0.1, the limits are 1250 and then 15.
        bearable.push_back (1.25 * 1.25 * std::max (before, after));
        bearableBehind.push_back (std::min (bearable.back(), 15 * 15 * std::max (after, 1.0)));
    }

    auto now = from;
    // The second half plays on with the final coefficients, to catch what slow poles still give
    // off. The position reaches exactly 1 at i = 1024 and sets them.
    for (int i = 0; i < 2 * rampLength; ++i)
    {
        if (const double position = double (i) / rampLength; position <= 1)
        {
            now.gain = std::lerp (from.gain, to.gain, position);
            for (size_t s = 0; s < now.sections.size(); ++s)
                for (size_t c = 0; c < 4; ++c)
                    now.sections[s][c] = std::lerp (from.sections[s][c], to.sections[s][c], position);
        }
        // Written as a negated comparison, so that a level that is not a number counts as swelling
        // too.
        for (size_t t = 0; t < tones.size(); ++t)
            if (!(tones[t].play (now) <= (i < rampLength ? bearable : bearableBehind)[t]))
                return true;
    }
    return false;
}

// A moved knob moves all roots a little, but may turn two real ones into a pair, or bring a pole so near to a zero that
// the two cancel. Sections would then change places. So the roots go where the last ones were.

/** Sorts roots two by two, as sections take them, so that each pair suits the one at its place in the model. */
ComplexList orderedLike (const ComplexList& model, ComplexList roots)
{
    ComplexList ordered (model.size());
    std::vector<size_t> places;
    for (size_t i = 0; i + 1 < model.size(); i += 2)
        places.push_back (i);

    const auto isPair = [&] (size_t a, size_t b)
    { return roots[a].imag() == 0.0 ? roots[b].imag() == 0.0 : roots[b] == std::conj (roots[a]); };
    while (!places.empty())
    {
        double least = std::numeric_limits<double>::infinity();
        size_t place = 0, first = 0, second = 1;
        for (size_t p = 0; p < places.size(); ++p)
            for (size_t b = 1; b < roots.size(); ++b)
                for (size_t a = 0; a < b; ++a)
                {
                    const auto x = model[places[p]], y = model[places[p] + 1];
                    // Sum and product are what a section's coefficients are made of, so two reals
                    // may take the place of a conjugate pair. Take 0.9 twice against 0.9 + 0.1i
                    // and its conjugate: the sums agree, and the products 0.81 and 0.82 differ by
                    // just 0.01.
                    const double distance =
                        std::abs (roots[a] + roots[b] - x - y) + std::abs (roots[a] * roots[b] - x * y);
                    if (distance < least && isPair (a, b))
                    {
                        least = distance;
                        place = p;
                        first = a;
                        second = b;
                    }
                }
        const auto at = ordered.begin() + (std::ptrdiff_t) places[place];
        at[0] = roots[first];
        at[1] = roots[second];
        places.erase (places.begin() + (std::ptrdiff_t) place);
        // The second index is the larger one and goes first; otherwise erasing the first would
        // shift it.
        roots.erase (roots.begin() + (std::ptrdiff_t) second);
        roots.erase (roots.begin() + (std::ptrdiff_t) first);
    }
    // With an odd count one root is left, and it takes the last place, where the first-order
    // section is.
    std::copy (roots.begin(), roots.end(), ordered.end() - (std::ptrdiff_t) roots.size());
    return ordered;
}

/** Brings the sections that hold back a steady voltage behind the others: what moving coefficients leave in slow poles
    goes no further. */
void blockLast (ComplexList& poles, ComplexList& zeros)
{
    using Section = std::array<std::complex<double>, 4>;
    std::vector<Section> sections;
    for (size_t i = 0; i + 1 < poles.size(); i += 2)
        sections.push_back ({ poles[i], poles[i + 1], zeros[i], zeros[i + 1] });

    // The zeros' part of the response at z = 1: a zero at 1 gives 0 and sends its section to the
    // end, two zeros at -1 give 4 and come before it.
    const auto responseAtRest = [] (const Section& s) { return std::abs ((1.0 - s[2]) * (1.0 - s[3])); };
    std::stable_sort (sections.begin(), sections.end(),
                      [&] (const Section& a, const Section& b) { return responseAtRest (a) > responseAtRest (b); });
    for (size_t i = 0; const auto& section : sections)
        for (const size_t root : { 0u, 1u })
        {
            poles[i] = section[root];
            zeros[i++] = section[2 + root];
        }
}

/** Takes the real pole out of a set that is heard least, with the zero beside it. */
std::optional<std::pair<double, double>> takeWeakest (ComplexList& poles, ComplexList& zeros)
{
    double least = std::numeric_limits<double>::infinity();
    // Least heard is the real pole closest to a real zero, since the two nearly cancel. Without
    // any such couple both lists stay as they are.
    auto weakest = std::pair (poles.end(), zeros.end());
    for (auto pole = poles.begin(); pole != poles.end(); ++pole)
        for (auto zero = zeros.begin(); zero != zeros.end(); ++zero)
            if (const double distance = std::abs (*pole - *zero);
                pole->imag() == 0.0 && zero->imag() == 0.0 && distance < least)
            {
                least = distance;
                weakest = { pole, zero };
            }
    if (weakest.first == poles.end())
        return {};
    const std::pair roots (weakest.first->real(), weakest.second->real());
    poles.erase (weakest.first);
    zeros.erase (weakest.second);
    return roots;
}
} // namespace

void polefilter_base::clear()
{
    for (auto* set : { &analogSet, &digitalSet })
    {
        set->pairedPoles.clear();
        set->pairedZeros.clear();
    }
    referenceFrequencies.clear();
    referenceMagnitudes.clear();
    referencePhasors.clear();
    allpassGain = 1.0;
}

void polefilter_base::setFromPathResult (double rate, const ComplexList& poles, const ComplexList& zeros,
                                         const std::vector<double>& frequencies, const ComplexList& responses,
                                         int tolerance)
{
    // The analysis reports roots at infinity as huge numbers.
    const auto isFinite = [] (std::complex<double> root)
    { return std::abs (root.real()) <= 1e15 && std::abs (root.imag()) <= 1e15; };

    clear();
    analogSet.poles.clear();
    analogSet.zeros.clear();
    std::copy_if (poles.begin(), poles.end(), std::back_inserter (analogSet.poles), isFinite);
    std::copy_if (zeros.begin(), zeros.end(), std::back_inserter (analogSet.zeros),
                  [&] (auto zero) { return isFinite (zero) && zero.real() <= 1e6; });

    for (size_t i = 0; i < std::min (frequencies.size(), responses.size()); ++i)
    {
        if (frequencies[i] > rate * 0.25)
            continue;
        const double magnitude = std::abs (responses[i]);
        referenceFrequencies.push_back (frequencies[i]);
        referenceMagnitudes.push_back (magnitude);
        referencePhasors.push_back (responses[i] / magnitude);
    }

    sampleRate = rate;
    // clear() emptied the paired lists that mapToZPlane() reads, so this must come in between.
    analogSet.cancelNearPairs (rate);

    fitValid = false;
    // Variant 0 drops no pole beforehand; the loop ends with the first variant that fits, or
    // without a valid fit when there are no more.
    for (int variant = 0; !fitValid && mapToZPlane (variant); ++variant)
    {
        blockLast (digitalSet.pairedPoles, digitalSet.pairedZeros);
        // A copy in the order that this fit would have by itself, which forgetPast() goes back to.
        auto own = digitalSet;
        followInstalled();
        buildSections (tolerance);
        if (fitValid)
            ownOrder.emplace (std::move (own), tolerance);
    }
}

void polefilter_base::followInstalled()
{
    newRoots.clear();
    const auto &oldPoles = installedSet.pairedPoles, &oldZeros = installedSet.pairedZeros;
    const auto count = oldPoles.size();
    // Nothing is installed before the first valid build or after stageSilence(): the order stays
    // as it is.
    if (count == 0)
        return;

    auto poles = digitalSet.pairedPoles, zeros = digitalSet.pairedZeros, restOfPoles = oldPoles, restOfZeros = oldZeros;
    while (poles.size() < count)
    {
        // Fewer roots than before: the old pole heard least is kept, with a zero on top of it, so
        // the pole count stays and the response doesn't change.
        const auto gone = takeWeakest (restOfPoles, restOfZeros);
        if (!gone)
            return;
        poles.push_back (gone->first);
        zeros.push_back (gone->first);
    }
    ComplexList comingPoles, comingZeros;
    while (poles.size() > count)
    {
        const auto coming = takeWeakest (poles, zeros);
        if (!coming)
            return;
        comingPoles.push_back (coming->first);
        comingZeros.push_back (coming->second);
    }

    digitalSet.pairedPoles = orderedLike (oldPoles, std::move (poles));
    digitalSet.pairedZeros = orderedLike (oldZeros, std::move (zeros));
    // Newcomers go to the end, where addNeutralRoot() gives the running filter its neutral roots
    // in the same order.
    for (size_t i = 0; i < comingPoles.size(); ++i)
    {
        digitalSet.pairedPoles.push_back (comingPoles[i]);
        digitalSet.pairedZeros.push_back (comingZeros[i]);
        newRoots.push_back (comingPoles[i].real());
    }
}

bool polefilter_base::forgetPast()
{
    if (!ownOrder)
        return false;
    const auto [own, tolerance] = *std::exchange (ownOrder, {});
    if (own.pairedPoles == installedSet.pairedPoles && own.pairedZeros == installedSet.pairedZeros)
        return false;
    digitalSet = own;
    newRoots.clear();
    buildSections (tolerance);
    return true;
}

void polefilter_base::stageSilence (double rate)
{
    sampleRate = rate;
    stagingBlock = { {}, 0.0, 0 };
    newRoots.clear();
    ownOrder.reset();
    // Has to be read before installedBlock is overwritten below. From silence to silence nothing
    // changes.
    structureChanged = installedBlock.gain != 0.0;
    fitValid = true;
    installedSet = {};
    installedBlock = stagingBlock;
}

bool polefilter_base::mapToZPlane (int variant)
{
    const auto& poles = analogSet.pairedPoles;
    const auto isUnstable = [] (auto pole) { return pole.real() > 0.0 && pole.real() < 628000.0; };
    const auto isStableReal = [] (auto pole) { return pole.real() < -0.01 && pole.imag() == 0.0; };

    const auto unstable = std::find_if (poles.begin(), poles.end(), isUnstable);
    // Without an unstable pole there is variant 0 alone. With one, each stable real pole gives one
    // more: two of them allow variants 1 and 2, and 3 ends the search.
    if (unstable == poles.end() ? variant > 0 : std::count_if (poles.begin(), poles.end(), isStableReal) < variant)
        return false;

    const auto image = [this] (auto root) { return imageOfRoot (root, sampleRate); };
    auto &digitalPoles = digitalSet.pairedPoles, &digitalZeros = digitalSet.pairedZeros;
    digitalPoles.clear();
    digitalZeros.clear();

    int stableReals = 0;
    for (auto pole = poles.begin(); pole != poles.end(); ++pole)
    {
        if (variant > 0 && pole == unstable)
            continue;

        if (variant > 0 && isStableReal (*pole) && ++stableReals == variant)
        {
            // The unstable pole is dropped and the chosen real one becomes a pair, so the count
            // stays. A pole at -100 and an unstable one at 50 give -100 + 150i and its conjugate.
            const std::complex<double> resonance (pole->real(), std::abs (pole->real()) + std::abs (unstable->real()));
            digitalPoles.insert (digitalPoles.begin(), { image (std::conj (resonance)), image (resonance) });
        }
        else
        {
            digitalPoles.push_back (image (*pole));
        }
    }
    std::transform (analogSet.pairedZeros.begin(), analogSet.pairedZeros.end(), std::back_inserter (digitalZeros),
                    image);

    for (auto pole = digitalPoles.begin(); pole != digitalPoles.end();)
    {
        const auto zero = std::find_if (digitalZeros.begin(), digitalZeros.end(),
                                        [=] (auto z) { return std::abs (*pole - z) < 1e-10; });
        if (zero == digitalZeros.end())
        {
            ++pole;
            continue;
        }
        digitalZeros.erase (zero);
        pole = digitalPoles.erase (pole);
    }

    // Sections need as many zeros as poles. The shorter list is filled up with roots at 0, which
    // change the delay but no magnitude.
    const auto count = std::max (digitalPoles.size(), digitalZeros.size());
    digitalPoles.resize (count);
    digitalZeros.resize (count);
    // A pole outside the unit circle would make the output grow without end. At 0 it can't, and
    // where there are references fitGain() judges whether the rest still agrees.
    std::replace_if (
        digitalPoles.begin(), digitalPoles.end(), [] (auto pole) { return std::abs (pole) > 1.0; },
        std::complex<double>());
    return true;
}

void polefilter_base::addAllpassSection (double angle, double radius)
{
    // The zeros lie at 1 / radius, so 0 must not get through.
    radius = std::max (radius, 1e-4);
    const auto add = [angle] (ComplexList& list, double size)
    {
        const auto root = std::polar (size, angle * std::numbers::pi);
        if (std::abs (root.imag()) > 1e-5)
            list.insert (list.begin(), { std::conj (root), root }); // pairs come first, so that no section mixes them
        else
            list.push_back (root.real());
    };
    const auto before = digitalSet.pairedPoles.size();
    add (digitalSet.pairedPoles, radius);
    add (digitalSet.pairedZeros, 1.0 / radius);
    // A pole at r with a zero at 1 / r is 1 / r times too loud at every frequency: a radius of 0.5
    // doubles the level. So one added root multiplies the gain by 0.5, and a pair by 0.25.
    allpassGain *= std::pow (radius, digitalSet.pairedPoles.size() - before);
}

void polefilter_base::buildSections (int tolerance)
{
    stagingBlock = {};
    stagingBlock.gain = allpassGain;
    stagingBlock.zPoleCount = (int) digitalSet.pairedPoles.size();
    lastFitDeviation = 0.0;

    std::vector<Factor> factors;
    // The copies are used up: each round takes the roots of one section from both, and the lists
    // in digitalSet stay whole.
    for (auto poles = digitalSet.pairedPoles, zeros = digitalSet.pairedZeros; !poles.empty();)
    {
        const auto& [numerator, denominator] =
            factors.emplace_back (Factor{ polynomialFromRoots (zeros), polynomialFromRoots (poles) });
        auto& section = stagingBlock.sections.emplace_back();
        // The leading coefficient is 1 and isn't stored. Poles at 0.5 and 0.4 give z * z - 0.9 * z
        // + 0.2, so section[2] is -0.2 and section[3] is 0.9.
        for (size_t i = 0; i + 1 < denominator.size(); ++i)
        {
            section[i] = numerator[i].real();
            section[2 + i] = -denominator[i].real();
        }
    }

    fitValid = (int) stagingBlock.sections.size() <= sectionCapacity;
    if (fitValid && !referenceMagnitudes.empty())
        fitGain (factors, tolerance);

    if (fitValid)
    {
        // The player adds the neutral roots before a ramp, so they are added here too, and the
        // judged ramp starts from the same filter.
        auto before = installedBlock;
        for (const double root : newRoots)
        {
            const bool hasPole = before.zPoleCount++ % 2 == 1;
            if (!hasPole)
                before.sections.emplace_back();
            before.sections.back() = withNeutralRoot (before.sections.back(), hasPole, root);
        }
        // The count is compared first, because swellsOnRamp() walks both cascades section by
        // section and needs equal lengths.
        structureChanged =
            before.zPoleCount != stagingBlock.zPoleCount || swellsOnRamp (before, stagingBlock, sampleRate);
        // A build that fails leaves these alone, so the next one still follows the last valid
        // filter.
        installedSet = digitalSet;
        installedBlock = stagingBlock;
    }
}

/** Takes gain and polarity from the reference response and checks how well the rest agrees with it. */
void polefilter_base::fitGain (const std::vector<Factor>& factors, int tolerance)
{
    constexpr double pi = std::numbers::pi;
    std::vector<double> ratios;
    double distance = 0.0, distanceInverted = 0.0;

    for (size_t i = 0; i < referenceFrequencies.size(); ++i)
    {
        // The angle bends away from the usual one towards high frequencies: a quarter of the
        // sample rate lands at 180 * tanh (0.5), about 83 degrees instead of 90.
        const auto z = std::polar (1.0, pi * std::tanh (2.0 * referenceFrequencies[i] / sampleRate));
        double magnitude = 1.0;
        std::complex<double> phasor = 1.0;

        for (const auto& [numerator, denominator] : factors)
        {
            const auto response = evaluatePolynomialComplex (numerator, z) / evaluatePolynomialComplex (denominator, z);
            magnitude *= std::abs (response);
            phasor *= response / std::abs (response);
        }

        ratios.push_back (referenceMagnitudes[i] / magnitude);
        // Summed for both polarities; the smaller sum decides the sign of the gain.
        distance += std::abs (phasor - referencePhasors[i]);
        distanceInverted += std::abs (-phasor - referencePhasors[i]);
    }

    double gain = 0.0;
    for (const double ratio : ratios)
        gain += ratio / (double) ratios.size();
    // The worst factor either way. Ratios of 1.9 and 2.1 have the mean 2 and deviate by 2 / 1.9 =
    // 1.053, which fails at tolerance 0 and passes at 1, where the bound is 1.1025.
    for (const double ratio : ratios)
        lastFitDeviation = std::max ({ lastFitDeviation, ratio / gain, gain / ratio });

    // The bound has single precision: a deviation of exactly 1.05 fails.
    fitValid = std::isfinite (gain) && lastFitDeviation <= (double) (float) std::pow (1.05, tolerance + 1);
    stagingBlock.gain = distanceInverted < distance ? -gain : gain;
}

void polefilter_base::appendPlotImage (std::vector<plotImageEntry>& list, int width, int height, const PlotPanel&)
{
    // Shows the roots as they were built, so a neutral couple from followInstalled() appears as a
    // ring on a square.
    list.push_back ({ renderRootsImage (digitalSet.pairedPoles, digitalSet.pairedZeros, width, height), {}, {} });
}
