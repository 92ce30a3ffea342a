#include "engine/core/audioprocessor.h"

#include "common/numbers.h"
#include "engine/core/missingdataeditor.h"
#include "engine/jcengine/jcengine.h"
#include "engine/modules/automationtypes.h"
#include "engine/modules/modulecatalogue.h"
#include "spice/simulator/simulatorentry.h"
#include "storage/sharedfolder.h"

float AudioProcessorParameterCorvane::getValue() const { return processor.getEngine().getAutomationValue (slot); }

void AudioProcessorParameterCorvane::setValue (float newValue)
{
    if (processor.areParametersActive())
        processor.getEngine().setAutomationValue (slot, newValue);
}

float AudioProcessorParameterCorvane::getValueForText (const juce::String& text) const
{
    const auto number = readTypedNumber (text);
    return number ? (float) juce::jlimit (0.0, 1.0, *number) : getValue();
}

juce::String AudioProcessorParameterCorvane::getName (int) const { return getAutomationTypeName (slot); }

jAudioProcessor::jAudioProcessor()
    : juce::AudioProcessor (BusesProperties()
                                .withInput ("Input", juce::AudioChannelSet::stereo())
                                .withOutput ("Output", juce::AudioChannelSet::stereo()))
{
    // A host may look at its plug-ins with nobody there, or without a desktop: the editor says what is missing.
    juce::ignoreUnused (locateSharedFolder());
    isDataMissing = !isDataFolderThere (getSharedFolder());

    spiceInitialise();
    mainHolder.engine.reset (createEngine (this));

    for (int slot = 0; slot < getAutomationTypeCount(); ++slot)
        addParameter (new AudioProcessorParameterCorvane (*this, slot));
    isWhole = true;
}

jAudioProcessor::~jAudioProcessor()
{
    isWhole = false;
    cancelPendingUpdate();
    hostNews.stopTimer();
    mainHolder.release();
}

void jAudioProcessor::prepareToPlay (double newSampleRate, int maximumBlockSize)
{
    bypassed.left.grow (maximumBlockSize);
    bypassed.right.grow (maximumBlockSize);
    if (prepared && newSampleRate == sampleRate)
        return;

    sampleRate = newSampleRate;
    prepared = true;
    bypass.prepare (newSampleRate);
    getEngine().setSampleRate ((float) newSampleRate);
    getEngine().prepare();
    detour.prepare (newSampleRate);
    setLatencySamples (delay); // the host may ask before the message thread, which needn't be its own, comes to it
}

void jAudioProcessor::releaseResources()
{
    prepared = false;
    getEngine().release();
}

/** The host starts somewhere else, or anew. It may call on any thread. */
void jAudioProcessor::reset() { getEngine().requestRestart(); }

void jAudioProcessor::processBlock (juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi)
{
    playSwitched (buffer, midi, false);
}

void jAudioProcessor::processBlockBypassed (juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi)
{
    playSwitched (buffer, midi, true);
}

/** The host's bypass fades like our own switches, and what it switches off rings out unheard. */
void jAudioProcessor::playSwitched (juce::AudioBuffer<float>& buffer, const juce::MidiBuffer& midi, bool isBypassed)
{
    const juce::ScopedLock sl (getCallbackLock());
    auto& engine = getEngine();
    engine.setHostTempo (getHostTempo());

    const int channels = std::min (buffer.getNumChannels(), 2), count = buffer.getNumSamples();
    if (channels == 0 || count == 0)
        return;
    if (channels == 2 && getTotalNumInputChannels() == 1)
        buffer.copyFrom (1, 0, buffer, 0, 0, count); // a mono guitar into a stereo rig
    stereobuffer block;
    block.left.referTo (buffer.getWritePointer (0), count);
    block.right.referTo (channels == 2 ? buffer.getWritePointer (1) : nullptr, count);
    block.channelsInUse = channels;
    bypassed.left.grow (count); // for hosts that don't keep their word
    bypassed.right.grow (count);

    bool isPlayed = false;
    bypass.process (
        !isBypassed && (!isAsleep || isNonRealtime() || engine.isReadyToPlay()), block, bypassed, count,
        [&] (stereobuffer& sound)
        {
            isPlayed = true;
            sound.setChannels (channels, count);
            playEngine (engine, sound, count, midi);
        },
        [&] (stereobuffer& sound) { detour.process (sound, count); }, delay);
    if (!isPlayed) // its knobs move on
        for (const auto message : midi)
            engine.postMidi (message);
    const bool wasAsleep = std::exchange (isAsleep, !isPlayed);
    if (isAsleep && !wasAsleep)
        engine.requestRestart(); // some things never fall silent by themselves
}

