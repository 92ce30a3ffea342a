/*
 * Multiplies the samples by an envelope that rises when the filtered input moves fast and
 * otherwise decays to a floor. The knob sets threshold, floor, decay and filters together in
 * configureNoiseGate. Each channel has its own follower, so blocks of one channel must come in
 * order.
 */
#include "engine/core/enginenoisegate.h"

#include "common/decibels.h"
#include "dsp/breakpoints.h"
#include <algorithm>

void EngineNoiseGate::configureNoiseGate (double a, double sampleRate)
{
    enabled = sampleRate > 0.0 && a >= 0.005;
    if (!enabled) // it fades out as it is
        return;

    static constexpr Breakpoint closedDb[] = {
        { 1.0, -80.0 }, { 0.44, -24.0 }, { 0.24, -12.0 }, { 0.045, -6.0 }, { 0.0, 0.0 }
    };
    // Runs from about -156 dB at the lowest active setting to -92 dB at 1.
    threshold = (float) decibels::toGain ((1.0 - a) * -64.0 - 92.0);
    floor = decibels::toGain (interpolateBreakpoints (closedDb, a));
    decay = std::pow (0.5, (2.0 * a + 1.0) * 15.0 / sampleRate); // halves 15 to 45 times a second

    detectorShelf.setLowShelf (sampleRate, 200.0, 24.0, 0.5);
    detectorShelf.outputGainDb = -16.0 * a;
    detectorShelf.updateCoefficients();
    detectorLowPass.setLowPass (sampleRate, 2000.0, 0.5);
}

void EngineNoiseGate::reset()
{
    followers = {};
    shownGain = 1.0f;
}

void EngineNoiseGate::process (float* samples, int count, int channel)
{
    if (samples == nullptr)
        return;

    // These are copies, hence the write-back after the loop.
    auto [envelope, previous] = followers[(size_t) channel];
    for (int i = 0; i < count; ++i)
    {
        const float y = detectorLowPass.onePoleStep (detectorShelf.onePoleStep (samples[i], channel), channel);
        const float movement = std::abs (y - previous) - threshold;
        previous = y;
        // Only the excess over the threshold is added, so opening takes several samples unless the
        // movement is large.
        envelope = std::clamp (decay * envelope + std::max (movement, 0.0f), floor, 1.0);
        samples[i] *= (float) envelope;
    }
    followers[(size_t) channel] = { envelope, previous };

    if (channel == 0)
        shownGain = (float) envelope;
}
