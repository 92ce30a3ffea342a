#include "fx/fxpitchshifter.h"

#include "fx/fxwindow.h"

#include <limits>

template <typename T>
void FxPitchShifter<T>::prepare (T sampleRate, T lowestHz, T search)
{
    const auto length = (std::size_t) std::lround (8 / lowestHz * sampleRate) + 1;
    line.prepare (length);
    detector.prepare (length);

    inputLowPass.design ({ .sampleRate = (double) sampleRate, .kind = FxBiquad::lowPass, .hz = 10000 });
    detectorLowPass.prepare (sampleRate, 1000, 40);
    loudness.design (sampleRate, 10, 4500);

    fadeLength = (int) (T (std::lround (sampleRate / lowestHz)) * T (0.5));
    const auto window = makeWindow<T> (FxWindow::risingHann, (std::size_t) fadeLength);
    fadeCurve.assign (1, T (0));
    fadeCurve.insert (fadeCurve.end(), window.begin(), window.end() - 1);
    fadeCurve.push_back (1);

    const T period = sampleRate / ((100 - lowestHz) * search + lowestHz);
    searchLength = (int) (period * T (0.625));
    compareLength = (int) (period * T (0.375));
    searchStep = sampleRate > 8000 ? std::max (1, (int) (sampleRate / (4000 - 3500 * search))) : 1;
    nearest = T (fadeLength + 1);
    farthest = nearest + T (searchLength);
    searchOrigin = sampleRate / lowestHz + nearest;
    here.resize ((std::size_t) (compareLength / searchStep + 1));
    there.resize ((std::size_t) ((searchLength + compareLength) / searchStep + 2));
    tap = oldTap = T (fadeLength + 2);
    reset();
}

template <typename T>
void FxPitchShifter<T>::reset()
{
    line.reset();
    detector.reset();
    inputLowPass.reset();
    detectorLowPass.reset();
    loudness.reset();
    fadePlace = T (fadeLength);
    jumpDistance = 0;
}

template <typename T>
T FxPitchShifter<T>::process (T x)
{
    const T input = inputLowPass.process (x);
    line.store (input);
    detector.store (loudness.normalise (detectorLowPass.process (input)));

    T y = line.readLinear (tap);
    if (fadePlace < T (fadeLength))
    {
        // Fast taps have to be over before the old one runs out of sound.
        if (speed > T (0.1) || speed < T (-0.05))
            fadeStep = T (fadeLength) / std::clamp (jumpDistance / std::abs (speed), T (0), T (fadeLength));
        else
            fadeStep = 1;

        const int i = (int) fadePlace;
        const T f = fadePlace - T (i);
        const T share = (1 - f) * fadeCurve[(std::size_t) i] + f * fadeCurve[(std::size_t) i + 1];
        y = (1 - share) * line.readLinear (oldTap) + share * y;
        fadePlace += fadeStep;
        oldTap = std::max (oldTap - speed, T (0));
    }
    tap = std::max (tap - speed, T (0));
    line.advance();
    detector.advance();

    if (tap <= nearest && speed > 0)
        spliceUpwards();
    if (tap > farthest && speed < 0)
        spliceDownwards();
    return y;
}

/** The first of the candidates from which the wave differs least from the one at the tap, over count samples. */
template <typename T>
int FxPitchShifter<T>::findBestMatch (int candidates, int count) const
{
    int best = 0;
    T least = std::numeric_limits<T>::infinity();
    for (int k = 0; k < candidates; ++k)
    {
        T sum = 0;
        for (int i = 0; i < count; ++i)
            sum += std::abs (here[(std::size_t) i] - there[(std::size_t) (k + i)]);
        if (sum < least)
        {
            least = sum;
            best = k;
        }
    }
    return best;
}

template <typename T>
void FxPitchShifter<T>::spliceUpwards()
{
    const int candidates = searchLength / searchStep + 1, count = compareLength / searchStep + 1;
    const int farthestHere = (int) tap - compareLength;
    const int farthestThere = (int) searchOrigin - searchLength - compareLength;
    for (int i = 0; i < count; ++i)
        here[(std::size_t) i] = detector[farthestHere + i * searchStep];
    for (int i = 0; i < candidates + count; ++i)
        there[(std::size_t) i] = detector[farthestThere + i * searchStep];

    const T place = searchOrigin - T (searchLength - findBestMatch (candidates, count) * searchStep);
    jumpTo (place, place - tap);
}

template <typename T>
void FxPitchShifter<T>::spliceDownwards()
{
    const int candidates = (searchLength - 1) / searchStep + 1, count = (compareLength - 1) / searchStep + 1;
    const int origin = searchLength + compareLength + 1;
    for (int i = 0; i < count; ++i)
        here[(std::size_t) i] = detector[(int) tap - i * searchStep];
    for (int i = 0; i < candidates + count; ++i)
        there[(std::size_t) i] = detector[origin - i * searchStep];

    const T place = T (origin - findBestMatch (candidates, count) * searchStep);
    jumpTo (place, tap - place);
}

template <typename T>
void FxPitchShifter<T>::jumpTo (T place, T distance)
{
    oldTap = tap;
    tap = place;
    jumpDistance = distance;
    fadePlace = 0;
}

template class FxPitchShifter<float>;
template class FxPitchShifter<double>;
