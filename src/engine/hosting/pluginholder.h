#pragma once

#include "engine/core/blockclock.h"
#include "engine/hosting/loadguard.h"
#include "engine/hosting/pluginplayer.h"
#include "engine/modules/stagefade.h"
#include <juce_gui_basics/juce_gui_basics.h>

/** The place of a plug-in of another maker in a module: brings it from its file to its sound, and keeps its settings
   even when it isn't installed.

    Plug-ins are made, prepared, asked for their settings and freed on the message thread alone, and no lock of the
   engine is needed for it. That thread may be busy, or wait for a lock that the caller holds: so everybody else leaves
   word and goes on. Until the plug-in has followed, the sound passes as it is. */
class PluginHolder : public std::enable_shared_from_this<PluginHolder>,
                     private juce::AudioProcessorListener,
                     private juce::Timer
{
public:
    /** What it tells the module, on any thread. */
    struct News
    {
        std::function<void()> replaced; ///< there is another plug-in, or none
        std::function<void()> changed;  ///< the player has changed something in the plug-in's own window
        std::function<void()> delayed;  ///< it holds the sound back more or less than before
    };

    /** Whoever lets go of it last, it is freed on the message thread. */
    static std::shared_ptr<PluginHolder> create (News news);
    /** There won't be any news any more. */
    void forgetListener();

    PluginHolder (const PluginHolder&) = delete;
    PluginHolder& operator= (const PluginHolder&) = delete;

    /** For what the plug-in is prepared. */
    struct Preparation
    {
        bool operator== (const Preparation&) const = default;
        double getPluginRate() const { return ModuleResampler::getInternalRate (rate, mode); }
        /** Some plug-ins do nothing when they get less. */
        int getSliceLength() const
        {
            const double length = std::ceil (ModuleResampler::getInternalRate (blockLength, mode));
            return std::min ((int) length, PluginPlayer::longestSlice);
        }

        float rate = 0.0f; ///< of the engine
        int blockLength = 0;
        ResampleMode mode = ResampleMode::none;
        bool isExport = false;
    };

    // Any thread
    /** Plays the plug-in of that identifier, or none. */
    void load (const juce::String& identifier);
    /** The same with settings that getSettings() gave. */
    void load (const juce::String& identifier, const juce::MemoryBlock& savedSettings);
    /** Gets the plug-in ready, or with a rate of 0 lets it drop what it holds for playing. From silence means that no
        block plays it at the moment. */
    void prepare (const Preparation& shape, bool fromSilence);
    /** Starts from silence as it is prepared. */
    void restart();
    juce::String getName() const; ///< empty without a plug-in
    double getTailSeconds() const;
    int getDelaySamples() const { return delay; } ///< of the engine
    /** As the plug-in tells them now, when the message thread asks; else as it told them last. */
    juce::MemoryBlock getSettings();
    PluginPlayer& getPlayer() { return player; }

    // The message thread
    /** Fades from the plug-in that plays to another one, or to none. */
    void replace (std::unique_ptr<juce::AudioPluginInstance> next) { replace (std::move (next), nullptr); }
    /** Null without a plug-in. The caller owns it, but it goes before the plug-in does. */
    juce::Component* createEditor();

    // The audio thread
    void process (stereobuffer& block, int count, int channelCount, const SongClock& song, bool isExport);
    /** True when nothing rings in the plug-in any more. */
    bool isSilent() const;

private:
    struct Word
    {
        juce::String identifier;
        bool isPlayersWish = false; ///< and not a preset's
        Preparation shape;
        bool isNew = false;    ///< another plug-in
        bool isDue = false;    ///< another preparation
        bool restarts = false; ///< from silence
    };

    explicit PluginHolder (News toldNews) : news (std::move (toldNews)) {}
    ~PluginHolder() override;

    bool lacks (const juce::String& identifier) const;
    void askFor (const juce::String& identifier, bool isPlayersWish);
    void follow();
    void catchUp();
    void load (const Word& todo);
    void replace (std::unique_ptr<juce::AudioPluginInstance> next, std::shared_ptr<LoadGuard> nextGuard);
    void prepare (const Word& todo);
    static void prepare (juce::AudioPluginInstance& instance, const Preparation& shape);
    void takeOut();
    void bringIn();
    void stopPlaying();
    int findDelay() const;
    void followDelay();

    void beginTrial();
    void timerCallback() override;
    void tellChange();
    void audioProcessorParameterChanged (juce::AudioProcessor*, int, float) override {} // some move by themselves
    void audioProcessorParameterChangeGestureEnd (juce::AudioProcessor*, int) override { tellChange(); }
    void audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails& details) override;

    // What was asked for, and what others may know
    mutable juce::CriticalSection wordLock;
    Word wanted;
    bool isCurrent = false; ///< what was asked for last is there
    juce::String pluginName;
    juce::MemoryBlock settings;
    News news;

    // The message thread's own
    std::shared_ptr<LoadGuard> guard; ///< while it is on trial; goes after the plug-in
    int trialTicks = 0;
    std::unique_ptr<juce::AudioPluginInstance> plugin;
    Preparation prepared;
    juce::Component::SafePointer<juce::Component> editor;
    bool isFollowing = false;

    /** Held for a block, and by others for a moment. The last lock of all. */
    mutable juce::CriticalSection playLock;
    std::atomic<int> delay{ 0 };
    juce::AudioPluginInstance* playing = nullptr; ///< null while the sound passes as it is
    StageFade fade;
    stereobuffer dry;
    PluginPlayer player;
    bool hasPlayed = false; ///< since it started from silence
    int quietSamples = 0, ringLength = 0;
    BlockClock clock;
};
