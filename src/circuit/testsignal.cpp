#include "circuit/testsignal.h"

#include <cmath>
#include <numbers>

void TestSignal::startSweep (double newAmplitude, int newLength, double newStartHz, double newRate)
{
    amplitude = newAmplitude;
    length = newLength;
    startHz = newStartHz;
    rate = newRate;
    buffer = {};
    enabled = amplitude > 0 && length > 0 && startHz > 0 && rate > 0;
    if (enabled)
        restartSweep();
}

void TestSignal::restartSweep()
{
    constexpr double pi = std::numbers::pi;
    phase = 0;
    counter = 0;
    increment = startHz * 2 * pi / rate;
    multiplier = std::pow (pi / increment, 1.0 / length);
}

double TestSignal::nextSweepSample()
{
    const double sample = std::sin (phase) * amplitude;
    phase += increment;
    increment *= multiplier;
    if (++counter >= length)
        restartSweep();
    return sample;
}

void TestSignal::startBuffer (std::span<const double> newBuffer, double newAmplitude)
{
    buffer = newBuffer;
    amplitude = newAmplitude;
    enabled = true;
    counter = 0;
}

double TestSignal::nextBufferSample()
{
    const auto position = static_cast<size_t> (counter++);
    return position < buffer.size() ? buffer[position] * amplitude : 0.0;
}
