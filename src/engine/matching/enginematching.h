#pragma once

#include "engine/core/sweptfilter.h"
#include "engine/matching/frequencymatcher.h"
#include "engine/modules/stereobuffer.h"
#include "storage/presetblocks.h"

/** One of the two places where the engine makes a sound like another: behind its input, where it gives the player's
    instrument another character, and behind the chains, for the preset as a whole. Both record what they hear to learn
    it, and have a few tone controls for the result. */
class EngineMatching
{
public:
    enum class Place
    {
        instrument,
        preset
    };

    /** `lock` is the audio lock of the engine. */
    EngineMatching (Place where, juce::CriticalSection& lock);

    // Any thread but the audio thread
    frequencymatcher& getMatcher() { return matcher; }
    bool isInstrument() const { return where == Place::instrument; }

    /** Takes ten seconds of whatever plays. With `followUp` the editor goes on with the result. */
    void startRecording (double sampleRate, bool followUp);
    /** True when it was running. */
    bool stopRecording();
    bool isRecording() const { return recording; }
    bool takeFollowUp() { return followUp.exchange (false); }

    /** How much of the correction is heard, from 0 to 1. A preset keeps it with the whole correction. */
    void setAmount (double newAmount);
    double getAmount() const { return amount; }
    /** From the profiles as they are. Nothing happens before the sample rate is known. */
    void computeMatch (double sampleRate);
    /** The next match makes the sound like this one: a profile or a recording. */
    void setTargetPath (const juce::String& path, double sampleRate);
    void setEnabled (bool shouldMatch) { matcher.setEnabled (shouldMatch, &audioLock); }
    /** The file whose sound is the target, or empty. */
    juce::String getTargetPath() const;

    /** The engine's settings for the tone controls. */
    static const std::vector<const char*>& getBands (Place where);
    /** Panels may put something in front of a band's name. */
    static juce::String getSettingName (const juce::String& name);
    /** A gain in dB, or the frequency of the low-pass. Under the audio lock. */
    void setBand (size_t band, double value);

    void prepare (double sampleRate);
    /** The tone controls start from silence, as they are set then. */
    void restart();
    void reset();

    // What a preset keeps
    juce::Uuid getRecordId() const;
    PresetBlock describe() const;
    /** Takes a while, so it is done before the correction is needed. Null for a damaged record. */
    std::shared_ptr<matchingfilter> load (const PresetBlock& block, double sampleRate) const;
    void restore (const PresetBlock& block, std::shared_ptr<matchingfilter> loaded);

    // The audio thread
    /** Takes what plays while it is recorded. `right` may be null. */
    void record (const float* left, const float* right, int count) { matcher.record (left, right, count); }
    /** Corrects the sound. */
    void process (stereobuffer& block, int count);

private:
    struct Tone;
    const std::vector<Tone>& getTones() const;

    const Place where;
    juce::CriticalSection& audioLock;
    frequencymatcher matcher;
    std::vector<SweptFilter> tones; ///< as in getTones()
    std::atomic<double> amount{ 1.0 };
    std::atomic<bool> recording{ false }, followUp{ false };
};
