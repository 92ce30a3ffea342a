#pragma once

#include "ampmodels/ampsheet.h"
#include "ampmodels/network.h"

/** Sets the last filter of a record so that it sounds like its circuits over the travel of all knobs. It makes up for
    what no filter in front can do: the output transformer, and what gain knobs do to the tone. */
void fitOutputFilter (const AmpSheet&, AmpNetwork&);
