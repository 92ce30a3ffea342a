// Compiled for processors with AVX2 and FMA, and only called on those.
#include "dsp/fftsteps.inc"

const FftSteps fftStepsForAvx2 = stepsOfThisProcessor;
