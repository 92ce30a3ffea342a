#pragma once

#include "circuit/filters/ratereducer.h"
#include "common/numbers.h"

/** Runs an effect near a rate that is high enough for it, whatever the rate of the circuit. */
template <typename T>
class reducedRateStage : public RateReducer<T, 2, ellipticLowPass>
{
public:
    /** Starts from silence. Answers the rate that the effect runs at. */
    double setup (double rate, double targetRate)
    {
        this->setFactor (int (withinLimits (rate / targetRate, 1.0, 128.0)));
        this->lowPass.setup (8, rate, 0.5 * std::min (rate, targetRate), 1.0, -2.0);
        return rate / this->getFactor();
    }
};