void jAudioProcessor::playEngine (jcEngine& engine, stereobuffer& block, int count, const juce::MidiBuffer& midi)
{
    const juce::ScopedNoDenormals noDenormals;
    const auto channels = block.getChannels();
    engine.processBlock (channels.data(), channels.data(), count, midi);
}

bool jAudioProcessor::isBusesLayoutSupported (const BusesLayout& layouts) const
{
    const int inputs = layouts.getMainInputChannels(), outputs = layouts.getMainOutputChannels();
    return inputs >= 1 && outputs <= 2 && inputs <= outputs;
}

juce::AudioProcessorEditor* jAudioProcessor::createEditor()
{
    const auto located = locateSharedFolder(); // it may have come meanwhile
    if (isDataFolderThere (getSharedFolder()) && isDataMissing.exchange (false))
    {
        scanModuleCatalogue();
        takeWaitingState();
    }

    auto* const editor =
        located.wasOk() ? getEngine().createEditor() : new MissingDataEditor (*this, located.getErrorMessage());
    mainHolder.editorRef = editor;
    return editor;
}

void jAudioProcessor::getStateInformation (juce::MemoryBlock& destination)
{
    {
        const juce::ScopedLock sl (waitingStateLock);
        if (waitingState)
            return destination.append (waitingState->getData(), waitingState->getSize());
    }
    getEngine().getPresetFromEngine (destination);
}

void jAudioProcessor::setStateInformation (const void* data, int size)
{
    hostNews.stopTimer(); // loading may take longer than the news would wait

    // The views of the old modules must be closed on the message thread, but a host that calls from another thread may
    // hold that one until this returns.
    const bool isLeft = getActiveEditor() != nullptr && !juce::MessageManager::existsAndIsLockedByCurrentThread();
    {
        const juce::ScopedLock sl (waitingStateLock);
        waitingState.emplace (data, (size_t) std::max (size, 0));
        isStateLeft = isLeft;
    }
    if (isLeft)
        return triggerAsyncUpdate();

    takeWaitingState();
    setLatencySamples (delay);
    getEngine().dropAutomationNews(); // the host asks by itself
    isStateNew = false;
    hostNews.stopTimer();
}

/** False when there is none. */
bool jAudioProcessor::takeWaitingState()
{
    juce::MemoryBlock state;
    {
        const juce::ScopedLock sl (waitingStateLock);
        if (!waitingState || isDataMissing)
            return false;
        state = *waitingState;
    }
    getEngine().setPresetToEngine (state);

    const juce::ScopedLock sl (waitingStateLock);
    if (waitingState == state) // no other one came meanwhile
        waitingState.reset();
    return true;
}

/** The message thread tells it, as some hosts start anew then. */
void jAudioProcessor::followDelay (int samples)
{
    detour.hold (samples);
    if (delay.exchange (samples) != samples)
        triggerAsyncUpdate();
}

double jAudioProcessor::getTailLengthSeconds() const { return getEngine().getTailSeconds(); }

void jAudioProcessor::stateChanged()
{
    if (!isWhole || hostCommandListener != nullptr)
        return;
    isStateNew = true;
    triggerAsyncUpdate();
}

void jAudioProcessor::handleAsyncUpdate()
{
    setLatencySamples (delay);
    bool isHostsOwn, isLeft;
    {
        const juce::ScopedLock sl (waitingStateLock);
        isHostsOwn = waitingState.has_value();
        isLeft = std::exchange (isStateLeft, false);
    }
    if (isLeft) // else another thread is at it
        isHostsOwn = takeWaitingState();
    if (!isStateNew.exchange (false))
        return;
    getEngine().tellAutomationNews();
    if (isHostsOwn)
        hostNews.stopTimer();
    else
        hostNews.tellSoon();
}

void jAudioProcessor::HostNews::tellSoon()
{
    startTimer (250); // anew with every change; controllers send theirs in quicker succession
}

void jAudioProcessor::HostNews::timerCallback()
{
    if (processor.getActiveEditor() != nullptr && juce::ModifierKeys::currentModifiers.isAnyMouseButtonDown())
        return;
    stopTimer();
    processor.updateHostDisplay (ChangeDetails{}.withNonParameterStateChanged (true));
}

std::optional<double> jAudioProcessor::getHostTempo() const
{
    if (const auto* const host = getPlayHead())
        if (const auto position = host->getPosition())
            if (const auto tempo = position->getBpm())
                return *tempo;
    return {};
}

void jAudioProcessor::requestAutosave()
{
    auto* const program = hostCommandListener.load();
    if (autosaveBusy || program == nullptr)
        return;
    const juce::ScopedValueSetter<bool> busy (autosaveBusy, true);
    program->say ("autosave");
}
