/*
 * Shifts a note by reading it back from delay lines at another speed than it was written. For each
 * sample, process() stores the sound in a low and a high line, chooses jumps and fades from what
 * the listener heard, reads both taps, moves them on and lets a fresh tap take over at an attack.
 * A tap is a delay in samples that shrinks by speed with each sample. Before playing, prepare()
 * comes first, then setTuning(), whose margin and filters are computed from the rate, then
 * setRatio(), which places the taps by that margin.
 */
#include "fx/fxsplicingshifter.h"

#include <utility>

template <typename T>
void FxSplicingShifter<T>::prepare (T newRate, const Settings& newSettings)
{
    settings = newSettings;
    sampleRate = newRate;
    longestDelay = FxNoteListener<T>::longestSeconds * sampleRate;
    for (auto* band : { &low, &high })
        band->line.prepare ((std::size_t) (T (0.32) * sampleRate) + 1);

    change.prepare ((float) sampleRate, 0.005f);
    amountStep = T (getSmootherCoefficient ((double) sampleRate, 5));

    fadeCurve.prepare ((std::size_t) std::lround (settings.windowSeconds * sampleRate));
    reset();
}

template <typename T>
void FxSplicingShifter<T>::reset()
{
    // A waiting tuning is taken here without a pause. prepare() has to set the rate and the window
    // before it calls reset(), because the margin and the filters depend on them.
    if (nextTuning != nullptr)
        takeTuning();
    change.reset();
    isPlaying = false;
    for (auto* band : { &low, &high })
    {
        band->line.reset();
        // Place 0 means that a fade is running from the start, and a jump of 0 makes chooseJumps()
        // pick a length at the first sample.
        band->fadePlace = band->jump = 0;
        band->fadeLength = band->fadeStep = 1;
    }
    placeTaps();
    outputLowPass.reset();
    lowPass.reset();
    highPass.reset();
    smoothAmount = amount;
    shortFadesLeft = 0;
    freshTap = freshShare = freshStep = 0;
}

/** Where the first sound is read. A tap that gains on the writer begins near it: from far behind, everything would be
    late for a second. */
template <typename T>
void FxSplicingShifter<T>::placeTaps()
{
    const bool gains = speed > 0;
    for (auto* band : { &low, &high })
    {
        band->tap = gains ? margin : T (0.09166667) * sampleRate;
        band->oldTap = gains ? margin : T (0.054166667) * sampleRate;
    }
}

template <typename T>
void FxSplicingShifter<T>::setRatio (T ratio)
{
    // An octave up is 1, so the delay shrinks by a sample per sample; an octave down is -0.5, so
    // it grows by half of one.
    speed = ratio - 1;
    if (!isPlaying)
        placeTaps();
}

template <typename T>
void FxSplicingShifter<T>::setTuning (const FxShifterTuning& newTuning)
{
    nextTuning = &newTuning;
    if (!isPlaying)
        takeTuning();
}

template <typename T>
void FxSplicingShifter<T>::takeTuning()
{
    tuning = *std::exchange (nextTuning, nullptr);
    margin = T (tuning.margin) * (settings.windowSeconds * sampleRate + 1);

    const auto design = [this] (auto& filter, FxBiquad::Kind kind, double hz, double q = 0.70710678, double gain = 1)
    {
        filter.design ({ .sampleRate = (double) sampleRate, .kind = kind, .hz = hz, .q = q, .outputGain = gain });
        filter.reset();
    };
    design (outputLowPass, FxBiquad::lowPass, tuning.outputHz);
    design (lowPass, FxBiquad::lowPass, tuning.lowHz);
    design (highPass, FxBiquad::highPass, tuning.highHz, tuning.highQ, tuning.highGain);
}

template <typename T>
T FxSplicingShifter<T>::process (T x, const FxNoteListener<T>& note)
{
    isPlaying = true;
    const auto level = T (change.advance (nextTuning != nullptr, [this] { takeTuning(); }));
    low.line.store (x);
    // The highs are scaled before they are stored, so a change of the amount reaches them only as
    // late as their tap reads.
    high.line.store (level * amount * highPass.process (x));

    const auto& onset = note.getOnset();
    chooseJumps (note);
    chooseFades (onset.isStriking());
    T lows = read (low), highs = read (high);
    // Scales the offset from 0 to 1 along a bent curve: an amount of 0.5 gives 0.5 * (0.3334 +
    // 0.3332), a third.
    const T curve = amount * (amount * T (0.6668) + T (0.3332));
    if (jump (low, curve * T (tuning.fadeOffset)))
        --shortFadesLeft;
    jump (high, 0);
    if (onset.hasJustBegun())
        prepareFreshTap();
    if (freshStep > 0)
        takeFreshTap (lows, highs);
    low.line.advance();
    high.line.advance();

    smoothAmount += amountStep * (amount - smoothAmount);
    lows += smoothAmount * (lowPass.process (lows) - lows);
    const T sum = lows + highs, y = outputLowPass.process (sum);
    // The cube brings the unfiltered sound back late: none at an amount of 1, an eighth at 0.5,
    // all of it at 0.
    const T away = 1 - amount;
    return level * (y + away * away * away * (sum - y));
}

