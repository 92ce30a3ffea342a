#include "engine/hosting/pluginholder.h"

#include "common/userdoor.h"
#include "engine/hosting/jknownpluginlist.h"
#include "engine/hosting/loadguard.h"

namespace
{
bool isMessageThread() { return juce::MessageManager::existsAndIsCurrentThread(); }
} // namespace

std::shared_ptr<pluginholder> pluginholder::create (std::function<void()> whenReplaced)
{
    return { new pluginholder (std::move (whenReplaced)), [] (pluginholder* holder)
             {
                 if (holder->plugin == nullptr || isMessageThread())
                     delete holder;
                 else // when the program ends before that, it ends without it
                     juce::MessageManager::callAsync ([holder] { delete holder; });
             } };
}

pluginholder::~pluginholder() { delete editor.getComponent(); }

void pluginholder::forgetListener()
{
    const juce::ScopedLock lock (wordLock);
    whenReplaced = nullptr;
}

// Word for the message thread

void pluginholder::load (const juce::String& identifier)
{
    {
        const juce::ScopedLock lock (wordLock);
        // The settings of one that was missing wait until it is there.
        if (identifier != wanted.identifier || isCurrent)
            settings.reset();
        askFor (identifier, true);
    }
    follow();
}

void pluginholder::load (const juce::String& identifier, const juce::MemoryBlock& savedSettings)
{
    {
        const juce::ScopedLock lock (wordLock);
        settings = savedSettings;
        askFor (identifier, false);
    }
    follow();
}

void pluginholder::askFor (const juce::String& identifier, bool isPlayersWish)
{
    wanted.identifier = identifier;
    wanted.isPlayersWish = isPlayersWish;
    wanted.isNew = true;
    isCurrent = false;
}

void pluginholder::prepare (float engineRate, resamplemode mode, bool fromSilence)
{
    if (fromSilence)
        stopPlaying();
    {
        const juce::ScopedLock lock (wordLock);
        wanted.shape = { engineRate, mode };
        wanted.isDue = true;
    }
    follow();
}

void pluginholder::restart()
{
    stopPlaying();
    {
        const juce::ScopedLock lock (wordLock);
        wanted.isDue = true;
    }
    follow();
}

/** No block plays it at the moment, and none will until the message thread has made it silent. */
void pluginholder::stopPlaying()
{
    bool isRinging;
    {
        const juce::ScopedLock lock (playLock);
        playing = nullptr;
        fade.jumpTo (false);
        isRinging = std::exchange (hasPlayed, false);
        quietSamples = ringLength;
    }
    const juce::ScopedLock lock (wordLock);
    wanted.restarts = wanted.restarts || isRinging;
}

void pluginholder::follow()
{
    if (isMessageThread())
        return catchUp();
    juce::MessageManager::callAsync (
        [holder = weak_from_this()]
        {
            if (const auto alive = holder.lock())
                alive->catchUp();
        });
}

// The message thread

void pluginholder::catchUp()
{
    // A plug-in may ask the player something while it is loaded. He goes on working meanwhile: he may choose another
    // one, or remove the module.
    if (isFollowing)
        return;
    const auto self = shared_from_this();
    const juce::ScopedValueSetter<bool> busy (isFollowing, true);
    for (;;)
    {
        word todo;
        {
            const juce::ScopedLock lock (wordLock);
            todo = wanted;
            if (todo.isNew)
                wanted.isNew = false;
            else
                wanted.isDue = wanted.restarts = false;
        }
        if (todo.isNew)
            load (todo);
        else if (todo.isDue)
            prepare (todo);
        else
            return;
    }
}

void pluginholder::load (const word& todo)
{
    if (todo.identifier.isEmpty())
        return replace (nullptr);

    const loadguard guard (todo.identifier, todo.isPlayersWish);
    std::unique_ptr<juce::AudioPluginInstance> next;
    if (guard.isSafe())
        next = loadPluginByIdentifier (todo.identifier, todo.shape.rate > 0.0f ? todo.shape.getPluginRate() : 44100.0);
    else
        notifyUserLater ("Corvane", "The 3rd party plug-in with the identifier " + todo.identifier.quoted() +
                                        " took the program with it when it was loaded last, so it is left out now. To "
                                        "try it again, choose it anew: it keeps its settings.");

    juce::MemoryBlock saved;
    {
        const juce::ScopedLock lock (wordLock);
        if (wanted.isNew)
            return; // another one was chosen meanwhile
        saved = settings;
    }
    if (next != nullptr && !saved.isEmpty())
        next->setStateInformation (saved.getData(), (int) saved.getSize());
    replace (std::move (next));
}

