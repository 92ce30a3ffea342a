#pragma once

#include "dsp/genfilter.h"

#include <array>
#include <cmath>

/** An op-amp can't swing its output faster than its slew rate, which is what makes an old one crunch. Small moves are
    followed almost exactly, large ones take their time. */
template <typename T>
class slewRateLimiter
{
public:
    slewRateLimiter() { configure (-1.0, -1.0, true); }

    /** Takes a slew rate in volts per second; 0 or less means none. With keepIfSet a limiter that knows its sample rate
        stays as it is. The same settings again change nothing, so a running stage doesn't click. */
    void configure (double newSampleRate, double newSlewRate, bool keepIfSet);

    T processSample (T v, int channel)
    {
        auto& now = level[size_t (channel)];
        now += k * std::atan ((v - now) * inverseK);
        return T (lowPass.processSample (highPass.onePoleStep (now, channel), channel));
    }

    void clearHistory();

    bool isActive() const { return active; }
    double getSlewRate() const { return slewRate; }
    double getSampleRate() const { return sampleRate; }

private:
    double sampleRate = -2.0, slewRate = -1.0;
    bool active = false;
    T k = 1, inverseK = 1; // k = 2/pi of the largest step per sample, so that atan can never exceed that step
    std::array<T, 2> level{};
    genfilter<double> highPass, lowPass; // the coupling and the bandwidth that come with an op-amp
};

extern template class slewRateLimiter<float>;
extern template class slewRateLimiter<double>;
