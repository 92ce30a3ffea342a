#pragma once

#include "paint/canvas.h"

/** The rubber plate of a wah or volume pedal, seen from above, from heel down (0) to toe down (1). */
void layTreadle (Canvas& canvas, Place centre, float position);

/** Its frames are too large for one filmstrip, so there is one of the toe's half and one of the heel's. */
constexpr int treadleWidth = 126, treadleHalf = 104;
