#pragma once

#include "dsp/alignedbuffer.h"

/** The recording that a player sends through a real amplifier, so that it can be cloned. Five marker tones separate its
    passages: silence, where the amplifier's noise is heard, two times a short guitar part, and a demonstration. */
namespace testtone
{
constexpr double sampleRate = 48000.0;
/** The recordings have a peak of 1; a guitar has this, in volts. */
constexpr float guitarPeak = 0.125f;

/** In the order in which they stand in the recording. */
constexpr double markerHz[] = { 1100.0, 1500.0, 1900.0, 2700.0, 2300.0 };

/** Two seconds, of which the middle one sounds. */
alignedbuffer<float> makeMarkerTone (double hz);

/** What the recording holds between its markers, with a peak of 1. Empty when the templates aren't installed. */
alignedbuffer<float> loadGuitarPart (double rate);
alignedbuffer<float> loadDemo (bool forBass, double rate);
/** Which of them it was that took so many samples from one marker to the next. */
bool isDemoForBass (int length, double rate);

/** Empty when the templates aren't installed. */
alignedbuffer<float> make (bool forBass);

/** Music to be made equally loud with: somebody who plays hard, with peaks of -12 dBFS. */
alignedbuffer<float> loadLevelSong (bool forBass, double rate);
} // namespace testtone
