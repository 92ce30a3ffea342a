#pragma once

#include "dsp/alignedbuffer.h"

/** How lively a recording is: an amplifier that is driven harder evens out what is played through it. Recordings of the
    same music compare by their dips, any others by how much each frequency moves around its mean. */
class sectionanalysis
{
public:
    /** Only what lies below that frequency counts. */
    sectionanalysis (const alignedbuffer<float>& recording, double sampleRate, double topHz);

    /** 0 for a recording without a sound. */
    float getMeanDipRatio() const { return meanDipRatio; }
    float getMeanVariation() const { return meanVariation; }

private:
    float meanDipRatio = 0.0f, meanVariation = 0.0f;
};
