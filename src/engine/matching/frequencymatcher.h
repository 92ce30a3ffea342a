#pragma once

#include "engine/matching/matchingfilter.h"
#include <functional>

/** Makes one sound like another: holds what is heard now (the recorded profile) and what it should sound like (the
    loaded one), and plays the correction between them.

    The filter that plays is only exchanged under the audio lock of the engine, and the old one fades into the new. The
    matcher's own lock guards the profiles; it comes after the audio lock and is never held for long. */
class frequencymatcher
{
public:
    /** The name selects the settings and the folder of the profiles. */
    explicit frequencymatcher (const juce::String& name);

    const juce::String& getName() const { return name; }

    // Profiles. Any thread but the audio thread.
    using Profile = std::shared_ptr<frequencyprofile>;

    /** An empty name is the matcher's. */
    void beginRecordedProfile (double sampleRate, double requiredSeconds, double thresholdDb,
                               const juce::String& profileName = {});
    /** The file is read by the next match. */
    void beginLoadedProfile (double sampleRate, const juce::String& path, const juce::String& profileName = {});
    void setRecordedProfile (Profile newProfile) { exchange (recorded, std::move (newProfile)); }
    void setLoadedProfile (Profile newProfile) { exchange (loaded, std::move (newProfile)); }
    void setThirdProfile (Profile newProfile) { exchange (third, std::move (newProfile)); }
    void discardLoadedProfile() { setLoadedProfile (nullptr); }
    Profile getRecordedProfile() const { return get (recorded); }
    Profile getLoadedProfile() const { return get (loaded); }
    /** For those who need one more, such as the noise of a recording. It is completed with the others. */
    Profile getThirdProfile() const { return get (third); }
    bool hasRecordedProfile() const { return getRecordedProfile() != nullptr; }
    bool hasLoadedProfile() const { return getLoadedProfile() != nullptr; }
    /** Of the recorded profile: 1 and more when it is long enough. */
    double getRecordingProgress() const;

    // The correction. Any thread but the audio thread; null for the audio lock when the caller holds it, or when
    // nothing plays.
    /** Works out the correction and plays it, while what played before goes on. Without both profiles there is none.
        An `amount` of 0 corrects nothing, 1 everything. Takes a while: call it without locks. */
    void computeMatch (double amount, double smoothing, double sampleRate, juce::CriticalSection* audioLock,
                       bool showMessages);
    /** Takes a correction from a preset, or none. */
    void installMatchingFilter (std::shared_ptr<matchingfilter> newFilter, juce::CriticalSection* audioLock);
    void discardMatchingFilter (juce::CriticalSection* audioLock) { installMatchingFilter (nullptr, audioLock); }
    std::shared_ptr<matchingfilter> getMatchingFilter() const { return get (filter); }
    void resampleMatchingFilter (double sampleRate, juce::CriticalSection* audioLock);
    /** As for computeMatch(), which needn't run again. */
    void setAmount (double amount, juce::CriticalSection* audioLock);
    void setEnabled (bool shouldMatch, juce::CriticalSection* audioLock);
    bool isEnabled() const { return enabled; }
    /** True when a correction is heard. */
    bool isMatchingActive() const { return heard; }
    /** No profiles, no correction, disabled. */
    void resetProfiles (juce::CriticalSection* audioLock);

    // The audio thread
    /** Adds to the recorded profile until that is long enough. `right` may be null. */
    void record (const float* left, const float* right, int count);
    /** One sample of channel 0 or 1 through the correction. Channel 0 comes first. */
    float processSample (float x, int channel)
    {
        followUp (channel);
        return play (x, channel);
    }
    /** The same in place. Costs nothing while there is no correction. */
    void processBlock (float* samples, int count, int channel)
    {
        followUp (channel);
        if (playing != nullptr || fadeLeft[channel] > 0)
            for (int i = 0; i < count; ++i)
                samples[i] = play (samples[i], channel);
    }

    // Files in the folder of the profiles
    /** Asks before it replaces one, so the answer may come later. With an explicit file the name isn't used. */
    void saveProfileToFile (Profile toSave, const juce::String& profileName, const juce::File& explicitFile = {},
                            std::function<void (bool wasSaved)> whenDone = {});
    /** Null, and the player hears why, when there is none or it can't be read. */
    Profile loadProfileByName (const juce::String& profileName, bool showMessages);
    bool deleteProfile (const juce::String& profileName);
    /** For the paths that presets keep. */
    static bool profileExists (const juce::String& path);

private:
    template <typename T>
    T get (const T& slot) const
    {
        const juce::ScopedLock sl (lock);
        return slot;
    }

    template <typename T>
    void exchange (T& slot, T newValue)
    {
        // The old one is freed by the caller, after the lock.
        const juce::ScopedLock sl (lock);
        slot.swap (newValue);
    }

    /** An empty file for names that are no file names. */
    juce::File getProfileFile (const juce::String& profileName) const;
    void installMatchingFilter (std::shared_ptr<matchingfilter> newFilter, juce::CriticalSection* audioLock, int match);
    void reshape (const std::function<std::shared_ptr<matchingfilter> (const matchingfilter&)>& make,
                  juce::CriticalSection* audioLock);
    std::shared_ptr<matchingfilter> updatePlaying();

    /** Begins to fade into what waits. A fade that runs comes to its end first, or a turned knob would crackle. */
    void followUp (int channel)
    {
        if (!isExchangeDue || channel != 0 || fadeLeft[0] > 0)
            return;
        isExchangeDue = false;
        leaving.swap (playing);
        playing.swap (waiting); // what left before is freed by another thread
        if (playing != nullptr)
            playing->reset();
        fadeLeft[0] = fadeLeft[1] = fadeLength;
    }
    float play (float x, int channel)
    {
        const float wet = playing != nullptr ? playing->processSample (x, channel) : x;
        int& left = fadeLeft[channel];
        if (left == 0)
            return wet;

        const float old = leaving != nullptr ? leaving->processSample (x, channel) : x;
        const float t = (float) left-- / (float) fadeLength;
        return wet + (old - wet) * t * t * (3.0f - 2.0f * t); // gently, since the new one starts from silence
    }

    const juce::String name;
    juce::CriticalSection lock;
    Profile recorded, loaded, third;
    std::shared_ptr<matchingfilter> filter;
    std::atomic<int> lastMatch{ 0 }; ///< an older one that takes longer has no say any more
    std::atomic<bool> enabled{ false }, heard{ false };

    // Under the audio lock. Null passes the signal.
    static constexpr int fadeLength = 512;
    std::shared_ptr<matchingfilter> playing, leaving, waiting;
    bool isExchangeDue = false;
    int fadeLeft[2] = { 0, 0 };
};
