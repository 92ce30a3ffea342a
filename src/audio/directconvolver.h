#pragma once

#include "dsp/fftbuffer.h"

/** One channel through a short impulse response, sample by sample and without any delay. */
class DirectConvolver
{
public:
    /** Takes `length` samples times `gain`. The signal runs on when the length stays the same. */
    void setImpulse (const float* impulse, int length, float gain);

    /** Silences the signal history and keeps the impulse. */
    void reset();

    int getLength() const { return length; }

    float processSample (float sample);

private:
    int length = 0;
    int paddedLength = 0; // whole groups of vectors
    int position = 0;     // of the newest sample
    FftBuffer coefficients;
    FftBuffer history; // newest first; each sample stands there twice, so that a whole window is always in one piece
};
