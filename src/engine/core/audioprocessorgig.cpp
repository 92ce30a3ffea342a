#include "engine/core/audioprocessorgig.h"

#include "common/numbers.h"
#include "engine/core/engine.h"

namespace
{
bool isSlotNumber (int slot) { return slot >= 0 && slot < jAudioProcessorGigEnabled::slotCount; }

/** The equaliser's values by the names under which gig files and the panel know them, in the order of the files. */
struct GigSetting
{
    const char* name;
    int band; ///< low shelf, peak, high shelf
    double genfilter<float>::*value;
};

const GigSetting gigSettings[] = {
    { "m_ls_freq", 0, &genfilter<float>::frequency },
    { "m_ls_db", 0, &genfilter<float>::gainDb },
    { "m_eq0_freq", 1, &genfilter<float>::frequency },
    { "m_eq0_db", 1, &genfilter<float>::gainDb },
    { "m_eq0_q", 1, &genfilter<float>::q },
    { "m_hs_freq", 2, &genfilter<float>::frequency },
    { "m_hs_db", 2, &genfilter<float>::gainDb },
};
} // namespace

jAudioProcessorGigEnabled::suspension::suspension (jAudioProcessorGigEnabled& p) : processor (p)
{
    const juce::ScopedLock sl (processor.suspensionLock);
    if (++processor.suspensionCount == 1)
        processor.suspendProcessing (true);
}

jAudioProcessorGigEnabled::suspension::~suspension()
{
    const juce::ScopedLock sl (processor.suspensionLock);
    if (--processor.suspensionCount == 0)
        processor.suspendProcessing (false);
}

jAudioProcessorGigEnabled::jAudioProcessorGigEnabled()
{
    equaliser[0].setLowShelf (44100.0, 60.0, 0.0, 0.7);
    equaliser[1].setPeak (44100.0, 750.0, 0.0, 0.7);
    equaliser[2].setHighShelf (44100.0, 2500.0, 0.0, 0.7);
}

jAudioProcessorGigEnabled::~jAudioProcessorGigEnabled() { stopTimer(); }

void jAudioProcessorGigEnabled::prepareToPlay (double newSampleRate, int maximumBlockSize)
{
    if (prepared && newSampleRate == sampleRate)
        return;
    jAudioProcessor::prepareToPlay (newSampleRate, maximumBlockSize);

    for (auto& filter : equaliser)
    {
        filter.sampleRate = newSampleRate;
        filter.updateCoefficients();
    }
    for (auto& slot : slots)
        if (slot.engine != nullptr)
        {
            slot.engine->setSampleRate ((float) newSampleRate);
            slot.engine->prepare();
        }
}

void jAudioProcessorGigEnabled::releaseResources()
{
    prepared = false;
    currentHolder.load()->engine->release();
}

void jAudioProcessorGigEnabled::processBlock (juce::AudioBuffer<float>& buffer, juce::MidiBuffer& midi)
{
    // A program change that selects a slot does only that: its engine must not load another preset over the slot's own.
    const auto selectedSlot = [this] (const juce::MidiMessageMetadata& message)
    {
        const bool isProgramChange = message.numBytes == 2 && (message.data[0] & 0xf0) == 0xc0;
        const int slot = isProgramChange ? message.data[1] : -1;
        return isSlotNumber (slot) && slots[(size_t) slot].engine != nullptr ? slot : -1;
    };

    for (const auto message : midi)
        if (const int slot = selectedSlot (message); slot >= 0)
        {
            requestedHolder = &slots[(size_t) slot];
            slotChangeUntold = true;
        }

    auto& holder = *requestedHolder.load();
    currentHolder = &holder;
    for (const auto message : midi)
        if (selectedSlot (message) < 0)
            holder.engine->postMidi (message);

    playEngine (*holder.engine, buffer);
    if (&holder != &mainHolder)
        for (int channel = 0; channel < std::min (buffer.getNumChannels(), 2); ++channel)
            processGigOutput (buffer.getWritePointer (channel), buffer.getNumSamples(), channel);
}

void jAudioProcessorGigEnabled::processGigOutput (float* samples, int count, int channel)
{
    for (int i = 0; i < count; ++i)
        for (int band = 2; band >= 0; --band)
            samples[i] = equaliser[(size_t) band].processSample (samples[i], channel);

    const double rate = sampleRate;
    const float step = (fadingOut ? -1.0f : 1.0f) * (rate > 0.0 ? (float) (10.0 / rate) : 1.0f);
    float gain = fadeGain[(size_t) channel];
    for (int i = 0; i < count; ++i)
    {
        if (gain == 1.0f && step > 0.0f)
            break;
        gain = std::clamp (gain + step, 0.0f, 1.0f);
        samples[i] *= gain;
    }
    fadeGain[(size_t) channel] = gain;
}

