/*
 * Shifts pitch by reading a delay line at another speed than it is written. The source writes two
 * lines in step, the sound to be played and the shape to be compared, so that a distance found on
 * one holds for the other. For each sample the source has to run before the tap. The tap then
 * moves by its speed; at a limit findJump() measures a distance on the shape, jump() starts a
 * fade, and process() blends the old and the new place.
 */
#include "fx/fxpitchshifter.h"

#include <limits>

template <typename T>
void FxPitchSource<T>::prepare (T sampleRate, T lowestHz, const Times& times)
{
    const auto length = (std::size_t) std::lround (8 / lowestHz * sampleRate) + 1;
    sound.prepare (length);
    shape.prepare (length);
    inputLowPass.design ({ .sampleRate = (double) sampleRate, .kind = FxBiquad::lowPass, .hz = 10000 });
    shapeLowPass.prepare (sampleRate, 1000, 40);
    loudness.design (sampleRate, times.attackMs, times.releaseMs);
    reset();
}

template <typename T>
void FxPitchSource<T>::reset()
{
    sound.reset();
    shape.reset();
    inputLowPass.reset();
    shapeLowPass.reset();
    loudness.reset();
}

template <typename T>
void FxPitchSource<T>::process (T x)
{
    const T input = inputLowPass.process (x);
    sound.advance();
    sound.store (input);
    shape.advance();
    shape.store (loudness.normalise (shapeLowPass.process (input)));
}

template <typename T>
void FxPitchTap<T>::prepare (T sampleRate, const Settings& newSettings)
{
    settings = newSettings;
    const T longest = sampleRate / settings.lowestHz;
    fadeLength = (int) (std::round (longest) * settings.fadePeriods);
    fadeCurve.prepare ((std::size_t) fadeLength);

    const T search = settings.search, period = sampleRate / ((100 - settings.lowestHz) * search + settings.lowestHz);
    searchLength = (int) (period * T (0.625));
    compareLength = (int) (period * T (0.375));
    searchStep = sampleRate > 8000 ? std::max (1, (int) (sampleRate / (4000 - 3500 * search))) : 1;
    hurriedFade = T (0.003) * sampleRate;
    // At 48 kHz, with the default settings, fadeLength is 400, nearest 401 and farthest 901. An
    // octave up uses up one sample of delay per sample, so the old tap ends a fade of 400 samples
    // at a delay of 1, still within the written sound.
    nearest = T (fadeLength + 1);
    farthest = nearest + T (searchLength);
    searchOrigin = longest + nearest;
    here.resize ((std::size_t) (compareLength / searchStep + 1));
    there.resize ((std::size_t) ((searchLength + compareLength) / searchStep + 2));
    tap = oldTap = T (fadeLength + 2);
    reset();
}

template <typename T>
void FxPitchTap<T>::reset()
{
    fadePlace = T (fadeLength);
    jumpLength = 0;
}

