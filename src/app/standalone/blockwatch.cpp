#include "app/standalone/blockwatch.h"

/** A sound server that has gone lets ALSA ask for sound as fast as it can, and take ever more memory. JACK may be in a
    hurry, for an export. */
BlockWatch::Pace BlockWatch::look (juce::AudioIODevice* device)
{
    const int played = blocks.exchange (0);
    const double now = juce::Time::getMillisecondCounterHiRes() / 1000, passed = now - std::exchange (lastTime, now);
    if (device == nullptr)
        return Pace::silent;

    if (const double rate = device->getCurrentSampleRate(); device->getTypeName() != "JACK" && rate > 0)
        ahead += played * device->getCurrentBufferSizeSamples() / rate - 1.02 * passed; // no two clocks are the same
    const bool isTooFast = ahead > 1;
    if (isTooFast || ahead < 0)
        ahead = 0;
    if (isTooFast)
        return Pace::tooFast;
    return played > 0 ? Pace::steady : Pace::silent;
}
