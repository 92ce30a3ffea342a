/*
 * Plays cascades of filter sections and changes their coefficients while they run. A sample is
 * multiplied by the gain, passes the active sections, and while a change is under way goes on to
 * processChange(), which either moves the coefficients one step or mixes in a second filter that
 * has its own state. beginCoefficientChange() chooses between an immediate switch, a ramp and a
 * crossfade. Neighbouring sections share the tap between them, so n sections need n + 1 taps, and
 * the order in which taps are moved matters.
 */
#include "dsp/polefilter.h"

#include <numbers>
#include <utility>

namespace
{
// One section reads the taps before and behind it and moves the one before it on. What it adds to its input depends on
// the past alone, so the sections don't wait for each other: only the additions form a chain.

template <typename T, typename Section, typename Tap>
T secondOrder (const Section& c, Tap* taps, T x)
{
    // c[0] and c[1] weigh the input two samples and one sample ago, c[2] and c[3] the output
    // likewise. Feedback coefficients are stored with their sign turned, so everything is added.
    const T past =
        (c[1] * taps[0].last + c[0] * taps[0].beforeLast) + (c[3] * taps[1].last + c[2] * taps[1].beforeLast);
    // Only the tap in front is moved. The one behind still holds the old output until the next
    // section, or the end of the cascade, stores the new one.
    taps[0] = { x, taps[0].last };
    return x + past;
}

template <typename T, typename Section, typename Tap>
T firstOrder (const Section& c, Tap* taps, T x)
{
    // A first-order section uses c[0] and c[2] for one sample ago; c[1] and c[3] don't count.
    const T past = c[0] * taps[0].last + c[2] * taps[1].last;
    taps[0] = { x, taps[0].last };
    return x + past;
}

/** Runs N poles: second-order sections, and a first-order one last when N is odd. */
template <int N, typename T, typename Section, typename Tap>
[[gnu::always_inline]] inline T polefilterKernel (const Section* sections, Tap* taps, T x)
{
    [&]<size_t... s> (std::index_sequence<s...>) { ((x = secondOrder (sections[s], taps + s, x)), ...); }
    (std::make_index_sequence<N / 2>());
    if constexpr (N % 2 == 1)
        x = firstOrder (sections[N / 2], taps + N / 2, x);

    // No section follows to move the last tap on. With N = 5 there are three sections, and this is
    // taps[3].
    auto& output = taps[(N + 1) / 2];
    output = { x, output.last };
    return x;
}

/** Part of its callers, because a call more for each sample is felt. */
template <typename T, typename Section, typename Tap>
[[gnu::always_inline]] inline T runCascade (int poleCount, const Section* sections, Tap* taps, T x)
{
    switch (poleCount)
    {
        case 0:
            return x;
        case 1:
            return polefilterKernel<1> (sections, taps, x);
        case 2:
            return polefilterKernel<2> (sections, taps, x);
        case 3:
            return polefilterKernel<3> (sections, taps, x);
        case 4:
            return polefilterKernel<4> (sections, taps, x);
        case 5:
            return polefilterKernel<5> (sections, taps, x);
        case 6:
            return polefilterKernel<6> (sections, taps, x);
        case 7:
            return polefilterKernel<7> (sections, taps, x);
        case 8:
            return polefilterKernel<8> (sections, taps, x);
        case 9:
            return polefilterKernel<9> (sections, taps, x);
        case 10:
            return polefilterKernel<10> (sections, taps, x);
        case 11:
            return polefilterKernel<11> (sections, taps, x);
        case 12:
            return polefilterKernel<12> (sections, taps, x);
        default:
            return 0;
    }
}

/** Filters a row of samples, in place. What goes around in the sections stays in the processor's registers. */
template <int N, typename T, typename Section, typename Tap>
void filterRow (const Section* sections, Tap* state, T gain, T* samples, size_t count)
{
    std::array<Section, (N + 1) / 2> coefficients;
    std::array<Tap, (N + 1) / 2 + 1> taps;
    std::copy_n (sections, coefficients.size(), coefficients.begin());
    std::copy_n (state, taps.size(), taps.begin());
    for (size_t i = 0; i < count; ++i)
        samples[i] = polefilterKernel<N> (coefficients.data(), taps.data(), gain * samples[i]);
    std::copy_n (taps.begin(), taps.size(), state);
}

/** filterRow for any number of poles that is played. */
template <typename T, typename Section, typename Tap>
constexpr auto rowFilters = []<int... n> (std::integer_sequence<int, n...>)
{
    return std::array{ filterRow<n, T, Section, Tap>... };
}
(std::make_integer_sequence<int, 13>());
} // namespace

