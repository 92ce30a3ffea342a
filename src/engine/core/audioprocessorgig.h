#pragma once

#include "dsp/genfilter.h"
#include "engine/core/audioprocessor.h"
#include <array>

/** The processor of the standalone program. Besides the main engine it holds eight gig slots, each with a preset that
    is ready to play, and changes between them at once when a program change or the gig panel says so. An equaliser for
    the room follows the slots. */
class jAudioProcessorGigEnabled final : public jAudioProcessor, private juce::Timer
{
public:
    static constexpr int slotCount = 8;

    /** What the main window is told. */
    enum command
    {
        requestedSlotChanged = 42,
        preparePendingSlotNow = 43
    };

    jAudioProcessorGigEnabled();
    ~jAudioProcessorGigEnabled() override;

    void prepareToPlay (double newSampleRate, int maximumBlockSize) override;
    void releaseResources() override;
    void processBlock (juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi) override;
    using jAudioProcessor::processBlock;
    /** There is no host to ask. */
    float getHostTempo() override { return hostTempo; }

    // All of these on the message thread

    /** Replaces all slots and the equaliser by those of a gig file. Slots whose preset can't be loaded stay empty. */
    bool setGigFromXml (const juce::XmlElement& gig);
    std::unique_ptr<juce::XmlElement> createGigXml();

    /** The equaliser's "m_ls_freq", "m_ls_db", "m_eq0_freq", "m_eq0_db", "m_eq0_q", "m_hs_freq" and "m_hs_db", and
        "m_bIsPlayingGigSlot". */
    juce::var getGigValue (const juce::String& name);
    void setGigValue (const juce::String& name, const juce::var& value);

    /** Loads a preset into a slot. False, with the slot empty, when it can't be loaded. */
    bool loadGigSlot (int slot, const juce::String& bankId, const juce::String& presetId);
    void clearGigSlot (int slot);
    /** Lets a filled slot play from the next block on. */
    void selectGigSlot (int slot);
    void playMainEngine();
    /** Gets the slots that were left ready to play again, without the tails of their delays and reverbs. */
    void preparePendingSlot();

    const GigSlotEngine& getSlot (int slot) const { return slots[(size_t) slot]; }
    /** The slot that plays or is about to; -1 for the main engine. */
    int getRequestedSlot() const;
    /** -1 for an empty slot. */
    int getSlotChangeCount (int slot) const;

    /** Receives the commands. */
    void setMainWindow (juce::Component* window);

private:
    /** Keeps the player from calling processBlock() while slots change. Suspensions nest. */
    class suspension
    {
    public:
        explicit suspension (jAudioProcessorGigEnabled& p);
        ~suspension();

    private:
        jAudioProcessorGigEnabled& processor;
    };

    void timerCallback() override;
    /** The holder plays from the next block on. */
    void request (GigSlotEngine& holder);
    void emptySlot (int slot);
    void processGigOutput (float* samples, int count, int channel);

    std::array<GigSlotEngine, slotCount> slots;
    std::atomic<GigSlotEngine*> requestedHolder{ &mainHolder }, currentHolder{ &mainHolder };
    juce::Component::SafePointer<juce::Component> windowRef;

    /** The audio thread can't post a command, so a timer looks for news. */
    std::atomic<bool> slotChangeUntold{ false };
    std::atomic<juce::uint32> leftSlots{ 0 }; ///< a bit for each that isn't ready to play again
    int ticksToRetry = 0;

    std::array<genfilter<float>, 3> equaliser; ///< low shelf, peak, high shelf
    std::array<float, 2> fadeGain{};           ///< of each channel, 0 to 1

    juce::CriticalSection suspensionLock;
    int suspensionCount = 0;
};
