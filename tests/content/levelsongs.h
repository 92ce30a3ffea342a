#pragma once

#include "act/testtone.h"
#include "content/signals.h"

/** What the program itself plays on a guitar, as loud as the song. */
inline std::vector<float> playClip (double rate)
{
    std::vector<float> clip;
    for (const auto& part : { testtone::loadGuitarPart (rate), testtone::loadDemo (false, rate) })
        clip.insert (clip.end(), part.begin(), part.end());
    const float peak = measurePeak (clip);
    for (auto& sample : clip)
        sample *= 0.25f / peak;
    return clip;
}

/** Presets have to be equally loud with all of these: one that is right for one guitar may leap out with another. */
inline std::vector<std::vector<float>> playLevelSongs (bool onBass, double rate)
{
    if (onBass)
        return { playBassSong (rate) };
    return { playSong (rate), playClip (rate) };
}
