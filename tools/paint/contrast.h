#pragma once

#include "paint/canvas.h"

/** How much lighter or darker letters are than what lies behind them: 1 can't be seen, 21 is black on white. Where the
    ground is uneven, its worse part counts. */
float contrastOn (const Canvas& canvas, Area ground, Rgb ink);

/** The given colour of letters if it can be read on all grounds, else the nearest lighter or darker one that can. */
juce::String readableInk (const Canvas& canvas, const std::vector<Area>& grounds, const juce::String& ink,
                          float contrast = 4.5f);
