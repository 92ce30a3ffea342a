#pragma once

#include "engine/core/blockclock.h"
#include "engine/hosting/pluginplayer.h"
#include "engine/modules/stagefade.h"
#include <juce_gui_basics/juce_gui_basics.h>

/** The place of a plug-in of another maker in a module: brings it from its file to its sound, and keeps its settings
   even when it isn't installed.

    Plug-ins are made, prepared, asked for their settings and freed on the message thread alone, and no lock of the
   engine is needed for it. That thread may be busy, or wait for a lock that the caller holds: so everybody else leaves
   word and goes on. Until the plug-in has followed, the sound passes as it is. */
class pluginholder : public std::enable_shared_from_this<pluginholder>
{
public:
    /** Whoever lets go of it last, it is freed on the message thread. The callback tells of another plug-in. */
    static std::shared_ptr<pluginholder> create (std::function<void()> whenReplaced);
    /** The callback won't come any more. */
    void forgetListener();

    pluginholder (const pluginholder&) = delete;
    pluginholder& operator= (const pluginholder&) = delete;

    // Any thread
    /** Plays the plug-in of that identifier, or none. */
    void load (const juce::String& identifier);
    /** The same with settings that getSettings() gave. */
    void load (const juce::String& identifier, const juce::MemoryBlock& savedSettings);
    /** Gets the plug-in ready for the engine's rate, or with a rate of 0 lets it drop what it holds for playing. From
        silence means that no block plays it at the moment. */
    void prepare (float engineRate, resamplemode mode, bool fromSilence);
    /** Starts from silence as it is prepared. */
    void restart();
    juce::String getName() const; ///< empty without a plug-in
    /** As the plug-in tells them now, when the message thread asks; else as it told them last. */
    juce::MemoryBlock getSettings();
    pluginplayer& getPlayer() { return player; }

    // The message thread
    /** Fades from the plug-in that plays to another one, or to none. */
    void replace (std::unique_ptr<juce::AudioPluginInstance> next);
    /** Null without a plug-in. The caller owns it, but it goes before the plug-in does. */
    juce::Component* createEditor();

    // The audio thread
    void process (stereobuffer& block, int count, int channelCount);
    /** True when nothing rings in the plug-in any more. */
    bool isSilent() const;

private:
    /** For what the plug-in is prepared. */
    struct preparation
    {
        bool operator== (const preparation&) const = default;
        double getPluginRate() const { return moduleresampler::getInternalRate (rate, mode); }

        float rate = 0.0f;
        resamplemode mode = resamplemode::none;
    };

    struct word
    {
        juce::String identifier;
        bool isPlayersWish = false; ///< and not a preset's
        preparation shape;
        bool isNew = false;    ///< another plug-in
        bool isDue = false;    ///< another preparation
        bool restarts = false; ///< from silence
    };

    explicit pluginholder (std::function<void()> callback) : whenReplaced (std::move (callback)) {}
    ~pluginholder();

    void askFor (const juce::String& identifier, bool isPlayersWish);
    void follow();
    void catchUp();
    void load (const word& todo);
    void prepare (const word& todo);
    static void prepare (juce::AudioPluginInstance& instance, const preparation& shape);
    void takeOut();
    void bringIn();
    void stopPlaying();

    // What was asked for, and what others may know
    mutable juce::CriticalSection wordLock;
    word wanted;
    bool isCurrent = false; ///< what was asked for last is there
    juce::String pluginName;
    juce::MemoryBlock settings;
    std::function<void()> whenReplaced;

    // The message thread's own
    std::unique_ptr<juce::AudioPluginInstance> plugin;
    preparation prepared;
    juce::Component::SafePointer<juce::Component> editor;
    bool isFollowing = false;

    /** Held for a block, and by others for a moment. The last lock of all. */
    mutable juce::CriticalSection playLock;
    juce::AudioPluginInstance* playing = nullptr; ///< null while the sound passes as it is
    stagefade fade;
    stereobuffer dry;
    pluginplayer player;
    bool hasPlayed = false; ///< since it started from silence
    int quietSamples = 0, ringLength = 0;
    blockclock clock;
};
