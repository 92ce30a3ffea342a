/*
 * Builds the test recording from marker tones and templates, and the music for level matching.
 * make joins the passages that loadGuitarPart and loadDemo supply, each behind its marker, while
 * isDemoForBass works back from a measured length to the demonstration that was used.
 */
#include "act/testtone.h"

#include "act/cliptools.h"
#include <numbers>

namespace testtone
{
alignedbuffer<float> makeMarkerTone (double hz)
{
    constexpr int length = (int) sampleRate;
    alignedbuffer<float> marker (2 * length);
    for (int i = 0; i < length; ++i)
    {
        // Swells from 0 to 2 / 64 = 1/32 in the middle, about -30 dB, and back to 0, so the tone
        // begins and ends without a click.
        const double window = (1.0 - std::cos (2.0 * std::numbers::pi * i / (length - 1))) / 64.0;
        marker[length / 2 + i] = (float) (window * std::sin (2.0 * std::numbers::pi * hz * i / sampleRate));
    }
    return marker;
}

alignedbuffer<float> loadGuitarPart (double rate) { return cliptools::loadTemplate ("lp_both_pu_short.opus", rate); }

alignedbuffer<float> loadDemo (bool forBass, double rate)
{
    return cliptools::trimSilence (cliptools::loadTemplate (forBass ? "basstest.opus" : "dist_demo.opus", rate),
                                   (int) (0.2 * rate));
}

bool isDemoForBass (int length, double rate)
{
    constexpr double silence = 0.7; // that markers leave around what they separate
    const auto getDistance = [=] (bool forBass)
    { return std::abs (length - silence * rate - loadDemo (forBass, rate).length()); };
    // Equal distances count as the guitar.
    return getDistance (true) < getDistance (false);
}

alignedbuffer<float> loadLevelSong (bool forBass, double rate)
{
    alignedbuffer<float> song;
    if (!forBass)
        song = loadGuitarPart (rate);
    cliptools::append (song, loadDemo (forBass, rate));
    // Done after joining, so that the passages keep their proportions.
    song.normaliseToPeak (0.25f);
    return song;
}

alignedbuffer<float> make (bool forBass)
{
    const auto part = loadGuitarPart (sampleRate), demo = loadDemo (forBass, sampleRate);
    if (part.length() == 0 || demo.length() == 0)
        return {};

    const alignedbuffer<float> silence ((int) (3.0 * sampleRate));
    alignedbuffer<float> clip;
    // Runs parallel to markerHz and needs as many entries. The null at the end lets the last
    // marker close the recording.
    const alignedbuffer<float>* const passages[] = { &silence, &part, &part, &demo, nullptr };
    for (size_t i = 0; i < std::size (passages); ++i)
    {
        cliptools::append (clip, makeMarkerTone (markerHz[i]));
        if (passages[i] != nullptr)
            cliptools::append (clip, *passages[i]);
    }
    return clip;
}
} // namespace testtone
