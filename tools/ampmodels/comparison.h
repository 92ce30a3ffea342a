#pragma once

#include <array>
#include <functional>
#include <span>
#include <vector>

/** Something that plays mono samples in place at 48 kHz. */
using Player = std::function<void (std::span<float>)>;

inline constexpr double comparisonRate = 48000;

/** dB at a row of tones from 80 Hz to 8 kHz, too soft to distort. */
std::vector<double> measureResponse (const Player&);
std::span<const double> getResponseTones();

/** How a tone distorts that grows until a tenth of what comes out is overtones. */
struct Distortion
{
    struct Point
    {
        double inputDb = 0;                  // where so much distortion is reached
        std::array<double, 4> harmonicsDb{}; // the second to the fifth, against the tone
        double outputDb = 0;
    };
    Point onePercent, tenPercent;
};

Distortion measureDistortion (const Player&, double fromDb = -70);