void pluginholder::replace (std::unique_ptr<juce::AudioPluginInstance> next)
{
    preparation shape;
    {
        const juce::ScopedLock lock (wordLock);
        shape = wanted.shape;
    }
    if (next != nullptr && shape.rate > 0.0f)
        prepare (*next, shape); // the last one plays on meanwhile

    takeOut();
    delete editor.getComponent();
    plugin.swap (next);
    prepared = shape;
    bringIn();

    {
        const juce::ScopedLock lock (wordLock);
        pluginName = plugin != nullptr ? plugin->getName() : juce::String();
        isCurrent = plugin != nullptr && !wanted.isNew;
        if (whenReplaced)
            whenReplaced();
    }
    if (next != nullptr)
        next->releaseResources();
}

void pluginholder::prepare (const word& todo)
{
    if (plugin == nullptr)
    {
        prepared = todo.shape;
        return;
    }
    if (todo.shape == prepared && !todo.restarts)
        return bringIn();

    takeOut();
    if (todo.shape != prepared)
        prepare (*plugin, todo.shape);
    else if (prepared.rate > 0.0f)
        plugin->reset();
    prepared = todo.shape;
    bringIn();
}

void pluginholder::prepare (juce::AudioPluginInstance& instance, const preparation& shape)
{
    if (shape.rate > 0.0f)
        instance.prepareToPlay (shape.getPluginRate(), pluginplayer::longestSlice);
    else
        instance.releaseResources();
}

/** Blocks do the fade, so this waits for them, unless none are coming. */
void pluginholder::takeOut()
{
    {
        const juce::ScopedLock lock (playLock);
        if (playing == nullptr)
            return;
        fade.set (false);
    }
    clock.waitUntil (
        [this]
        {
            const juce::ScopedLock lock (playLock);
            return fade.isOff();
        });
    const juce::ScopedLock lock (playLock);
    playing = nullptr;
    fade.jumpTo (false);
}

void pluginholder::bringIn()
{
    {
        const juce::ScopedLock lock (wordLock);
        if (wanted.isDue)
            return; // it is to be prepared anew, and comes in then
    }
    const juce::ScopedLock lock (playLock);
    if (plugin == nullptr || prepared.rate <= 0.0f)
        return;
    playing = plugin.get();
    player.setMode (prepared.mode);
    if (dry.left.length() == 0)
        dry.allocate (4096);
    ringLength = quietSamples = (int) (3.0f * prepared.rate); // a long echo may be silent in between
    fade.prepare (prepared.rate);
    if (hasPlayed)
        fade.set (true);
    else
        fade.jumpTo (true);
}

juce::Component* pluginholder::createEditor()
{
    if (plugin == nullptr)
        return nullptr;
    editor = plugin->createEditorIfNeeded();
    if (editor == nullptr)
        editor = new juce::GenericAudioProcessorEditor (*plugin);
    editor->setName (plugin->getName());
    return editor;
}

// What others may know

juce::String pluginholder::getName() const
{
    const juce::ScopedLock lock (wordLock);
    return pluginName;
}

juce::MemoryBlock pluginholder::getSettings()
{
    const auto isAskable = [this] { return isMessageThread() && isCurrent; };
    juce::MemoryBlock told;
    {
        const juce::ScopedLock lock (wordLock);
        if (!isAskable())
            return settings;
    }
    plugin->getStateInformation (told);

    const juce::ScopedLock lock (wordLock);
    if (isAskable()) // else they are those of the next one already
        settings = told;
    return settings;
}

// The audio thread

void pluginholder::process (stereobuffer& block, int count, int channelCount)
{
    clock.tick();
    const juce::ScopedLock lock (playLock);
    hasPlayed = true;
    if (playing == nullptr || fade.isOff())
        return;

    // What broke in front of the plug-in goes past it: the engine notices it at the end, and the plug-in never has to
    // forget it.
    const moduleresampler::channels samples{ block.left.data(), channelCount == 1 ? nullptr : block.right.data() };
    const auto areAll = [&] (auto&& isSo)
    {
        return std::all_of (samples.begin(), samples.end(),
                            [&] (const float* channel)
                            { return channel == nullptr || std::all_of (channel, channel + count, isSo); });
    };
    if (!areAll ([] (float x) { return std::isfinite (x); }))
        return;

    const bool isFading = fade.isFading();
    if (isFading)
    {
        dry.left.grow (count);
        dry.right.grow (count);
        fade.begin (block, dry, count);
    }
    player.process (*playing, samples, count);

    const bool isQuiet = areAll ([] (float x) { return std::abs (x) < 1e-5f; });
    quietSamples = isQuiet ? std::min (quietSamples + count, ringLength) : 0;

    if (isFading)
        fade.end (block, dry, count);
}

bool pluginholder::isSilent() const
{
    const juce::ScopedLock lock (playLock);
    return playing == nullptr || quietSamples >= ringLength;
}
