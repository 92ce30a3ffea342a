#pragma once

#include <vector>

/** What a guitar's body does to its strings, as an impulse response, and a plain sound beside it that has the air but
    no wood. */
struct AcousticBody
{
    using Response = std::vector<double>;

    Response plain, wooden; ///< equally long
};

/** Four instruments: a folk guitar, a jumbo, a small bright one, and a pickup under the saddle. */
inline constexpr int numAcousticBodies = 4;

AcousticBody makeAcousticBody (int instrument, double sampleRate);
