#pragma once

#include "dsp/alignedbuffer.h"

/** How lively a recording is: an amplifier that is driven harder evens out the dips of what is played through it. For
    recordings of the same music. */
class sectionanalysis
{
public:
    sectionanalysis (const alignedbuffer<float>& recording, double sampleRate);

    /** 0 for a recording without a sound. */
    float getMeanDipRatio() const { return meanDipRatio; }

private:
    float meanDipRatio = 0.0f;
};