template <typename T>
T FxPitchTap<T>::process (const FxPitchSource<T>& source)
{
    const int place = (int) tap, origin = (int) searchOrigin;
    // A positive speed eats up the delay and calls for a jump back to older sound; a negative one
    // lets the delay grow and calls for a jump to newer sound. At a ratio of 1 the tap is never
    // due.
    const bool isDue = speed > 0 ? tap <= nearest : speed < 0 && tap > farthest;
    // A tap that turned around may be due while it still fades.
    const bool waits = isDue && fadePlace + 2 * fadeStep < T (fadeLength);
    // Compares the stretch that the tap is about to play. At 48 kHz with the default settings and
    // the tap at 401, the candidates lie 300 to 792 samples further back.
    if (isDue && !waits && speed > 0)
        jump (findJump (source.getShape(), place - compareLength, origin - searchLength - compareLength, searchStep,
                        searchLength / searchStep + 1, compareLength / searchStep + 1));
    else if (isDue && !waits)
        jump (findJump (source.getShape(), place, searchLength + compareLength + 1, -searchStep,
                        (searchLength - 1) / searchStep + 1, (compareLength - 1) / searchStep + 1));

    const auto& sound = source.getSound();
    T y = sound.readLinear (tap);
    if (fadePlace < T (fadeLength))
    {
        // Fast taps have to be over before the old one runs out of sound.
        if (speed > T (0.1) || speed < T (-0.05))
        {
            // The time in which the tap uses up its jump: 800 samples at a speed of 3 last 267, so
            // a curve of 400 is passed in steps of 1.5.
            const T way = jumpLength / std::abs (speed);
            fadeStep = T (fadeLength) / (settings.fadesOn ? way : std::min (way, T (fadeLength)));
        }
        else
            fadeStep = 1;
        if (waits)
            fadeStep = std::max (fadeStep, T (fadeLength) / hurriedFade);

        const T share = fadeCurve (fadePlace);
        y = (1 - share) * sound.readLinear (oldTap) + share * y;
        fadePlace += fadeStep;
        oldTap = std::max (oldTap - speed, T (0));
    }
    tap = std::max (tap - speed, T (0));
    return y;
}

/** The first of the candidates from which the wave differs least from the one at the tap, over count samples. */
template <typename T>
int FxPitchTap<T>::findBestMatch (int candidates, int count) const
{
    int best = 0;
    T least = std::numeric_limits<T>::infinity();
    for (int k = 0; k < candidates; ++k)
    {
        T sum = 0;
        for (int i = 0; i < count; ++i)
            sum += std::abs (here[(std::size_t) i] - there[(std::size_t) (k + i)]);
        // Of equal matches the first one stays, which is the shortest jump in both directions.
        if (sum < least)
        {
            least = sum;
            best = k;
        }
    }
    return best;
}

/** How far the tap has to jump to a place that looks like its own. The steps of the search would leave a note out of
   tune, so the best of them is made exact. */
template <typename T>
T FxPitchTap<T>::findJump (const FxDelayLine<T>& shape, int hereFrom, int thereFrom, int step, int candidates,
                           int count)
{
    for (int i = 0; i < count; ++i)
        here[(std::size_t) i] = shape[hereFrom + i * step];
    for (int i = 0; i < candidates + count; ++i)
        there[(std::size_t) i] = shape[thereFrom + i * step];

    const auto getDifference = [&] (int start)
    {
        T sum = 0;
        for (int i = 0; i < count; ++i)
            sum += std::abs (here[(std::size_t) i] - shape[start + i * step]);
        return sum;
    };
    const int found = thereFrom + findBestMatch (candidates, count) * step;
    int best = found;
    T least = getDifference (found);
    // Tries each place between the neighbouring candidates. The samples compared are still
    // searchStep apart, so the ones in here can be used again.
    for (int start = found - searchStep + 1; start < found + searchStep; ++start)
        if (const T difference = getDifference (start); difference < least)
        {
            least = difference;
            best = start;
        }

    // The difference rises alike on both sides of the right place, which lies between two samples.
    const T before = getDifference (best - 1), after = getDifference (best + 1);
    // Two lines of equal slope meet at the fraction: differences of 6, 2 and 4 give a rise of 4
    // and (6 - 4) / 8, a quarter of a sample towards the 4. Without a rise the whole sample
    // stands.
    const T rise = std::max (before, after) - least;
    return T (best - hereFrom) + (rise > 0 ? (before - after) / (2 * rise) : T (0));
}

template <typename T>
void FxPitchTap<T>::jump (T distance)
{
    // Has to be kept before the tap moves, as process() goes on reading there until the fade is
    // over.
    oldTap = tap;
    tap += distance;
    jumpLength = std::abs (distance);
    fadePlace = 0;
}

template class FxPitchSource<float>;
template class FxPitchSource<double>;
template class FxPitchTap<float>;
template class FxPitchTap<double>;
