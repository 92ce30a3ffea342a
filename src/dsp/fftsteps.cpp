/*
 * Defines the step table that fftNewSetup() uses without both AVX2 and FMA3.
 */
#include "dsp/fftsteps.inc"

const FftSteps fftStepsForAll = stepsOfThisProcessor;
