/*
 * Turns a slew rate into the constants that processSample() steps with, and empties the limiter's
 * memory whenever a setting changes.
 */
#include "spice/kernels/slewratelimiter.h"

template <typename T>
void slewRateLimiter<T>::configure (double newSampleRate, double newSlewRate, bool keepIfSet)
{
    // sampleRate starts at -2, so the constructor's own call still gets through.
    if (keepIfSet && sampleRate > 0.0)
        return;

    const auto limits = newSlewRate > 0.0;
    // A rate of 0 would make inverseK infinite.
    newSlewRate = limits ? newSlewRate : 1e12;
    newSampleRate = newSampleRate > 0.0 ? newSampleRate : 44100.0;
    if (newSampleRate == sampleRate && newSlewRate == slewRate)
        return;

    sampleRate = newSampleRate;
    slewRate = newSlewRate;
    active = limits;
    // 480000 V/s at 48000 Hz allows 10 V per sample: k is 6.37, and atan stays below pi/2.
    k = T (0.6366197723675814) * (T (slewRate) / T (sampleRate));
    inverseK = 1 / k;
    highPass.setHighPass (sampleRate, 10.0, 0.5);
    lowPass.setLowPass (sampleRate, 20000.0, 0.7);
    clearHistory();
}

template <typename T>
void slewRateLimiter<T>::clearHistory()
{
    level = {};
    highPass.clearHistory();
    lowPass.clearHistory();
}

template class slewRateLimiter<float>;
template class slewRateLimiter<double>;
