#pragma once

#include "ampmodels/recordbuilder.h"

/** Trims the output pair of a record until a tone breaks up like in its circuits, from a trace of distortion to a lot.
 */
void tunePair (const AmpSheet&, AmpNetwork&, RecordBuilder&);
