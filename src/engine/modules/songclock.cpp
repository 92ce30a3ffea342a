/*
 * Keeps the musical position of a block: the host's when it tells a tempo, else counted on from
 * the last one. beginBlock() fills in tempo, quarter notes and bar start, which advance() then
 * reads without checking for them. resampled() gives a copy for another rate.
 */
#include "engine/modules/songclock.h"

#include <cmath>

namespace
{
using PositionInfo = juce::AudioPlayHead::PositionInfo;

/** In quarter notes. */
double getBarLength (const PositionInfo& position)
{
    const auto signature = position.getTimeSignature().orFallback (juce::AudioPlayHead::TimeSignature{});
    // 6/8 gives 4 * 6 / 8 = 3. The limits keep a zero out of the division.
    return 4.0 * std::max (signature.numerator, 1) / std::max (signature.denominator, 1);
}

/** Some hosts leave it to others. */
void countWhatIsMissing (PositionInfo& position)
{
    if (!position.getPpqPosition())
        position.setPpqPosition (position.getTimeInSeconds().orFallback (0.0) * *position.getBpm() / 60.0);
    // At 21 quarter notes in 4/4, the bar began at 4 * floor (5.25) = 20.
    if (const double bar = getBarLength (position); !position.getPpqPositionOfLastBarStart())
        position.setPpqPositionOfLastBarStart (bar * std::floor (*position.getPpqPosition() / bar));
}
} // namespace

void SongClock::beginBlock (const juce::AudioPlayHead* host, double tempo, double sampleRate)
{
    rate = sampleRate;
    if (const auto told = host != nullptr ? host->getPosition() : juce::nullopt; told && told->getBpm())
        position = *told;
    else
        position.setIsPlaying (true);
    // The caller's tempo replaces the host's, and must be there before a missing position is
    // counted from it.
    position.setBpm (tempo);
    countWhatIsMissing (position);
}

void SongClock::advance (int samples)
{
    if (!position.getIsPlaying() || rate <= 0.0)
        return;
    position.setTimeInSamples (position.getTimeInSamples().orFallback (0) + samples);
    position.setTimeInSeconds (position.getTimeInSeconds().orFallback (0.0) + samples / rate);

    const double now = *position.getPpqPosition() + samples * *position.getBpm() / (60.0 * rate);
    position.setPpqPosition (now);
    const double start = *position.getPpqPositionOfLastBarStart(), bar = getBarLength (position);
    // Skips whole bars at once: from 8, with bars of 4, a position of 17 gives 16.
    if (now >= start + bar)
        position.setPpqPositionOfLastBarStart (start + bar * std::floor ((now - start) / bar));
}

SongClock SongClock::resampled (double factor) const
{
    auto clock = *this;
    // Seconds and quarter notes don't depend on the rate, so they stay.
    clock.rate *= factor;
    if (const auto samples = position.getTimeInSamples())
        clock.position.setTimeInSamples (std::llround ((double) *samples * factor));
    return clock;
}
