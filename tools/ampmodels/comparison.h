#pragma once

#include <algorithm>
#include <array>
#include <span>
#include <vector>

inline constexpr double comparisonRate = 48000;

/** An amplifier that can be measured. */
class Player
{
public:
    explicit Player (double r) : rate (r) {}
    virtual ~Player() = default;
    Player (const Player&) = delete;
    Player& operator= (const Player&) = delete;

    /** Plays mono samples in place, from silence. */
    virtual void play (std::span<float> samples) = 0;

    const double rate;
};

/** dB at a row of tones from 80 Hz to 8 kHz, played together at a level that doesn't distort. */
std::vector<double> measureResponse (Player&, double levelDb);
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

ToneResult playTone (Player&, double inputDb);

/** Plays a tone in steps of 3 dB until a tenth of what comes out is overtones. */
std::vector<ToneResult> measureDistortion (Player&);

/** The level at which so much distortion is reached first, with everything else there. */
ToneResult findDistortion (std::span<const ToneResult>, double distortionDb);
