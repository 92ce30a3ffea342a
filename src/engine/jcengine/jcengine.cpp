#include "engine/jcengine/jcengine.h"

#include "common/userdoor.h"
#include "engine/core/audioprocessor.h"
#include "engine/core/engineeditor.h"
#include "engine/core/optionstore.h"
#include "engine/core/registration.h"
#include "engine/core/signalpath.h"
#include "engine/modules/modulecatalogue.h"

jcEngine* createEngine (jAudioProcessor* owner) { return new jcEngine (owner); }
void deleteEngine (jcEngine* engine) { delete engine; }

jcEngine::jcEngine (jAudioProcessor* processor)
    : owner (processor), path (std::make_unique<SignalPath> (chains, locks.audio))
{
    registerAllCircuitTypes();
    scanModuleCatalogue();
    readOptionsFile();

    resetPresetParameters();

    samplePump.startThread();
    paramThread.startThread();
}

jcEngine::~jcEngine()
{
    // The threads need the locks to come to an end, so nothing is locked here until they have. None is killed: it could
    // take the lock of the circuit simulator with it, which all engines share.
    closing = true;
    paramThread.signalThreadShouldExit();
    paramThread.wakeUp();
    samplePump.signalThreadShouldExit();
    paramThread.stopThread (-1);
    samplePump.stopThread (-1);

    clearChains();
}

static OptoSettings readCompression (const EngineSettings& settings)
{
    return { settings.get ("compression_threshold"), settings.get ("compression_gain_db"),
             settings.get ("compression_amount"), settings.get ("compression_bass_hz"),
             settings.get ("compression_attack_ms") };
}

void jcEngine::prepare()
{
    const double rate = sampleRate;
    if (rate <= 0.0)
        return;

    {
        const EngineOperation operation (locks);
        path->prepare (rate, readCompression (settings));
        chains.forEachModule ([] (jcModule& module) { module.reprepare(); });
        propagateModuleMeta (nullptr); // an amplifier feels its loudspeaker from the first note on
        chains.prepare();
        applyAllSettings();
        hasPlayed = isRestartWanted = false;
        if (owner != nullptr)
            movesBeforeExport = owner->board.getMoveCount();
    }
    waitForPlugins();
    alignChains(); // they know their delay now
}

/** What was left to the message thread for them is done then. */
void jcEngine::waitForPlugins() const
{
    if (hasPlugins())
        runOnMessageThread ([] {});
}

void jcEngine::requestRestart()
{
    isRestartWanted = true;
    if (juce::MessageManager::existsAndIsCurrentThread())
        restart(); // plug-ins of other makers need this thread for it
    else
        paramThread.wakeUp();
}

void jcEngine::restartWhenWanted()
{
    if (isRestartWanted)
        restart();
}

void jcEngine::restart()
{
    // In a host the sound passes a plug-in until it has followed. A gig slot that was left has time.
    const bool waits = hasPlayed && (isExport() || !isPluginInstance());
    {
        const juce::ScopedLock analysis (locks.analysis);
        if (!isRestartWanted)
            return; // it was prepared meanwhile
        const EngineOperation operation (locks);
        path->prepare (sampleRate, readCompression (settings));
        chains.forEachModule ([] (jcModule& module) { module.restart(); });
        chains.prepare();
        hasPlayed = false;
        isRestartWanted = waits;
    }
    if (!waits)
        return;
    waitForPlugins();
    isRestartWanted = false;
}

void jcEngine::release()
{
    const EngineOperation operation (locks);
    chains.forEachModule ([] (jcModule& module) { module.release(); });
}

void jcEngine::processBlock (const float* const* inputs, float* const* outputs, int count, const juce::MidiBuffer& midi)
{
    cpuLoad.blockBegins (count / sampleRate);
    clock.tick();
    const bool waitsForOthers = isExport();
    paramThread.setInStep (waitsForOthers);
    song.beginBlock (owner != nullptr ? owner->getPlayHead() : nullptr, tempo, sampleRate);

    // Pieces of the same length, since some of what plays looks at a piece as a whole: a module that rests wakes at the
    // beginning of the one that holds a sound. A block that ends within a piece cuts it, as its sound has to leave.
    auto message = midi.begin();
    for (int offset = 0; offset < count;)
    {
        if (!hasPlayed)
            pieceStart = 0;
        const int length = std::min (count - offset, pieceLength - pieceStart);
        const auto isDue = [&] (const juce::MidiMessageMetadata& m)
        { return !waitsForOthers || offset + length == count || m.samplePosition < offset + length; };
        for (; message != midi.end() && isDue (*message); ++message)
            postMidi (*message);
        if (waitsForOthers)
            finishChanges();

        const auto at = [offset] (auto* channel) { return channel != nullptr ? channel + offset : nullptr; };
        const float* const input[] = { at (inputs[0]), at (inputs[1]) };
        float* const output[] = { at (outputs[0]), at (outputs[1]) };
        playPiece (input, output, length, waitsForOthers);
        song.advance (length);
        playedTime = playedTime + 1000.0 * length / sampleRate;
        pieceStart = (pieceStart + length) % pieceLength;
        offset += length;
    }
    cpuLoad.blockEnds();
}