template <typename T, int S>
T polefilter<T, S>::processSample (T x, int channel)
{
    const auto slot = (size_t) channel;
    const T y = runCascade (activeBlock.zPoleCount, activeBlock.sections.data(), activeState[slot].data(),
                            activeBlock.gain * x);
    return rampRemaining == 0 ? y : processChange (x, y, channel);
}

template <typename T, int S>
void polefilter<T, S>::processBlock (T* samples, size_t count, int channel)
{
    if (rampRemaining > 0)
    {
        for (size_t i = 0; i < count; ++i)
            samples[i] = processSample (samples[i], channel);
        return;
    }

    const auto& filters = rowFilters<T, PoleFilterSection<T>, Tap>;
    const auto poles = (size_t) activeBlock.zPoleCount;
    if (poles < filters.size())
        filters[poles](activeBlock.sections.data(), activeState[(size_t) channel].data(), activeBlock.gain, samples,
                       count);
    else
        std::fill_n (samples, count, T (0));
}

template <typename T, int S>
T polefilter<T, S>::processAnyOrder (T x, int channel)
{
    auto* taps = activeState[(size_t) channel].data();
    x *= activeBlock.gain;
    for (int s = 0; s < activeBlock.sectionCount; ++s, ++taps)
    {
        const auto& section = activeBlock.sections[(size_t) s];
        // With 5 poles, sections 0 and 1 are pairs, and section 2 fails 5 < 5 and runs as first
        // order.
        const bool isPair = 2 * s + 1 < activeBlock.zPoleCount;
        x = isPair ? secondOrder (section, taps, x) : firstOrder (section, taps, x);
    }
    *taps = { x, taps->last };

    if (linearRamping)
        stepCoefficientRamp();
    return x;
}

/** Moves on with a coefficient change; y is the output of the active filter. */
template <typename T, int S>
T polefilter<T, S>::processChange (T x, T y, int channel)
{
    // Calls of all channels count: two channels with 500 samples each use up a ramp of 1000 calls.
    if (linearRamping)
    {
        stepCoefficientRamp();
        return y;
    }

    const T target = runCascade (crossfadeBlock.zPoleCount, crossfadeBlock.sections.data(),
                                 crossfadeState[(size_t) channel].data(), crossfadeBlock.gain * x);
    // Channel 0 alone moves the fade on, so it lasts the same time for any number of channels, but
    // stands still without channel 0.
    if (channel == 0)
    {
        crossfadePhase += crossfadeStep;
        if (--rampRemaining == 0)
        {
            // The steps add up to a little less: with 100 calls the sum ends at 0.98.
            crossfadePhase = 1;
            activeBlock = crossfadeBlock;
            // The state of all channels moves over, so the other channels carry on in the new
            // filter without a gap in their history.
            activeState = crossfadeState;
        }
    }

    const T position = std::clamp (crossfadePhase, T (0), T (1));
    // Phases below 0 are clamped and give weight 1, the old filter alone; 0.5 gives one half, and
    // 1 the new filter alone.
    const T weight = (T (1) + std::cos (std::numbers::pi_v<T> * position)) / 2;
    return weight * y + (T (1) - weight) * target;
}

// Mixes the coefficients anew for each sample and runs them on this filter's state. The other
// filter lends only its coefficients: neither its state nor its ramp moves.
template <typename T, int S>
T polefilter<T, S>::processSampleBlended (T x, int channel, const polefilter& other, double weight)
{
    const T b = (T) weight, a = T (1) - b;
    std::array<PoleFilterSection<T>, 6> sections;
    for (size_t s = 0; s < std::min<size_t> (S, sections.size()); ++s)
        for (size_t i = 0; i < 4; ++i)
            sections[s][i] = a * activeBlock.sections[s][i] + b * other.activeBlock.sections[s][i];

    const T y = runCascade (activeBlock.zPoleCount, sections.data(), activeState[(size_t) channel].data(),
                            (a * activeBlock.gain + b * other.activeBlock.gain) * x);
    if (linearRamping)
        stepCoefficientRamp();
    return y;
}

