#pragma once

#include "dsp/alignedbuffer.h"

/** How far the waveform rises above its own loudness: 1 for a square wave, 1.5 for a sine, about 3 for a clean chord.
   An amplifier that is driven harder flattens it, and it hardly depends on what is played. 0 for silence. */
double findPeakiness (const alignedbuffer<float>& recording, double sampleRate);
