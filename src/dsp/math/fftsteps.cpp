/*
 * Gives the steps built from fftsteps.inc the name fftStepsForAll.
 */
#include "dsp/math/fftsteps.inc"

const FftSteps fftStepsForAll = stepsOfThisProcessor;
