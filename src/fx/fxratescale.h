#pragma once

/** How many samples a rate has for each one near 44.1 or 48 kHz. Pedals that were measured there, sample by sample, keep
    their sound at higher rates by it. */
inline int getRateScale (double sampleRate) { return sampleRate < 88200 ? 1 : sampleRate < 176400 ? 2 : 4; }