bool jAudioProcessorGigEnabled::setGigFromXml (const juce::XmlElement& gig)
{
    playMainEngine(); // and let it play while the slots load
    for (int slot = 0; slot < slotCount; ++slot)
        emptySlot (slot);

    for (const auto* child : gig.getChildWithTagNameIterator ("slot"))
        if (const int slot = child->getIntAttribute ("slot_number"); isSlotNumber (slot))
            loadGigSlot (slot, child->getStringAttribute ("bank_suid"), child->getStringAttribute ("preset_suid"));

    for (const auto& setting : gigSettings)
        if (gig.hasAttribute (setting.name))
            setGigValue (setting.name, gig.getDoubleAttribute (setting.name));
    return true;
}

std::unique_ptr<juce::XmlElement> jAudioProcessorGigEnabled::createGigXml()
{
    auto gig = std::make_unique<juce::XmlElement> ("gig");
    for (const auto& setting : gigSettings)
        gig->setAttribute (setting.name, (double) getGigValue (setting.name));

    for (int i = 0; i < slotCount; ++i)
    {
        const auto& slot = slots[(size_t) i];
        if (slot.engine == nullptr || slot.bankUuid.isEmpty() || slot.presetUuid.isEmpty())
            continue;
        auto* const child = gig->createNewChildElement ("slot");
        child->setAttribute ("bank_suid", slot.bankUuid);
        child->setAttribute ("preset_suid", slot.presetUuid);
        child->setAttribute ("slot_number", i);
    }
    return gig;
}

juce::var jAudioProcessorGigEnabled::getGigValue (const juce::String& name)
{
    const juce::ScopedLock sl (getCallbackLock());
    for (const auto& setting : gigSettings)
        if (name.equalsIgnoreCase (setting.name))
            return equaliser[(size_t) setting.band].*setting.value;
    if (name.equalsIgnoreCase ("m_bIsPlayingGigSlot"))
        return currentHolder != &mainHolder;
    return {};
}

void jAudioProcessorGigEnabled::setGigValue (const juce::String& name, const juce::var& value)
{
    if (becomesNonFinite (value))
        return;

    const juce::ScopedLock sl (getCallbackLock());
    for (const auto& setting : gigSettings)
    {
        auto& filter = equaliser[(size_t) setting.band];
        if (name.equalsIgnoreCase (setting.name) && filter.*setting.value != (double) value)
        {
            filter.*setting.value = value;
            filter.updateCoefficients();
        }
    }
}

bool jAudioProcessorGigEnabled::loadGigSlot (int slot, const juce::String& bankId, const juce::String& presetId)
{
    if (!isSlotNumber (slot))
        return false;

    // What plays goes on playing until the new engine is ready.
    GigSlotEngine loaded;
    const bool isLoaded = loaded.load (*this, sampleRate, bankId, presetId);
    emptySlot (slot);
    const suspension pause (*this);
    slots[(size_t) slot].swapWith (loaded);
    return isLoaded;
}

void jAudioProcessorGigEnabled::emptySlot (int slot)
{
    auto& holder = slots[(size_t) slot];
    GigSlotEngine old; // freed when the audio runs again
    const suspension pause (*this);
    if (currentHolder == &holder)
        playMainEngine();
    else if (requestedHolder == &holder)
        requestedHolder = currentHolder.load();
    if (pendingPrepareSlot == slot)
        pendingPrepareSlot = -1;
    holder.swapWith (old);
    slotChangeUntold = true;
}

void jAudioProcessorGigEnabled::clearGigSlot (int slot)
{
    if (isSlotNumber (slot))
        emptySlot (slot);
}

void jAudioProcessorGigEnabled::selectGigSlot (int slot)
{
    if (!isSlotNumber (slot) || slots[(size_t) slot].engine == nullptr)
        return;
    pendingPrepareSlot = getRequestedSlot();
    requestedHolder = &slots[(size_t) slot];
    slotChangeUntold = true;
}

void jAudioProcessorGigEnabled::playMainEngine()
{
    const suspension pause (*this);
    requestedHolder = currentHolder = &mainHolder;
    slotChangeUntold = true;
}

void jAudioProcessorGigEnabled::preparePendingSlot()
{
    if (pendingPrepareSlot < 0)
        return;
    if (getRequestedSlot() == pendingPrepareSlot)
    {
        ticksToRetry = 12; // the player went back to it: ask again in half a second
        return;
    }
    if (auto* const engine = slots[(size_t) std::exchange (pendingPrepareSlot, -1)].engine)
        engine->prepare();
}

int jAudioProcessorGigEnabled::getRequestedSlot() const
{
    const GigSlotEngine* const holder = requestedHolder;
    return holder == &mainHolder ? -1 : (int) (holder - slots.data());
}

int jAudioProcessorGigEnabled::getSlotChangeCount (int slot) const
{
    const auto* const engine = isSlotNumber (slot) ? slots[(size_t) slot].engine : nullptr;
    return engine != nullptr ? engine->getChangeCount() : -1;
}

void jAudioProcessorGigEnabled::setMainWindow (juce::Component* window)
{
    windowRef = window;
    startTimer (40);
}

void jAudioProcessorGigEnabled::timerCallback()
{
    if (windowRef == nullptr)
        return stopTimer();
    if (slotChangeUntold.exchange (false))
        windowRef->postCommandMessage (requestedSlotChanged);
    if (ticksToRetry > 0 && --ticksToRetry == 0)
        windowRef->postCommandMessage (preparePendingSlotNow);
}
