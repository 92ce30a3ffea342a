#include "engine/modules/songclock.h"

#include <cmath>

void SongClock::beginBlock (const juce::AudioPlayHead* host, double tempo, double sampleRate)
{
    rate = sampleRate;
    if (const auto told = host != nullptr ? host->getPosition() : juce::nullopt; told && told->getBpm())
        position = *told;
    else
        position.setIsPlaying (true);
    position.setBpm (tempo);
}

void SongClock::advance (int samples)
{
    if (!position.getIsPlaying() || rate <= 0.0)
        return;
    const double now =
        position.getPpqPosition().orFallback (0.0) + samples * position.getBpm().orFallback (0.0) / (60.0 * rate);
    position.setTimeInSamples (position.getTimeInSamples().orFallback (0) + samples);
    position.setTimeInSeconds (position.getTimeInSeconds().orFallback (0.0) + samples / rate);
    position.setPpqPosition (now);

    const auto signature = position.getTimeSignature().orFallback (TimeSignature{});
    const double bar = 4.0 * signature.numerator / std::max (signature.denominator, 1);
    if (const double start = position.getPpqPositionOfLastBarStart().orFallback (0.0); bar > 0.0 && now >= start + bar)
        position.setPpqPositionOfLastBarStart (start + bar * std::floor ((now - start) / bar));
}

SongClock SongClock::resampled (double factor) const
{
    auto clock = *this;
    clock.rate *= factor;
    if (const auto samples = position.getTimeInSamples())
        clock.position.setTimeInSamples (std::llround ((double) *samples * factor));
    return clock;
}