/** What an export hears next is as the host and the player want it by then. */
void jcEngine::finishChanges()
{
    const bool startsAnew = !hasPlayed || isRestartWanted;
    paramThread.finish();
    if (!startsAnew)
        return;
    requestRestart(); // knobs that moved before the first sound don't glide into it
    paramThread.finish();
}

void jcEngine::playPiece (const float* const* inputs, float* const* outputs, int count, bool waitsForOthers)
{
    for (;; juce::Thread::sleep (1))
    {
        const juce::ScopedLock busy (locks.busy);
        if (locks.silenced || isRestartWanted)
        {
            if (waitsForOthers && locks.silenced)
                continue;
            return path->processGap (outputs, count);
        }

        const juce::ScopedLock audio (locks.audio);
        if (std::exchange (locks.interrupted, false))
            path->cut();
        if (!hasPlayed.exchange (true))
            path->settle();
        path->process (inputs, outputs, count);
        if (path->takeNews())
            paramThread.wakeUp();
        return;
    }
}

void jcEngine::alignChains()
{
    const juce::ScopedLock chainsLock (locks.chains);
    const int delays[] = { chains.alignBranches (0), chains.alignBranches (1) };
    int heard = delays[chains.isChainUsed (1) ? 1 : 0];
    if (chains.areBothChainsUsed())
    {
        heard = std::max (delays[0], delays[1]);
        for (const int chain : { 0, 1 })
            path->mixer.hold (chain, heard - delays[chain]);
    }
    path->delay = heard;
    if (isPluginInstance())
        owner->followDelay (heard);
}

double jcEngine::getTailSeconds() const
{
    double seconds = 0;
    const juce::ScopedLock chainsLock (locks.chains);
    chains.forEachModule ([&] (const jcModule& module) { seconds = std::max (seconds, module.getTailSeconds()); });
    return seconds;
}

int jcEngine::getBlockLength() const
{
    const int hosts = owner != nullptr ? owner->getBlockSize() : 0; // 0 before it has said
    return hosts > 0 ? std::min (hosts, pieceLength) : pieceLength;
}

bool jcEngine::isAudioStreaming() const { return owner != nullptr && owner->isPrepared(); }

bool jcEngine::isExport() const { return owner != nullptr && owner->isNonRealtime(); }

void jcEngine::setHostTempo (std::optional<double> beatsPerMinute)
{
    followsHost = beatsPerMinute.has_value();
    if (beatsPerMinute)
        setTempo (*beatsPerMinute);
}

/** Hosts that stand still may say 0: such a tempo changes nothing. */
void jcEngine::setTempo (double beatsPerMinute)
{
    const auto newTempo = (float) beatsPerMinute;
    if (!(newTempo >= 1.0f && newTempo <= 1000.0f) || tempo.exchange (newTempo) == newTempo)
        return;
    isTempoNew = true;
    paramThread.wakeUp();
}

bool jcEngine::getQualityModeIgnoreSR() const { return ::getQualityModeIgnoreSR(); }

void jcEngine::setStreamingRouting (int mode)
{
    path->routingMode = mode;
    if (owner != nullptr && (mode == SignalPath::mute || mode == SignalPath::normal))
        owner->setFadingOut (mode == SignalPath::mute);
}

void jcEngine::setPresetModified (bool isModified)
{
    ++changeCount;
    presetModified = isModified;
    if (owner != nullptr)
        owner->stateChanged();
}

// MIDI

void jcEngine::postMidi (const juce::MidiMessageMetadata& message)
{
    if (owner == nullptr)
        return;
    const bool isAgain = owner->board.hear (message);
    const auto moves = owner->board.getMoveCount();
    if (!isExport())
        movesBeforeExport = moves;
    if (midiLearner.isOn())
        return midiLearner.hear (message, isAgain);

    const int kind = message.numBytes > 0 ? message.data[0] & 0xf0 : 0;
    const bool isFoot = !isPluginInstance(); // a host only repeats where its controllers stand
    if (kind == 0x80 || kind == 0x90 || kind == 0xb0 || kind == 0xc0 || kind == 0xe0)
        paramThread.postMidi (message, moves, isAgain && isFoot);
}

