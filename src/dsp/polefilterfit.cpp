#include "dsp/plotimage.h"
#include "dsp/polefilter.h"

#include <numbers>

namespace
{
using StagingBlock = polefilter_base::StagingBlock;

/** The response at an angle of the unit circle, somewhere on the ramp from one block to another of the same shape. */
double magnitudeOnRamp (const StagingBlock& from, const StagingBlock& to, double position, double angle)
{
    const auto z = std::polar (1.0, angle);
    std::complex<double> response = std::lerp (from.gain, to.gain, position);
    for (size_t s = 0; s < to.sections.size(); ++s)
    {
        const auto c = [&] (size_t i) { return std::lerp (from.sections[s][i], to.sections[s][i], position); };
        const bool isFirstOrder = 2 * s + 1 == size_t (to.zPoleCount);
        response *= isFirstOrder ? (z + c (0)) / (z - c (2)) : ((z + c (1)) * z + c (0)) / ((z - c (3)) * z - c (2));
    }
    return std::abs (response);
}

/** Roots that change places between the sections make a ramp pass filters that are far louder than both its ends. */
bool swellsOnRamp (const StagingBlock& from, const StagingBlock& to, double sampleRate)
{
    constexpr double bearable = 1.25;
    for (const double hz : { 30.0, 100.0, 300.0, 1000.0, 3000.0, 9000.0 })
    {
        const auto at = [&] (double position)
        { return magnitudeOnRamp (from, to, position, 2 * std::numbers::pi * hz / sampleRate); };
        if (std::max ({ at (0.25), at (0.5), at (0.75) }) > bearable * std::max (at (0), at (1)))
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

void polefilter_base::setFromPathResult (double rate, const complexList& poles, const complexList& zeros,
                                         const std::vector<double>& frequencies, const complexList& responses,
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

void polefilter_base::stageSilence()
{
    stagingBlock = { {}, 0.0, 0 };
    structureChanged = fitValid = true;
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
    const auto add = [angle] (complexList& list, double size)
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

void polefilter_base::appendPlotImage (std::vector<plotImageEntry>& list, int width, int height, const plotPanel&)
{
    list.push_back ({ renderRootsImage (digitalSet.pairedPoles, digitalSet.pairedZeros, width, height), {}, {} });
}
