#include "app/standalone/watchedplayer.h"

void WatchedPlayer::audioDeviceAboutToStart (juce::AudioIODevice* device)
{
    devices.blocks.countAnew();
    longestBlock = std::max (1, device->getCurrentBufferSizeSamples());
    AudioProcessorPlayer::audioDeviceAboutToStart (device);
}

/** A JACK server may change its buffer at any time, and does so when an interface goes. JUCE has room only for what was
    announced, so longer blocks are played in pieces. */
void WatchedPlayer::audioDeviceIOCallbackWithContext (const float* const* inputs, int inputCount, float* const* outputs,
                                                      int outputCount, int length,
                                                      const juce::AudioIODeviceCallbackContext& context)
{
    devices.blocks.count();
    if (devices.isInterfacePulledOut())
        inputCount = 0;

    std::array<const float*, 256> ins; // no device has more channels
    std::array<float*, 256> outs;
    for (int start = 0; start < length; start += longestBlock)
    {
        const auto skip = [start] (auto* channel) { return channel + start; };
        std::transform (inputs, inputs + inputCount, ins.begin(), skip);
        std::transform (outputs, outputs + outputCount, outs.begin(), skip);
        AudioProcessorPlayer::audioDeviceIOCallbackWithContext (ins.data(), inputCount, outs.data(), outputCount,
                                                                std::min (longestBlock, length - start), context);
    }
}
