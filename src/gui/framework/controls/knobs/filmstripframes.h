#pragma once

#include "storage/simplearchive.h"

/** Draws a position from 0 to the last frame, mixed from the two frames beside it. Answers the frame from which it
    starts. */
int drawFilmstripFrame (juce::Image& destination, const Filmstrip& strip, double position, juce::Point<int> place = {});

/** True where a frame can be touched: its shadow can't. */
bool isFilmstripFrameSolidAt (const Filmstrip& strip, int frame, juce::Point<int> point);

/** Touchable pictures end where they are fainter than this. */
bool isImageSolidAt (const juce::Image& image, juce::Point<int> point);
