#pragma once

#include "engine/core/audioprocessor.h"
#include "engine/core/blockclock.h"
#include "engine/core/inputpair.h"
#include "engine/core/roomequaliser.h"
#include "engine/modules/stagefade.h"

/** The processor of the standalone program. Besides the main engine it holds eight gig slots, each with a preset that
    is ready to play. In gig mode it changes between them within a moment when a program change or the gig panel says
    so. An equaliser for the room follows the slots. */
class jAudioProcessorGigEnabled final : public jAudioProcessor, private juce::Timer
{
public:
    static constexpr int slotCount = 8;

    /** What the main window is told. */
    static constexpr int requestedSlotChanged = 42;

    jAudioProcessorGigEnabled();
    ~jAudioProcessorGigEnabled() override;

    void prepareToPlay (double newSampleRate, int maximumBlockSize) override;
    void releaseResources() override;
    void processBlock (juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi) override;
    using jAudioProcessor::processBlock;
    jcEngine& getHeardEngine() const override { return *requestedHolder.load()->engine; }
    void playMainEngine() override { request (mainHolder); }

    // All of these on the message thread

    /** Until then program changes are for the main engine. It plays again when gig mode ends. */
    void setGigMode (bool isOn);

    /** Replaces all slots and the equaliser by those of a gig file. Slots whose preset is gone stay empty, and the
        player is told. False, with everything as it was, when that is no gig. */
    bool setGigFromXml (const juce::XmlElement& gig);
    std::unique_ptr<juce::XmlElement> createGigXml();

    /** The equaliser's "m_ls_freq", "m_ls_db", "m_eq0_freq", "m_eq0_db", "m_eq0_q", "m_hs_freq" and "m_hs_db", and
        "m_bIsPlayingGigSlot". */
    juce::var getGigValue (const juce::String& name);
    void setGigValue (const juce::String& name, const juce::var& value);

    /** Loads a preset into a slot. False, with the slot empty, when it can't be loaded. */
    bool loadGigSlot (int slot, const PresetIds& ids);
    void clearGigSlot (int slot);
    /** Lets a filled slot play from the next block on. */
    void selectGigSlot (int slot);

    const GigSlotEngine& getSlot (int slot) const { return slots[(size_t) slot]; }
    /** The slot that plays or is about to; -1 for the main engine. */
    int getRequestedSlot() const;
    /** -1 for an empty slot. */
    int getSlotChangeCount (int slot) const;

    /** Receives the command. */
    void setMainWindow (juce::Component* window);

private:
    void timerCallback() override;
    /** The holder plays as soon as it is ready. */
    void request (GigSlotEngine& holder);
    void emptySlot (int slot);
    /** Puts an engine into a slot that doesn't play, and returns the one that was there. */
    void exchange (int slot, GigSlotEngine& other);

    // The audio thread
    /** Returns the one that the player's feet move. */
    GigSlotEngine& changeOver();
    void playPart (float* left, float* right, int count);
    void processGigOutput (stereobuffer& block, int count);

    std::array<GigSlotEngine, slotCount> slots;
    /** Changed by blocks, or under the callback lock. What was left still fades out. */
    std::atomic<GigSlotEngine*> requestedHolder{ &mainHolder }, currentHolder{ &mainHolder }, leftHolder{ nullptr };
    BlockClock clock;
    juce::Component::SafePointer<juce::Component> windowRef;
    std::atomic<bool> isInGigMode{ false };
    std::atomic<bool> slotChangeUntold{ false }; ///< the audio thread can't post a command, so a timer looks for news

    InputPair inputs;
    StageFade fade; ///< into what plays now
    stereobuffer leftBlock;
    RoomEqualiser equaliser;
    std::array<float, 2> fadeGain{}; ///< of each channel, 0 to 1
};