template <typename T, int S>
void polefilter<T, S>::stepCoefficientRamp()
{
    if (rampRemaining == 0)
        return;

    if (--rampRemaining == 0)
    {
        // The target is copied at the end, so that rounding in the sums leaves nothing behind.
        // From 1 to 2 in four calls: 1.25, 1.5, 1.75, then exactly 2.
        activeBlock = rampTargetBlock;
        return;
    }

    for (size_t s = 0; s < (size_t) activeBlock.sectionCount; ++s)
        for (size_t i = 0; i < 4; ++i)
            activeBlock.sections[s][i] = (T) (rampCurrentBlock.sections[s][i] += rampStepBlock.sections[s][i]);
    activeBlock.gain = (T) (rampCurrentBlock.gain += rampStepBlock.gain);
}

template <typename T, int S>
bool polefilter<T, S>::beginCoefficientChange (const polefilter_base& fit, int rampCalls)
{
    if (!fit.fitValid)
        return false;

    const auto missing = fit.stagingBlock.zPoleCount - activeBlock.zPoleCount;
    // A ramp needs the same shape at both ends, but a filter that lacks just the new roots can get
    // them first. With 4 poles playing and 5 staged, one new root still allows a ramp; fewer poles
    // staged than playing is a new shape.
    const bool newShape = fit.structureChanged || fit.stagingBlock.sections.size() > S ||
                          (missing != 0 && missing != (int) fit.newRoots.size());
    if (rampCalls > 0 && newShape && beginCrossfade (fit, 1.0 / 12.0))
        return true;

    takeStaging (rampTargetBlock, fit.stagingBlock);
    // Also reached when the crossfade would be shorter than one sample. The old history doesn't
    // suit other coefficients, so it is dropped.
    if (rampCalls <= 0 || newShape)
    {
        activeBlock = rampTargetBlock;
        silence (activeState);
        rampRemaining = 0;
        return false;
    }

    // A pole and a zero at the same place cancel, so the sound stays the same while both ends of
    // the ramp get the same shape.
    if (missing > 0)
        for (const double root : fit.newRoots)
            addNeutralRoot (T (root));
    rampRemaining = rampCalls;
    linearRamping = true;
    for (size_t s = 0; s < (size_t) rampTargetBlock.sectionCount; ++s)
        for (size_t i = 0; i < 4; ++i)
        {
            const double from = activeBlock.sections[s][i], to = rampTargetBlock.sections[s][i];
            rampCurrentBlock.sections[s][i] = from;
            rampStepBlock.sections[s][i] = (to - from) / rampCalls;
        }
    rampCurrentBlock.gain = activeBlock.gain;
    rampStepBlock.gain = ((double) rampTargetBlock.gain - activeBlock.gain) / rampCalls;
    return false;
}

template <typename T, int S>
void polefilter<T, S>::addNeutralRoot (T root)
{
    const bool hasPole = activeBlock.zPoleCount++ % 2 == 1;
    if (!hasPole)
    {
        // The new section passes its input through for now, so the tap behind it gets the same
        // history as the one before it.
        const auto end = (size_t) activeBlock.sectionCount++;
        for (auto& taps : activeState)
            taps[end + 1] = taps[end];
    }
    auto& last = activeBlock.sections[(size_t) activeBlock.sectionCount - 1];
    last = withNeutralRoot (last, hasPole, root);
}

template <typename T, int S>
bool polefilter<T, S>::beginCrossfade (const polefilter_base& fit, double seconds)
{
    const int length = (int) (fit.sampleRate * seconds);
    if (!fit.fitValid || length < 1)
        return false;

    // The first half of the fade only lets the new filter settle.
    takeStaging (crossfadeBlock, fit.stagingBlock);
    silence (crossfadeState);
    rampRemaining = length;
    linearRamping = false;
    crossfadeStep = T (2) / (T) length;
    crossfadePhase = T (-1) - crossfadeStep;
    return true;
}

template <typename T, int S>
void polefilter<T, S>::takeStaging (coefficientBlock<T>& block, const polefilter_base::StagingBlock& staging)
{
    block.gain = (T) staging.gain;
    block.zPoleCount = staging.zPoleCount;
    block.sectionCount = std::min ((int) staging.sections.size(), S); // more aren't played anyway
    for (size_t s = 0; s < (size_t) block.sectionCount; ++s)
        for (size_t i = 0; i < 4; ++i)
            block.sections[s][i] = (T) staging.sections[s][i];
}

// The templates are defined here, so other files can use just these instances.
template class polefilter<double, 6>;
template class polefilter<float, 1024>;
template class polefilter<double, 1024>;
