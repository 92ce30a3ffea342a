#pragma once

#include "common/numbers.h"

#include <cmath>

/** Follows the envelopes of two signals, to give the one the dynamics of the other. In each attack or release time an
    envelope closes half of its distance to the signal. */
class envelopeMatchFollower
{
public:
    void prepare (double attackMs, double releaseMs, double sampleRate)
    {
        const auto coefficient = [sampleRate] (double ms) { return std::exp2 (-1000.0 / (ms * sampleRate)); };
        attack = coefficient (withinLimits (attackMs, 0.001, 1000.0));
        release = coefficient (withinLimits (releaseMs, 0.1, 10000.0));
        referenceEnvelope = signalEnvelope = 0.0;
        referencePeak = signalPeak = 0.0;
    }

    /** The signal with the envelope of the reference. */
    double match (double reference, double signal)
    {
        follow (referenceEnvelope, std::abs (reference));
        follow (signalEnvelope, std::abs (signal));
        referencePeak = std::max (std::abs (reference), release * referencePeak);
        signalPeak = std::max (std::abs (signal), release * signalPeak);
        if (!(signalEnvelope > 0.0))
            return 0.0;

        // At the beginning of a note its own envelope is late, which would be a loud click. Its peaks are not.
        return signal * std::min (referenceEnvelope / signalEnvelope, 2.0 * referencePeak / signalPeak);
    }

private:
    void follow (double& envelope, double level) const
    {
        const double kept = level > envelope ? attack : release;
        envelope = (1.0 - kept) * level + kept * envelope;
    }

    double attack = 0, release = 0;
    double referenceEnvelope = 0, signalEnvelope = 0;
    double referencePeak = 0, signalPeak = 0;
};