template <typename T>
void FxSplicingShifter<T>::chooseJumps (const FxNoteListener<T>& note)
{
    T period = note.getPeriod();
    if (note.getOnset().isStriking())
    {
        shortFadesLeft = 8;
        period = T (tuning.strikingPeriod) * sampleRate;
    }
    // A jump as long as the window or longer is kept while its fade runs, since the fade's length
    // and step are derived from it. A shorter one, such as the 0 after a reset, is replaced at
    // once.
    if (low.jump < fadeCurve.getLength() || (low.fadePlace > fadeCurve.getLength() && low.fadeLength < low.tap))
        low.jump = T (1.002) * period;
    if (high.jump < fadeCurve.getLength())
        high.jump = T (tuning.highJump) * period;
}

template <typename T>
void FxSplicingShifter<T>::chooseFades (bool isStriking)
{
    if (isFading (low))
    {
        low.fadeStep = 1;
        if (speed > settings.slowSpeed || speed < T (-0.05))
        {
            shortFadesLeft = std::max (shortFadesLeft, 0);
            low.fadeLength = T (shortFadesLeft > 0 ? tuning.strikingFade : tuning.fade) * low.jump;
            // Stretches or squeezes the curve to the wanted length: 441 points over a fade of
            // 220.5 samples make a step of 2.
            low.fadeStep = fadeCurve.getLength() / low.fadeLength;
        }
        const T rate = std::min (sampleRate, T (48000)); // the window grows with any higher one
        low.fadeStep = std::clamp (low.fadeStep, settings.slowestFade / rate, settings.fastestFade / rate);
    }
    if (isFading (high))
    {
        high.fadeStep = 1;
        if (speed > T (0.1) || speed < T (-0.05))
        {
            const bool isShort = speed >= 0 && isStriking;
            high.fadeLength = T (isShort ? tuning.highFade : 2 * tuning.highFade) * high.jump;
            high.fadeStep = fadeCurve.getLength() / high.fadeLength;
        }
    }
}

template <typename T>
T FxSplicingShifter<T>::read (Band& band)
{
    band.tap = hold (band.tap);
    T y = band.line.readLinear (band.tap);
    if (isFading (band))
    {
        band.oldTap = hold (band.oldTap);
        // The old tap reads the curve backwards, so the two weights add up to nearly 1 throughout
        // the fade.
        y = y * fadeCurve (band.fadePlace) +
            band.line.readLinear (band.oldTap) * fadeCurve (fadeCurve.getLength() - 1 - band.fadePlace);
        band.fadePlace += band.fadeStep;
        band.oldTap = std::max (band.oldTap - speed, T (0));
    }
    return y;
}

/** Moves the tap on, by a jump when it comes too near to the writer or falls too far behind. */
template <typename T>
bool FxSplicingShifter<T>::jump (Band& band, T offset)
{
    // An octave up with a fade of 400 samples uses up 400 samples of delay. Jumping that much
    // earlier keeps the old tap from passing the margin before it is silent.
    const T lost = std::min (speed, T (1)) * band.fadeLength; // while the next fade lasts
    const bool hasNoRoom =
        speed > 0 ? band.tap < margin + lost : band.tap > std::min (margin + band.jump, longestDelay - 1);
    const bool jumps = hasNoRoom && !isFading (band); // else the last fade would break off
    if (jumps)
    {
        band.oldTap = band.tap + offset;
        band.tap = speed > 0 ? band.oldTap + band.jump : band.oldTap - band.jump;
        band.fadePlace = 0;
    }
    band.tap = std::max (band.tap - speed, T (0));
    return jumps;
}

/** Where a fresh tap starts at an attack. One that gains on the writer needs room: its first jump mustn't lead back to
    before the attack, or that would be heard twice. */
template <typename T>
void FxSplicingShifter<T>::prepareFreshTap()
{
    freshTap = amount > 0 ? T (tuning.freshTap) * sampleRate : T (0);
    if (speed > 0)
    {
        const T firstJump = T (0.024) * sampleRate;
        // The attack is as old as the samples that have passed since, so the jump must not reach
        // further back than that. At 44100 Hz, an octave up, a margin of 442 and a fade of 0.5
        // give a nearest of 971.2 and a fresh tap of 3000.8. It gets to 971.2 after 2029.6
        // samples, and the jump of 1058.4 then leads back exactly 2029.6.
        const T nearest = margin + std::min (speed, T (1)) * T (tuning.strikingFade) * firstJump;
        freshTap = std::max (freshTap, nearest * (1 + speed) + firstJump * speed);
    }
    freshShare = freshStep = 0;
    if (freshTap < longestDelay)
        freshStep = 1 / std::clamp (std::abs (speed) * T (tuning.freshFade), T (0.002), T (0.01)) / sampleRate;
}

/** At an attack, a tap near the writer takes over, so that the note isn't heard late. */
template <typename T>
void FxSplicingShifter<T>::takeFreshTap (T& lows, T& highs)
{
    lows += freshShare * (low.line.readLinear (freshTap) - lows);
    highs += freshShare * (high.line.readLinear (freshTap) - highs);
    freshTap = std::max (freshTap - speed, T (0));
    freshShare += freshStep;
    if (freshShare < 1)
        return;

    freshStep = 0;
    for (auto* band : { &low, &high })
    {
        band->tap = freshTap;
        // Ends any fade that is still running. It has to lie behind the curve's end, not on it,
        // for chooseJumps() to choose the next low jump.
        band->fadePlace = fadeCurve.getLength() + 1;
    }
}

template class FxSplicingShifter<float>;
template class FxSplicingShifter<double>;
