#pragma once

#include "paint/canvas.h"

/** The plate of a wah or volume pedal, seen from above, from heel down (0) to toe down (1): ribbed rubber or steel with
    studs. */
void layTreadle (Canvas& canvas, Place centre, float position, bool isSteel);

/** Its frames are too large for one filmstrip, so there is one of the toe's half and one of the heel's. */
constexpr int treadleWidth = 126, treadleHalf = 104;
