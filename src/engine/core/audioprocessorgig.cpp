/*
 * Plays one of several ready engines, the main one or a gig slot, and fades from one to another
 * without a gap. A wish only sets requestedHolder; once that engine is ready, changeOver turns the
 * wish into currentHolder and leftHolder, and playPart plays both until the fade has ended. Slots
 * run through the room equaliser and an output gain, the main engine doesn't. Message-thread calls
 * build or free an engine outside the callback lock and swap it in under the lock, after waiting
 * for blocks to leave that slot. A timer passes news of slot changes to the main window.
 */
#include "engine/core/audioprocessorgig.h"

#include "common/numbers.h"
#include "common/userdoor.h"
#include "engine/core/signalpath.h"
#include "engine/jcengine/jcengine.h"
#include "storage/jpresetmanager.h"

namespace
{
bool isSlotNumber (int slot) { return slot >= 0 && slot < jAudioProcessorGigEnabled::slotCount; }
} // namespace

jAudioProcessorGigEnabled::jAudioProcessorGigEnabled() { leftBlock.allocate (SignalPath::longestBlock); }

jAudioProcessorGigEnabled::~jAudioProcessorGigEnabled() { stopTimer(); }

void jAudioProcessorGigEnabled::prepareToPlay (double newSampleRate, int maximumBlockSize)
{
    // A call that changes nothing but the block size ends here; blocks are cut to fit in
    // processBlock. releaseResources clears the flag, so that the next call prepares everything
    // again.
    if (prepared && newSampleRate == sampleRate)
        return;
    jAudioProcessor::prepareToPlay (newSampleRate, maximumBlockSize);

    inputs.prepare (newSampleRate);
    fade.prepare (newSampleRate);
    fade.jumpTo (true);
    equaliser.setSampleRate (newSampleRate);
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
    // In gig mode a program change selects a slot or nothing: no engine may load another preset over a slot's own.
    const auto isProgramChange = [] (const juce::MidiMessageMetadata& message)
    { return message.numBytes == 2 && (message.data[0] & 0xf0) == 0xc0; };
    // Read once for the whole block. If gig mode changed between the two loops, a program change
    // could select a slot and also reach the main engine, or do neither.
    const bool selectsSlots = isInGigMode;
    if (selectsSlots)
        for (const auto message : midi)
            if (isProgramChange (message))
                selectGigSlot (message.data[1]);

    clock.tick();
    auto& underFoot = changeOver();
    for (const auto message : midi)
        if (!isProgramChange (message))
            underFoot.engine->postMidi (message);
        else if (!selectsSlots)
            getEngine().postMidi (message);
    // Marks this engine as up to date with the pedals. changeOver compares the counts and lets an
    // engine that missed moves catch up before it takes over.
    underFoot.pedalMoves = board.getMoveCount();

    const int channels = buffer.getNumChannels(), count = buffer.getNumSamples();
    if (channels > 1 && getTotalNumInputChannels() < getTotalNumOutputChannels())
        buffer.copyFrom (1, 0, buffer, 0, 0, count); // a mono guitar into a stereo rig
    else if (channels > 1)
        inputs.process (buffer.getWritePointer (0), buffer.getWritePointer (1), count);
    for (int start = 0; start < count && channels > 0; start += SignalPath::longestBlock)
        playPart (buffer.getWritePointer (0, start), channels > 1 ? buffer.getWritePointer (1, start) : nullptr,
                  std::min (count - start, SignalPath::longestBlock));
}

/** A slot that is being prepared keeps the player waiting, not the audience: until then the old one plays. */
GigSlotEngine& jAudioProcessorGigEnabled::changeOver()
{
    auto* const wanted = requestedHolder.load();
    auto* const current = currentHolder.load();
    // One fade at a time: a wish that comes during a fade waits here until playPart clears
    // leftHolder. Until then the pedals stay with the engine that is fading in.
    if (leftHolder != nullptr)
        return *current;
    if (wanted->pedalMoves != board.getMoveCount())
        wanted->engine->followPedals();
    // An engine that isn't ready gets the pedals and the MIDI already, while currentHolder stays
    // and is heard.
    if (wanted == current || !wanted->engine->isReadyToPlay())
        return *wanted;

    // The main engine bypasses the equaliser, whose filters would otherwise start from the sound
    // of an earlier slot.
    if (current == &mainHolder)
        equaliser.clearHistory();
    // leftHolder comes first. In the other order emptySlot could look between the two lines, find
    // its slot in neither pointer and stop waiting too early.
    leftHolder = current;
    currentHolder = wanted;
    fade.jumpTo (false);
    fade.set (true);
    return *wanted;
}

