// Compiled for processors with AVX2 and FMA, and only called on those.
#include "dsp/math/fftsteps.inc"

const FftSteps fftStepsForAvx2 = stepsOfThisProcessor;