void jcEngine::setMidiLearn (bool shouldLearn)
{
    if (owner == nullptr)
        return;
    if (shouldLearn)
        return midiLearner.start (owner->board);
    midiLearner.stop();
    followPedals();
}

juce::String jcEngine::explainMissingMidi() const
{
    auto* const program = owner != nullptr ? owner->hostCommandListener.load() : nullptr;
    return program != nullptr ? program->ask ("missingMidi").toString() : juce::String();
}

void jcEngine::deliverMidi (const PlayedMidi& played)
{
    if (played.message.isProgramChange())
        return loadPresetFromCurrentBank (played.message.getProgramChangeNumber());

    takePedals(); // they stood there before
    const juce::ScopedLock analysis (locks.analysis);
    const bool isOvertaken = played.moves <= movesFollowed;
    movesFollowed = std::max (movesFollowed, played.moves);
    bool isUsed = false;
    for (auto* module : chains.getModules()) // also those that are switched off: they may play again any moment
        isUsed |= module->handleMidi (played.message, played.isAgain, isOvertaken);
    if (isUsed && owner != nullptr)
        owner->stateChanged();
}

void jcEngine::followPedals()
{
    ++pedalsAsked;
    paramThread.wakeUp();
}

void jcEngine::takePedals()
{
    const auto asked = pedalsAsked.load();
    if (asked == pedalsTaken)
        return;
    const juce::ScopedLock analysis (locks.analysis);
    for (const auto pedals = fetchPedals (movesFollowed); auto* module : chains.getModules())
        module->followPedals (pedals, isHeard());
    pedalsTaken = asked;
}

/** Where those stand that have moved after this count of the board's moves, for knobs that follow them now. An export
    sounds the same wherever the player's stand: there, only those count that the song has moved. */
std::vector<juce::MidiMessage> jcEngine::fetchPedals (juce::uint32 after)
{
    if (owner == nullptr)
        return {};
    movesFollowed = owner->board.getMoveCount();
    return owner->board.getPedals (isExport() ? std::max (after, movesBeforeExport.load()) : after);
}

// Host automation

bool jcEngine::isPluginInstance() const { return owner != nullptr && owner->hostCommandListener == nullptr; }

void jcEngine::setAutomationValue (int slot, float value)
{
    if (automation.setValue (slot, value))
        paramThread.wakeUp();
}

void jcEngine::requestAutomationRefresh()
{
    isAutomationStale = true;
    paramThread.wakeUp();
}

// The parameter thread's work

void jcEngine::requestSwitchNews()
{
    hasSwitchNews = true;
    paramThread.wakeUp();
}

void jcEngine::deliverPendingChanges()
{
    takePedals();
    if (hasSwitchNews.exchange (false))
    {
        const juce::ScopedLock analysis (locks.analysis);
        chains.forEachModule ([] (jcModule& module) { module.deliverSwitchNews(); });
    }

    if (isTempoNew.exchange (false))
    {
        const juce::ScopedLock analysis (locks.analysis);
        chains.forEachModule ([newTempo = tempo.load()] (jcModule& module) { module.setTempo (newTempo); });
    }

    if (path->takeStoppedModules())
        chains.renewStoppedModules();
    path->audition.removeFinished();
    recoverSound();
    for (auto* trim : { &path->inputTrim, &path->outputTrim })
    {
        const juce::ScopedLock analysis (locks.analysis); // a preset that is loaded has levels of its own
        if (trim->takeLearned())
        {
            settings.set (trim == &path->inputTrim ? "inputadjustdb" : "outputadjustdb", trim->getDb());
            setPresetModified (true);
        }
    }

    if (isExport())
        automation.deliver (!hasPlayed);
    else if (automation.deliverInSteps (!hasPlayed))
        paramThread.wakeUpIn (HostAutomation::stepMs);
    alignChains(); // the host may have switched a look-ahead
    if (isAutomationStale.exchange (false))
        automation.refresh();
    if (isMoreMissing.exchange (false))
        tellWhatIsMissing();
}

/** Modules start anew by themselves. A filter behind them that ran into infinity stays there until everything does. */
void jcEngine::recoverSound()
{
    const auto now = juce::Time::getMillisecondCounter();
    if (path->isBroken && now - lastRecoveryMs > 2000) // the player needs time to remove what keeps breaking it
    {
        lastRecoveryMs = now;
        requestRestart();
    }
}

void jcEngine::postModuleMessage (jcModule& module, const juce::String& name, const juce::var& value, bool refreshView)
{
    paramThread.postMessage (&module, name, value, refreshView);
}

juce::var jcEngine::findQueuedValue (const jcModule& module, const juce::String& name) const
{
    return paramThread.findQueuedValue (&module, name);
}

