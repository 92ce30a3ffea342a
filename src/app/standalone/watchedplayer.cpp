#include "app/standalone/watchedplayer.h"

#include "common/userdoor.h"

WatchedPlayer::WatchedPlayer (juce::AudioDeviceManager& manager) : devices (manager) { startTimer (1000); }

void WatchedPlayer::audioDeviceIOCallbackWithContext (const float* const* inputs, int inputCount, float* const* outputs,
                                                      int outputCount, int length,
                                                      const juce::AudioIODeviceCallbackContext& context)
{
    ++blocks;
    AudioProcessorPlayer::audioDeviceIOCallbackWithContext (inputs, inputCount, outputs, outputCount, length, context);
}

/** Once, until it plays again or another one is chosen. */
void WatchedPlayer::timerCallback()
{
    const auto* const device = devices.getCurrentAudioDevice();
    const int now = blocks;
    if (device == nullptr || std::exchange (lastBlocks, now) != now)
        silentChecks = 0;
    else if (++silentChecks == 2)
        notifyUser ("The audio device \"" + device->getName() +
                    "\" has stopped, so nothing sounds. Connect it again or choose another one under File, \"Audio and "
                    "Midi Devices...\".");
}
