#pragma once

#include <algorithm>
#include <array>
#include <functional>
#include <span>
#include <vector>

/** Something that plays mono samples in place at 48 kHz. */
using Player = std::function<void (std::span<float>)>;

inline constexpr double comparisonRate = 48000;

/** dB at a row of tones from 80 Hz to 8 kHz, played together at a level that doesn't distort. */
std::vector<double> measureResponse (const Player&, double levelDb);
std::span<const double> getResponseTones();

/** What becomes of a tone of 1 kHz. */
struct ToneResult
{
    double inputDb = 0, outputDb = 0;
    double distortionDb = -100;          // all overtones together, against the tone
    std::array<double, 4> harmonicsDb{}; // the second to the fifth

    /** A harmonic far below the others isn't heard, so it may as well be softer. */
    double getHeardHarmonic (size_t i) const { return std::max ({ harmonicsDb[i], distortionDb - 20, -50.0 }); }
};

ToneResult playTone (const Player&, double inputDb);

/** Plays a tone in steps of 3 dB until a tenth of what comes out is overtones. */
std::vector<ToneResult> measureDistortion (const Player&);

/** The level at which so much distortion is reached first, with everything else there. */
ToneResult findDistortion (std::span<const ToneResult>, double distortionDb);
