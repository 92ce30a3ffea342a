#include "dsp/polefilterfit.h"

#include "dsp/plotimage.h"

#include <numbers>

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
        std::complex<double> value = from.gain;
        const auto addTap = [&] { taps.push_back ({ value / turn, value / (turn * turn) }); };
        addTap();
        for (const auto& c : from.sections)
        {
            value *= (1.0 + (c[1] + c[0] / turn) / turn) / (1.0 - (c[3] + c[2] / turn) / turn);
            addTap();
        }
    }

    /** The envelope behind the cascade. */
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
        return std::abs (x);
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
    the slow poles swells up behind it. So the ramp is played before it is heard. */
bool swellsOnRamp (const StagingBlock& first, const StagingBlock& last, double sampleRate)
{
    const auto from = cascadeOf (first), to = cascadeOf (last);
    std::vector<RampedTone> tones;
    std::vector<double> bearable;
    for (const double hz : { 30.0, 100.0, 300.0, 1000.0, 3000.0, 9000.0 })
    {
        const double angle = 2 * std::numbers::pi * hz / sampleRate;
        tones.emplace_back (from, angle);
        bearable.push_back (1.25 * std::max (RampedTone (from, angle).play (from), RampedTone (to, angle).play (to)));
    }

    auto now = from;
    for (int i = 0; i < 2 * rampLength; ++i)
    {
        if (const double position = double (i) / rampLength; position <= 1)
        {
            now.gain = std::lerp (from.gain, to.gain, position);
            for (size_t s = 0; s < now.sections.size(); ++s)
                for (size_t c = 0; c < 4; ++c)
                    now.sections[s][c] = std::lerp (from.sections[s][c], to.sections[s][c], position);
        }
        for (size_t t = 0; t < tones.size(); ++t)
            if (!(tones[t].play (now) <= bearable[t]))
                return true;
    }
    return false;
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
    analogSet.cancelNearPairs (rate);

    fitValid = false;
    for (int variant = 0; !fitValid && mapToZPlane (variant); ++variant)
        buildSections (tolerance);
}

void polefilter_base::stageSilence (double rate)
{
    sampleRate = rate;
    stagingBlock = { {}, 0.0, 0 };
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

    const auto count = std::max (digitalPoles.size(), digitalZeros.size());
    digitalPoles.resize (count);
    digitalZeros.resize (count);
    std::replace_if (
        digitalPoles.begin(), digitalPoles.end(), [] (auto pole) { return std::abs (pole) > 1.0; },
        std::complex<double>());
    return true;
}

void polefilter_base::addAllpassSection (double angle, double radius)
{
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
    allpassGain *= std::pow (radius, digitalSet.pairedPoles.size() - before);
}

void polefilter_base::buildSections (int tolerance)
{
    stagingBlock = {};
    stagingBlock.gain = allpassGain;
    stagingBlock.zPoleCount = (int) digitalSet.pairedPoles.size();
    lastFitDeviation = 0.0;

    std::vector<Factor> factors;
    for (auto poles = digitalSet.pairedPoles, zeros = digitalSet.pairedZeros; !poles.empty();)
    {
        const auto& [numerator, denominator] =
            factors.emplace_back (Factor{ polynomialFromRoots (zeros), polynomialFromRoots (poles) });
        auto& section = stagingBlock.sections.emplace_back();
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
        structureChanged = installedSet.pairedPoles.size() != digitalSet.pairedPoles.size() ||
                           maxRelativeCoefficientChange (digitalSet.pairedPoles, installedSet.pairedPoles) > 1.0 ||
                           maxRelativeCoefficientChange (digitalSet.pairedZeros, installedSet.pairedZeros) > 1.0 ||
                           swellsOnRamp (installedBlock, stagingBlock, sampleRate);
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
        distance += std::abs (phasor - referencePhasors[i]);
        distanceInverted += std::abs (-phasor - referencePhasors[i]);
    }

    double gain = 0.0;
    for (const double ratio : ratios)
        gain += ratio / (double) ratios.size();
    for (const double ratio : ratios)
        lastFitDeviation = std::max ({ lastFitDeviation, ratio / gain, gain / ratio });

    // The bound has single precision: a deviation of exactly 1.05 fails.
    fitValid = std::isfinite (gain) && lastFitDeviation <= (double) (float) std::pow (1.05, tolerance + 1);
    stagingBlock.gain = distanceInverted < distance ? -gain : gain;
}

void polefilter_base::appendPlotImage (std::vector<plotImageEntry>& list, int width, int height, const PlotPanel&)
{
    list.push_back ({ renderRootsImage (digitalSet.pairedPoles, digitalSet.pairedZeros, width, height), {}, {} });
}
