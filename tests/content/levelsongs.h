#pragma once

#include "act/testtone.h"
#include "content/signals.h"

/** Presets have to be equally loud with both: one that is right for one guitar, or bass, may leap out with another. */
inline std::vector<std::vector<float>> playLevelSongs (bool onBass, double rate)
{
    const auto clip = testtone::loadLevelSong (onBass, rate); // the program's own
    return { onBass ? playBassSong (rate) : playSong (rate), { clip.begin(), clip.end() } };
}
