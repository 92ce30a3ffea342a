// What a preset keeps of a clone, and how the cloner gets ready for a sample rate.

#include "act/amplifiercloner.h"

void AmplifierCloner::applyParameters()
{
    player.loadCabinet (circuit.sampleRate);
    storedMatch.handOver (player.matcher);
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
    if (const auto filter = player.matcher.getMatchingFilter(); filter != nullptr && hasState())
        storedMatch.write (*filter, destination);
}
