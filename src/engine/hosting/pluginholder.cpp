#include "engine/hosting/pluginholder.h"

#include "engine/hosting/freesoon.h"
#include "engine/hosting/jknownpluginlist.h"

namespace
{
bool isMessageThread() { return juce::MessageManager::existsAndIsCurrentThread(); }
} // namespace

std::shared_ptr<PluginHolder> PluginHolder::create (News news)
{
    return { new PluginHolder (std::move (news)), [] (PluginHolder* holder)
             {
                 if (holder->plugin == nullptr)
                     delete holder;
                 else
                     freeSoon ({ holder, [] (PluginHolder* leaving) { delete leaving; } });
             } };
}

PluginHolder::~PluginHolder()
{
    if (plugin != nullptr)
        plugin->removeListener (this);
    delete editor.getComponent();
}

void PluginHolder::forgetListener()
{
    const juce::ScopedLock lock (wordLock);
    news = {};
}

// Word for the message thread

void PluginHolder::load (const juce::String& identifier)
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

void PluginHolder::load (const juce::String& identifier, const juce::MemoryBlock& savedSettings)
{
    {
        const juce::ScopedLock lock (wordLock);
        settings = savedSettings;
        askFor (identifier, false);
    }
    follow();
}

bool PluginHolder::lacks (const juce::String& identifier) const
{
    const juce::ScopedLock lock (wordLock);
    return wanted.identifier == identifier && !isCurrent;
}

void PluginHolder::askFor (const juce::String& identifier, bool isPlayersWish)
{
    wanted.identifier = identifier;
    wanted.isPlayersWish = isPlayersWish;
    wanted.isNew = true;
    isCurrent = false;
}

void PluginHolder::prepare (const Preparation& shape, bool fromSilence)
{
    if (fromSilence)
        stopPlaying();
    {
        const juce::ScopedLock lock (wordLock);
        wanted.shape = shape;
        wanted.isDue = true;
    }
    follow();
}

void PluginHolder::restart()
{
    {
        const juce::ScopedLock lock (playLock);
        if (!hasPlayed)
            return; // nothing rings in it
    }
    stopPlaying();
    {
        const juce::ScopedLock lock (wordLock);
        wanted.isDue = true;
    }
    follow();
}

/** No block plays it at the moment, and none will until the message thread has made it silent. */
void PluginHolder::stopPlaying()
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

void PluginHolder::follow()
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

void PluginHolder::catchUp()
{
    // A plug-in may ask the player something while it is loaded. He goes on working meanwhile: he may choose another
    // one, or remove the module.
    if (isFollowing)
        return;
    const auto self = shared_from_this();
    const juce::ScopedValueSetter<bool> busy (isFollowing, true);
    for (;;)
    {
        Word todo;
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
            return followDelay();
    }
}

/** A look-ahead takes its time, in samples of the plug-in. */
int PluginHolder::findDelay() const
{
    return (int) std::ceil (plugin->getLatencySamples() * prepared.rate / prepared.getPluginRate());
}

/** While the plug-in rests nothing changes: a host that stops us to hear the new delay would hear of another one, and
    never come to an end. */
void PluginHolder::followDelay()
{
    if (plugin != nullptr && prepared.rate <= 0.0f)
        return;
    const int now = plugin != nullptr ? findDelay() : 0;
    if (delay.exchange (now) == now)
        return;
    const juce::ScopedLock lock (wordLock);
    if (news.delayed)
        news.delayed();
}

void PluginHolder::load (const Word& todo)
{
    if (todo.identifier.isEmpty())
        return replace (nullptr);

    auto nextGuard = LoadGuard::begin (todo.identifier, todo.isPlayersWish);
    std::unique_ptr<juce::AudioPluginInstance> next;
    if (nextGuard->isSafe())
        next = loadPluginByIdentifier (todo.identifier, todo.shape.rate > 0.0f ? todo.shape.getPluginRate() : 44100.0);
    else
        LoadGuard::askToTryAgain (todo.identifier,
                                  [weak = weak_from_this(), identifier = todo.identifier]
                                  {
                                      if (const auto holder = weak.lock();
                                          holder != nullptr && holder->lacks (identifier))
                                          holder->load (identifier);
                                  });

    juce::MemoryBlock saved;
    {
        const juce::ScopedLock lock (wordLock);
        if (wanted.isNew)
            return; // another one was chosen meanwhile
        saved = settings;
    }
    if (next != nullptr && !saved.isEmpty())
        next->setStateInformation (saved.getData(), (int) saved.getSize());
    if (next == nullptr)
        nextGuard = nullptr;
    replace (std::move (next), std::move (nextGuard));
}