// The equaliser keeps one running state, so it may work only once on each part. From slot to slot
// it takes the finished mix; between the main engine and a slot it takes only the slot's side,
// before the mix.
void jAudioProcessorGigEnabled::playPart (float* left, float* right, int count)
{
    auto& now = *currentHolder.load();
    auto* const before = leftHolder.load();
    const bool isNowSlot = &now != &mainHolder, isBeforeSlot = before != nullptr && before != &mainHolder;

    stereobuffer block;
    block.left.referTo (left, count);
    block.right.referTo (right, right != nullptr ? count : 0);
    block.channelsInUse = right != nullptr ? 2 : 1;

    if (isNowSlot && before != &mainHolder) // else it hears the guitar anyway
        getEngine().listen (block.getChannels().data(), count);
    if (before != nullptr)
    {
        leftBlock.copyFrom (block, count);
        playEngine (*before->engine, leftBlock, count);
        if (isBeforeSlot && !isNowSlot)
            processGigOutput (leftBlock, count);
    }
    playEngine (*now.engine, block, count);
    if (isNowSlot && !isBeforeSlot)
        processGigOutput (block, count);
    if (before == nullptr)
        return;

    fade.end (block, leftBlock, count);
    if (isNowSlot && isBeforeSlot)
        processGigOutput (block, count);
    if (!fade.isFading())
    {
        before->engine->requestRestart();
        leftHolder = nullptr;
    }
}

void jAudioProcessorGigEnabled::processGigOutput (stereobuffer& block, int count)
{
    equaliser.process (block, count);

    const double rate = sampleRate;
    // A full fade takes a tenth of a second: at 48000 Hz a step is 1/4800, so 4800 samples lead
    // from 0 to 1. Without a rate it takes one sample.
    const float step = (fadingOut ? -1.0f : 1.0f) * (rate > 0.0 ? (float) (10.0 / rate) : 1.0f);
    for (int channel = 0; channel < block.channelsInUse; ++channel)
    {
        float* const samples = block.getChannels()[(size_t) channel];
        float gain = fadeGain[(size_t) channel];
        for (int i = 0; i < count; ++i)
        {
            // The clamp ends at exactly 1, so a finished fade-in leaves the samples alone. A
            // finished fade-out goes on multiplying by 0.
            if (gain == 1.0f && step > 0.0f)
                break;
            gain = std::clamp (gain + step, 0.0f, 1.0f);
            samples[i] *= gain;
        }
        fadeGain[(size_t) channel] = gain;
    }
}

void jAudioProcessorGigEnabled::setGigMode (bool isOn)
{
    isInGigMode = isOn;
    if (!isOn)
        playMainEngine();
}

bool jAudioProcessorGigEnabled::setGigFromXml (const juce::XmlElement& gig)
{
    if (!gig.hasTagName ("gig"))
        return false;

    playMainEngine(); // while the slots load
    for (int slot = 0; slot < slotCount; ++slot)
        emptySlot (slot);

    // Of each slot only the last entry counts: loading takes a while, and a file may name a slot thousands of times.
    std::array<const juce::XmlElement*, slotCount> entries{};
    for (const auto* entry : gig.getChildWithTagNameIterator ("slot"))
        if (const int slot = entry->getIntAttribute ("slot_number"); isSlotNumber (slot))
            entries[(size_t) slot] = entry;

    juce::StringArray missing;
    for (int slot = 0; slot < slotCount; ++slot)
    {
        const auto* const entry = entries[(size_t) slot];
        if (entry == nullptr)
            continue;
        const PresetIds ids{ entry->getStringAttribute ("bank_suid"), entry->getStringAttribute ("preset_suid") };
        if (jPresetManager::getInstance().findPreset (ids))
            loadGigSlot (slot, ids);
        else
            missing.add (juce::String (slot + 1));
    }
    if (!missing.isEmpty())
        notifyUser ("Some presets of this gig are no longer in your banks. These slots stay empty: " +
                    missing.joinIntoString (", "));

    for (const auto& name : RoomEqualiser::getValueNames())
        if (gig.hasAttribute (name))
            setGigValue (name, gig.getDoubleAttribute (name));
    return true;
}