std::vector<std::pair<juce::String, juce::var>> jcEngine::getQueuedValues (const jcModule& module) const
{
    return paramThread.getQueuedValues (module);
}

juce::var jcEngine::getDeliveringValue (const jcModule& module, const juce::String& name) const
{
    return paramThread.getDeliveringValue (&module, name);
}

void jcEngine::deliverThreadMessage (jcModule& module, const juce::String& name, const juce::var& value,
                                     bool refreshView)
{
    if (!containsModule (&module)) // it was made, but found no place
        return;

    if (name.equalsIgnoreCase ("modulemetachanged"))
        propagateModuleMeta (&module);
    else if (name.equalsIgnoreCase ("modulemetarequest"))
        propagateModuleMeta (nullptr);
    else
        module.setParameterOnAllCircuits (name, value, refreshView);
}

// Modules that play by themselves

void jcEngine::startFreeRunning (jcModule* module) { samplePump.add (module); }
void jcEngine::stopFreeRunning (jcModule* module) { samplePump.remove (module); }

void jcEngine::setSoloModule (jcModule* module)
{
    path->audition.stop();
    const juce::ScopedLock audio (locks.audio); // until the block that plays now has ended
    path->soloModule = module;
}

// The editor and the program around

namespace
{
EngineEditorCreator createEngineEditor;
}

void setEngineEditorCreator (EngineEditorCreator creator) { createEngineEditor = std::move (creator); }

juce::AudioProcessorEditor* jcEngine::createEditor()
{
    if (editor == nullptr && owner != nullptr)
    {
        editor =
            createEngineEditor ? createEngineEditor (*this, *owner) : new juce::GenericAudioProcessorEditor (*owner);
        refreshChainViewIfShown();
    }
    return editor;
}

EngineEditor* jcEngine::getEditor() { return dynamic_cast<EngineEditor*> (editor.getComponent()); }

void jcEngine::refreshChainViewIfShown (int chain, int subChain)
{
    withEditor (
        [chain, subChain] (EngineEditor& view)
        {
            if (subChain < 0 || view.isCurrentView (chain, subChain))
                view.layoutChainView();
        });
}

/** Now on the message thread, soon from any other. Without an editor nothing happens. */
void jcEngine::withEditor (std::function<void (EngineEditor&)> action)
{
    if (editor == nullptr)
        return;

    const auto act = [component = editor, action]
    {
        if (auto* const view = dynamic_cast<EngineEditor*> (component.getComponent()))
            action (*view);
    };
    if (juce::MessageManager::existsAndIsLockedByCurrentThread())
        act();
    else
        juce::MessageManager::callAsync (act);
}

void jcEngine::showNotification (const juce::String& text)
{
    if (getEditor() == nullptr)
        return notifyUser (text);

    juce::MessageManager::callAsync (
        [component = editor, text]
        {
            auto* const view = dynamic_cast<EngineEditor*> (component.getComponent());
            if (view != nullptr && component->isShowing())
                view->showNotification (text);
            else
                notifyUser (text);
        });
}

void jcEngine::reportMissing (const juce::String& what)
{
    {
        const juce::ScopedLock sl (textLock);
        if (!missing.addIfNotAlreadyThere (what))
            return;
        untoldMissing.add (what);
    }
    isMoreMissing = true;
    paramThread.wakeUp();
}

void jcEngine::tellWhatIsMissing()
{
    const juce::ScopedLock analysis (locks.analysis); // a preset that is being loaded may miss more
    juce::StringArray untold;
    {
        const juce::ScopedLock sl (textLock);
        untold.swapWith (untoldMissing);
    }
    if (!untold.isEmpty())
        showNotification ("This preset plays without what is missing here:\n\n" + untold.joinIntoString ("\n") +
                          "\n\nIt still remembers the names.");
}

void jcEngine::requestAudioMidiSettings()
{
    if (auto* const program = owner != nullptr ? owner->hostCommandListener.load() : nullptr)
        program->say ("audioMidiSettings");
}

jcEngine& jcEngine::getHeardEngine() { return owner != nullptr ? owner->getHeardEngine() : *this; }

void jcEngine::playInsteadOfSlots()
{
    if (owner != nullptr)
        owner->playMainEngine();
}

void jcEngine::setTunerActive (bool shouldListen) { path->tuner.setActive (shouldListen); }

void jcEngine::listen (const float* const* inputs, int count)
{
    if (const juce::ScopedTryLock audio (locks.audio); audio.isLocked())
        path->listen (inputs, count);
}

void jcEngine::requestToggleGigMode()
{
    if (auto* const program = owner != nullptr ? owner->hostCommandListener.load() : nullptr)
        program->say ("toggle_gigmode");
}