void PluginHolder::replace (std::unique_ptr<juce::AudioPluginInstance> next, std::shared_ptr<LoadGuard> nextGuard)
{
    Preparation shape;
    {
        const juce::ScopedLock lock (wordLock);
        shape = wanted.shape;
    }
    if (next != nullptr && shape.rate > 0.0f)
        prepare (*next, shape); // the last one plays on meanwhile

    takeOut();
    delete editor.getComponent();
    if (plugin != nullptr)
        plugin->removeListener (this);
    plugin.swap (next);
    guard.swap (nextGuard);
    stopTimer();
    if (plugin != nullptr)
    {
        plugin->addListener (this);
        beginTrial();
    }
    prepared = shape;
    bringIn();
    followDelay();

    {
        const juce::ScopedLock lock (wordLock);
        pluginName = plugin != nullptr ? plugin->getName() : juce::String();
        isCurrent = plugin != nullptr && !wanted.isNew;
        if (news.replaced)
            news.replaced();
    }
    if (next != nullptr)
    {
        next->releaseResources();
        struct Leaving
        {
            std::shared_ptr<LoadGuard> guard; // goes last
            std::unique_ptr<juce::AudioPluginInstance> plugin;
        };
        freeSoon (std::make_shared<Leaving> (std::move (nextGuard), std::move (next)));
    }
}

void PluginHolder::prepare (const Word& todo)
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
    {
        const bool isTrial = todo.shape.rate > 0.0f;
        if (isTrial)
            guard = LoadGuard::begin (todo.identifier, true);
        prepare (*plugin, todo.shape);
        if (isTrial)
            beginTrial();
    }
    else if (prepared.rate > 0.0f)
        plugin->reset();
    prepared = todo.shape;
    bringIn();
}

void PluginHolder::prepare (juce::AudioPluginInstance& instance, const Preparation& shape)
{
    instance.setNonRealtime (shape.isExport);
    if (shape.rate > 0.0f)
        instance.prepareToPlay (shape.getPluginRate(), shape.getSliceLength());
    else
        instance.releaseResources();
}

/** A plug-in that doesn't survive its first blocks plays them within two seconds. Nobody waits for them: in a gig slot
    it may not play all evening. The seconds don't run while the rest of the rig is prepared on this thread. */
void PluginHolder::beginTrial()
{
    trialTicks = 4;
    startTimer (500);
}

void PluginHolder::timerCallback()
{
    if (--trialTicks > 0)
        return;
    stopTimer();
    guard = nullptr;
}

/** Blocks do the fade, so this waits for them, unless none are coming. */
void PluginHolder::takeOut()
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

void PluginHolder::bringIn()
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
    player.prepare (prepared.mode, prepared.getSliceLength());
    if (dry.left.length() == 0)
        dry.allocate (4096);
    ringLength = quietSamples = (int) (3.0f * prepared.rate); // a long echo may be silent in between
    fade.prepare (prepared.rate);
    if (hasPlayed)
        fade.set (true, findDelay());
    else
        fade.jumpTo (true);
}

juce::Component* PluginHolder::createEditor()
{
    if (plugin == nullptr)
        return nullptr;
    editor = plugin->createEditorIfNeeded();
    if (editor == nullptr)
        editor = new juce::GenericAudioProcessorEditor (*plugin);
    editor->setName (plugin->getName());
    return editor;
}

void PluginHolder::tellChange()
{
    const juce::ScopedLock lock (wordLock);
    if (news.changed)
        news.changed();
}

/** Such as another preset or impulse. While nobody sees it, no player has chosen it. */
void PluginHolder::audioProcessorChanged (juce::AudioProcessor*, const ChangeDetails& details)
{
    if (details.latencyChanged)
        follow();
    if (details.nonParameterStateChanged && isMessageThread() && editor != nullptr)
        tellChange();
}

// What others may know

juce::String PluginHolder::getName() const
{
    const juce::ScopedLock lock (wordLock);
    return pluginName;
}

double PluginHolder::getTailSeconds() const
{
    const juce::ScopedLock lock (playLock);
    return playing != nullptr ? playing->getTailLengthSeconds() : 0.0;
}

juce::MemoryBlock PluginHolder::getSettings()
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

void PluginHolder::process (stereobuffer& block, int count, int channelCount, const SongClock& song, bool isExport)
{
    clock.tick();
    const juce::ScopedLock lock (playLock);
    hasPlayed = true;
    if (playing == nullptr || fade.isOff())
        return;

    // What broke in front of the plug-in goes past it: the engine notices it at the end, and the plug-in never has to
    // forget it.
    const ModuleResampler::Channels samples{ block.left.data(), channelCount == 1 ? nullptr : block.right.data() };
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
    playing->setNonRealtime (isExport); // not every host prepares its plug-ins anew for it
    player.process (*playing, samples, count, song);

    const bool isQuiet = areAll ([] (float x) { return std::abs (x) < 1e-5f; });
    quietSamples = isQuiet ? std::min (quietSamples + count, ringLength) : 0;

    if (isFading)
        fade.end (block, dry, count);
}

bool PluginHolder::isSilent() const
{
    const juce::ScopedLock lock (playLock);
    return playing == nullptr || quietSamples >= ringLength;
}