std::unique_ptr<juce::XmlElement> jAudioProcessorGigEnabled::createGigXml()
{
    auto gig = std::make_unique<juce::XmlElement> ("gig");
    for (const auto& name : RoomEqualiser::getValueNames())
        gig->setAttribute (name, (double) getGigValue (name));

    for (int i = 0; i < slotCount; ++i)
    {
        const auto ids = slots[(size_t) i].getPresetIds();
        if (!ids.isInBank())
            continue;
        auto* const child = gig->createNewChildElement ("slot");
        child->setAttribute ("bank_suid", ids.bank);
        child->setAttribute ("preset_suid", ids.preset);
        child->setAttribute ("slot_number", i);
    }
    return gig;
}

juce::var jAudioProcessorGigEnabled::getGigValue (const juce::String& name)
{
    const juce::ScopedLock sl (getCallbackLock());
    if (const auto value = equaliser.getValue (name))
        return *value;
    if (name.equalsIgnoreCase ("m_bIsPlayingGigSlot"))
        return requestedHolder != &mainHolder;
    return {};
}

void jAudioProcessorGigEnabled::setGigValue (const juce::String& name, const juce::var& value)
{
    if (becomesNonFinite (value))
        return;

    const juce::ScopedLock sl (getCallbackLock());
    equaliser.setValue (name, (double) value);
}

bool jAudioProcessorGigEnabled::loadGigSlot (int slot, const PresetIds& ids)
{
    if (!isSlotNumber (slot))
        return false;

    // What plays goes on playing until the new engine is ready.
    GigSlotEngine loaded;
    const bool isLoaded = loaded.load (*this, sampleRate, ids);
    emptySlot (slot);
    exchange (slot, loaded);
    return isLoaded;
}

void jAudioProcessorGigEnabled::emptySlot (int slot)
{
    // Another one fades in first, unless no blocks are coming.
    auto& holder = slots[(size_t) slot];
    // A slot that plays gives way to the main engine. One that was only requested gives way to
    // what plays: with slot 2 playing and slot 5 requested, emptying 5 requests 2 again.
    if (requestedHolder == &holder)
        request (currentHolder == &holder ? mainHolder : *currentHolder.load());
    // May give up when blocks stop or take too long; exchange then takes the slot out of the
    // pointers itself, so the result isn't needed.
    clock.waitUntil ([&] { return currentHolder != &holder && leftHolder != &holder; });

    GigSlotEngine old; // freed when the audio runs again
    exchange (slot, old);
}

void jAudioProcessorGigEnabled::exchange (int slot, GigSlotEngine& other)
{
    auto& holder = slots[(size_t) slot];
    const juce::ScopedLock sl (getCallbackLock());
    if (leftHolder == &holder)
        leftHolder = nullptr;
    if (currentHolder == &holder)
        currentHolder = &mainHolder;
    // Comes after currentHolder is put right, or it would copy a pointer to the very slot that is
    // being swapped.
    if (requestedHolder == &holder)
        requestedHolder = currentHolder.load();
    holder.swapWith (other);
    slotChangeUntold = true;
}

void jAudioProcessorGigEnabled::clearGigSlot (int slot)
{
    if (isSlotNumber (slot))
        emptySlot (slot);
}

void jAudioProcessorGigEnabled::selectGigSlot (int slot)
{
    if (isSlotNumber (slot) && slots[(size_t) slot].engine != nullptr)
        request (slots[(size_t) slot]);
}

void jAudioProcessorGigEnabled::request (GigSlotEngine& holder)
{
    // The flag follows the pointer, so that a window told of the change finds the new holder.
    requestedHolder = &holder;
    slotChangeUntold = true;
}

int jAudioProcessorGigEnabled::getRequestedSlot() const
{
    const GigSlotEngine* const holder = requestedHolder;
    // The main holder lies outside the array, so it has to be ruled out before the distance from
    // the first slot gives the index.
    return holder == &mainHolder ? -1 : (int) (holder - slots.data());
}

int jAudioProcessorGigEnabled::getSlotChangeCount (int slot) const
{
    const auto* const engine = isSlotNumber (slot) ? slots[(size_t) slot].engine.get() : nullptr;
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
    // Reading and clearing is one step, so a change in between isn't lost. Several changes within
    // 40 ms make one message, which carries no slot number.
    if (slotChangeUntold.exchange (false))
        windowRef->postCommandMessage (requestedSlotChanged);
}
