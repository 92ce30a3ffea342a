#include "engine/core/audioprocessor.h"

#include "common/numbers.h"
#include "engine/core/engine.h"
#include "engine/core/missingdataeditor.h"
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
    const auto number = readFiniteNumber (text);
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
    isDataMissing = !getSharedFolder().isDirectory();

    // All processors of a process share one window for tooltips.
    static std::weak_ptr<juce::TooltipWindow> sharedTooltips;
    tooltips = sharedTooltips.lock();
    if (tooltips == nullptr && juce::MessageManager::existsAndIsCurrentThread())
        sharedTooltips = tooltips = std::make_shared<juce::TooltipWindow> (nullptr, 250);

    spiceInitialise();
    mainHolder.engine.reset (createEngine (this));

    for (int slot = 0; slot < getAutomationTypeCount(); ++slot)
        addParameter (new AudioProcessorParameterCorvane (*this, slot));
}

jAudioProcessor::~jAudioProcessor()
{
    cancelPendingUpdate();
    mainHolder.release();
}

void jAudioProcessor::prepareToPlay (double newSampleRate, int)
{
    if (prepared && newSampleRate == sampleRate)
        return;

    sampleRate = newSampleRate;
    prepared = true;
    getEngine().setSampleRate ((float) newSampleRate);
    getEngine().prepare();
}

void jAudioProcessor::releaseResources()
{
    prepared = false;
    getEngine().release();
}

void jAudioProcessor::processBlock (juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi)
{
    const juce::ScopedLock sl (getCallbackLock());
    if (!midi.isEmpty())
        getEngine().postMidi (midi);
    playEngine (getEngine(), buffer);
}

void jAudioProcessor::playEngine (jcEngine& engine, juce::AudioBuffer<float>& buffer)
{
    const juce::ScopedNoDenormals noDenormals;

    float* channels[2] = { nullptr, nullptr };
    for (int i = 0; i < std::min (buffer.getNumChannels(), 2); ++i)
        channels[i] = buffer.getWritePointer (i);

    if (channels[1] != nullptr && getTotalNumInputChannels() == 1)
        buffer.copyFrom (1, 0, buffer, 0, 0, buffer.getNumSamples()); // a mono guitar into a stereo rig
    engine.processBlock (channels, channels, buffer.getNumSamples());
}

bool jAudioProcessor::isBusesLayoutSupported (const BusesLayout& layouts) const
{
    const int inputs = layouts.getMainInputChannels(), outputs = layouts.getMainOutputChannels();
    return inputs >= 1 && outputs <= 2 && inputs <= outputs;
}

juce::AudioProcessorEditor* jAudioProcessor::createEditor()
{
    const auto located = locateSharedFolder(); // it may have come meanwhile
    if (getSharedFolder().isDirectory() && isDataMissing.exchange (false))
    {
        scanModuleCatalogue();
        handleAsyncUpdate();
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
    {
        const juce::ScopedLock sl (waitingStateLock);
        waitingState.emplace (data, (size_t) std::max (size, 0));
    }
    // The views of the old modules must be closed on the message thread, but a host that calls from another thread may
    // hold that one until this returns.
    if (getActiveEditor() != nullptr && !juce::MessageManager::existsAndIsLockedByCurrentThread())
        triggerAsyncUpdate();
    else
        handleAsyncUpdate();
}

void jAudioProcessor::handleAsyncUpdate()
{
    juce::MemoryBlock state;
    {
        const juce::ScopedLock sl (waitingStateLock);
        if (!waitingState || isDataMissing)
            return;
        state = *waitingState;
    }
    getEngine().setPresetToEngine (state);

    const juce::ScopedLock sl (waitingStateLock);
    if (waitingState == state) // no other one came meanwhile
        waitingState.reset();
}

float jAudioProcessor::getHostTempo()
{
    const auto now = juce::Time::getMillisecondCounter();
    if (now - lastTempoReadMs > 100)
    {
        lastTempoReadMs = now;
        if (auto* const host = getPlayHead())
            if (const auto position = host->getPosition())
                if (const auto tempo = position->getBpm())
                    setHostTempo (*tempo);
    }
    return hostTempo;
}

void jAudioProcessor::requestAutosave()
{
    if (autosaveBusy || hostCommandListener == nullptr)
        return;
    const juce::ScopedValueSetter<bool> busy (autosaveBusy, true);
    hostCommandListener->say ("autosave");
}
