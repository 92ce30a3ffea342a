/*
 * Converts a profile's spectrum for a graph that polls, and remembers the change number of the
 * last one sent; a missing or incomplete profile gives an empty block, which differs from the void
 * for no news.
 */
#include "act/spectrumfetch.h"

#include "common/decibels.h"

juce::var SpectrumFetch::fetch (const frequencyprofile* profile, double sampleRate)
{
    if (profile == nullptr || !profile->isComplete())
        return juce::MemoryBlock();
    if (std::exchange (lastChange, profile->getChangeNumber()) == profile->getChangeNumber())
        return {};

    // Keeps an empty bin from becoming minus infinity.
    constexpr double silence = -192.0;
    const auto spectrum = profile->getSpectrum();
    std::vector<float> levels ((size_t) spectrum.length());
    if (profile->getSampleRate() == sampleRate)
        for (size_t i = 0; i < levels.size(); ++i)
            levels[i] = (float) std::max (silence, decibels::fromGain (spectrum[(int) i]));
    return juce::MemoryBlock (levels.data(), levels.size() * sizeof (float));
}
