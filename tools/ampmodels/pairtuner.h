#pragma once

#include "ampmodels/recordbuilder.h"

/** Plays the engine with many trims of its output pair and keeps those that distort most like the network. Returns them
   as words for the sheet. */
juce::StringPairArray tunePair (const AmpSheet&, AmpNetwork&, RecordBuilder&);
