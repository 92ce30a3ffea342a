#pragma once

#include "act/spectrumfetch.h"
#include "act/storedmatch.h"
#include "common/glide.h"
#include "common/windowowner.h"
#include "engine/matching/frequencymatcher.h"
#include <juce_gui_basics/juce_gui_basics.h>

class II_circuit;

/** Makes one sound like another. It learns the tone of a source and that of a target, each while it plays or from a
    recording, and plays the correction between them once the player switches it on. */
class ToneMatcher : private juce::Timer
{
public:
    explicit ToneMatcher (II_circuit& owner);
    ~ToneMatcher() override;

    // The circuit's own part. Any thread but the audio thread.
    void declareParameters();
    void applyParameters();
    void initFromParameters();
    void parameterChanged (const juce::String& name, const juce::var& value);
    /** Void for names that are no read-outs. */
    juce::var getReadOut (const juce::String& name);
    bool hasState() const;
    void getState (juce::MemoryBlock& destination);
    void setState (const juce::MemoryBlock& source);

    // The audio thread
    /** Once for each sample, before the channels. Returns the level for them. */
    float listen (float mono)
    {
        if (recording != nullptr && recording->getProgress() < 1.0)
            recording->addSample (mono);
        return level.next();
    }
    float process (float x, int channel) { return matcher.processSample (x, channel); }

private:
    /** As "iMode" has it. */
    enum Mode
    {
        learningSource = 0,
        matching = 1,
        learningTarget = 2
    };
    using Profile = frequencymatcher::Profile;

    void setMode (int newMode, bool isForced, bool keepsTransform);
    bool canListen();
    void finishWhenComplete();
    void computeTransform();
    double getShare (const char* parameter);
    void setAmount (double newAmount);
    void setTransformEnabled (bool shouldMatch);
    bool isTransformEnabled() const { return matcher.isMatchingActive(); }
    bool hasTransform() const;
    void updateGainWhenEnabled (bool glides);
    void setLearned (Profile newProfile, bool isTarget);
    Profile getLearned (bool isTarget) const;
    Profile getListening() const;
    void loadProfile (bool isTarget);
    void saveProfile (bool isTarget);
    void chooseFile (bool isSaving, std::function<void (const juce::File&)> whenChosen);
    void nameModule (const juce::String& name);
    juce::String describe() const;
    juce::CriticalSection* getAudioLock() const;
    void timerCallback() override;

    II_circuit& circuit;
    frequencymatcher matcher{ "coract_rack" };
    StoredMatch storedMatch{ circuit };
    juce::CriticalSection modeLock; ///< comes before all others
    std::atomic<int> mode{ matching };
    std::atomic<double> amount{ 1.0 }; ///< as the player turned it last
    SpectrumFetch sourceFetch, targetFetch;
    int fetchedTransform = nextInstanceNumber();
    WindowOwner<juce::FileChooser> chooser;

    // Under the audio lock
    Profile recording;
    glide<float> level{ 1.0f };

    JUCE_DECLARE_WEAK_REFERENCEABLE (ToneMatcher)
};
