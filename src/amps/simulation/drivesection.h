#pragma once

#include "amps/simulation/glidingiirfilter.h"

/** The network in front of the drive stage of a four-channel amplifier: gain pot, bright capacitor, bottom switch and
    the Miller capacitance of the tube behind them. */
class DriveSectionWithMillerRolloff : public GlidingIirFilter<4>
{
public:
    void setCoefficientRate (double newRate) { rate = newRate; }

    /** Mode 0 and 4 are the first two channels, whose switches choose one of four networks each. Mode 8 is the network
        of the others. The position of the gain pot is 0 to 1. */
    void design (double gainPosition, int mode, bool bright, bool bottom);

private:
    double rate = 44100;
};
