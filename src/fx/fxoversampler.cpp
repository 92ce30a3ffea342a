/*
 * Settles how many phases of the fast rate go with one low sample, and which gain each phase has
 * on the way up and down. The factor is halved until the fast rate fits its limit; then the gains
 * are set to plain values, which a table row replaces if it has exactly both rates.
 */
#include "fx/fxoversampler.h"

#include <algorithm>
#include <cstdint>

namespace
{
/** The gains between a low and a high rate. */
struct PhaseGains
{
    std::uint64_t low, high;
    double up[4], down[4];
};

constexpr PhaseGains measured[] = {
    { 44100, 88200, { 1.014558148, 1.008232222 }, { 0.504418753, 0.507581257 } },
    { 48000, 96000, { 1.015162514, 1.008837504 }, { 0.504418753, 0.507581257 } },
    { 88200, 176400, { 0.99759735, 0.997597362 }, { 0.498798681, 0.498798675 } },
    { 96000, 192000, { 0.99759735, 0.997597362 }, { 0.498798681, 0.498798675 } },
    { 44100,
      176400,
      { 0.983525014, 0.997204533, 1.004911398, 0.991231844 },
      { 0.247807961, 0.251227849, 0.249301133, 0.245881253 } },
    { 48000,
      192000,
      { 0.986635812, 0.994994831, 1.001404418, 0.993045442 },
      { 0.24826136, 0.250351105, 0.248748707, 0.246658953 } },
};
} // namespace

void FxOversampler::design (double sampleRate, int factor)
{
    const auto low = (std::uint64_t) std::clamp (sampleRate, 1.0, 1e9);
    const std::uint64_t limit = low % 48000 == 0 ? 192000 : 176400;
    phases = std::clamp (factor, 1, maxPhases);
    // Asked for 4 phases at 96 kHz, 384000 exceeds 192000, so 2 remain; 48 kHz keeps all 4.
    while (phases > 1 && low * (std::uint64_t) phases > limit)
        phases /= 2;
    rate = sampleRate * phases;

    // One phase matches no row, as no row has equal rates, and so keeps a gain of 1 both ways.
    std::fill_n (up, maxPhases, 1.0);
    std::fill_n (down, maxPhases, 1.0 / phases);
    for (const auto& gains : measured)
        if (gains.low == low && gains.high == low * (std::uint64_t) phases)
        {
            std::copy_n (gains.up, maxPhases, up);
            std::copy_n (gains.down, maxPhases, down);
        }
}
