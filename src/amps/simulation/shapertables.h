#pragma once

#include "amps/simulation/ampmodelrecord.h"
#include "amps/simulation/stagecurve.h"

/** Draws the curve of a tube into free memory, shifted by the bias of the stage and silent at rest, and takes the
   memory away from what is free. */
StageCurve buildShaperTable (const WaveshaperDescriptor&, double bias, std::span<StageCurve::Line>& free);

/** A fed-back stage hears (1 - pole) x input + pole x output. The curve is stretched so that the loop as a whole
   follows the curve of the tube, whatever the sample rate has made of the pole. */
StageCurve bendForLoop (const StageCurve& curve, std::span<StageCurve::Line> memory, double pole);
