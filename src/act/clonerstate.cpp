// What a preset keeps of a clone, and how the cloner gets ready for a sample rate.

#include "act/amplifiercloner.h"

void AmplifierCloner::applyParameters()
{
    const double rate = circuit.sampleRate;
    auto* const audioLock = circuit.getModule()->getEngineAudioLock();
    player.loadCabinet (rate);
    if (const auto stored = std::exchange (storedState, {}); !stored.isEmpty())
    {
        auto filter = std::make_shared<matchingfilter> (storedRate, stored, juce::String(), player.matcher.getName());
        player.matcher.setMatchingFilter (rate != storedRate ? filter->resampled (rate) : std::move (filter),
                                          audioLock);
    }
    else
        player.matcher.resampleMatchingFilter (rate, audioLock);
}

void AmplifierCloner::initFromParameters()
{
    player.prepare (circuit.sampleRate);
    player.matcher.setEnabled (true, circuit.getModule()->getEngineAudioLock());
    circuit.getModule()->broadcastToCircuits (speakerImpedance, describeSpeaker());
    if (!running)
        setRouting (false, false, true);
}

void AmplifierCloner::getState (juce::MemoryBlock& destination)
{
    destination.reset();
    const auto filter = player.matcher.getMatchingFilter();
    if (filter == nullptr || !hasState())
        return;
    circuit.declareParameter ("StoredIRSR", filter->getStoredRate(), true);
    destination = filter->getStoredImpulse();
}

void AmplifierCloner::setState (const juce::MemoryBlock& source)
{
    const double rate = circuit.getParameterRaw ("StoredIRSR");
    const double samples = (double) source.getSize() / sizeof (float);
    const bool isSound =
        rate >= 1000.0 && rate <= 1000000.0 && source.getSize() % sizeof (float) == 0 && samples <= 10.0 * rate;
    storedState = isSound ? source : juce::MemoryBlock();
    storedRate = rate;
}
