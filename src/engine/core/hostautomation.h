#pragma once

#include "engine/core/modulechains.h"
#include <juce_audio_processors/juce_audio_processors.h>

class jAudioProcessor;

/** The slots through which a host turns the knobs of a rig. Which knob a slot turns is up to the modules that play. */
class HostAutomation
{
public:
    /** The processor may be null: then nobody is told of anything. */
    HostAutomation (jAudioProcessor* processor, const ModuleChains& rig, EngineLocks& engineLocks)
        : owner (processor), chains (rig), locks (engineLocks)
    {
    }

    // The player's hand on a control, as the host hears of it. The slots come from presets and may not exist.
    void beginGesture (int slot);
    void valueChanged (int slot, float value);
    void endGesture (int slot);

    // The host. Any thread, also the audio thread.
    /** The last value that anybody saw. */
    float getValue (int slot) const { return slots[(size_t) slot].shown; }
    /** The modules follow with the next deliver(). False while the player holds the control. */
    bool setValue (int slot, float value);

    // Any thread but the audio thread
    /** Hands the modules what waits for them. They take the slightest change while nothing has played yet: where a song
        starts doesn't depend on where the last one ended. */
    void deliver (bool isBeforeSound);
    /** The same while the player listens: a knob that moves slowly does so in steps, which sound as smooth and cost a
        sixth. True when one waits for its next step. */
    bool deliverInSteps (bool isBeforeSound);
    static constexpr int stepMs = 30;
    /** Forgets what waits. */
    void drop();
    /** Asks the modules what the slots stand at. */
    void refresh();

    // What refresh() found, for the host
    void tellNews(); ///< message thread
    void dropNews();

private:
    struct AutomationSlot
    {
        std::atomic<float> shown{ 0.0f }, wanted{ 0.0f };
        std::atomic<juce::uint32> written{ 0 }, delivered{ 0 }; ///< changes of `wanted`
        std::atomic<bool> gestureOpen{ false }, isNews{ false };
        std::atomic<float> lastStep{ 0.0f };          ///< what was delivered
        std::atomic<juce::uint32> lastStepTime{ 0 }; ///< and when

        bool isWaiting() const { return written != delivered; }
        bool isNextStepDue() const;
    };

    juce::AudioProcessorParameter* findHostParameter (int slot) const;
    void deliverSlot (int slot, bool isBeforeSound);
    float askModules (int slot) const;

    jAudioProcessor* const owner;
    const ModuleChains& chains;
    EngineLocks& locks;

    std::array<AutomationSlot, 128> slots;
};
