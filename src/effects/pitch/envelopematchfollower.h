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
    }

    /** The gain that brings the signal's envelope to that of the reference; 0 for a silent signal. */
    double findGain (double reference, double signal)
    {
        follow (referenceEnvelope, std::abs (reference));
        follow (signalEnvelope, std::abs (signal));
        return signalEnvelope > 0.0 ? referenceEnvelope / signalEnvelope : 0.0;
    }

private:
    void follow (double& envelope, double level) const
    {
        const double kept = level > envelope ? attack : release;
        envelope = (1.0 - kept) * level + kept * envelope;
    }

    double attack = 0, release = 0;
    double referenceEnvelope = 0, signalEnvelope = 0;
};
