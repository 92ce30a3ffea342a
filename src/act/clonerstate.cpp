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
    circuit.getModule()->broadcastToCircuits (speakerImpedance, buildSpeakerImpedanceEq());
    if (!isAnalysing())
        setRouting (false, false, true);
}

juce::NamedValueSet AmplifierCloner::getValuesAtRest() const
{
    const juce::ScopedLock sl (atRestLock);
    return atRest ? atRest->values : juce::NamedValueSet();
}

void AmplifierCloner::keepForPresets (std::optional<juce::NamedValueSet> values)
{
    // Whoever saves reads the values first, and the clone's sound after them: both have to be of one clone.
    const EngineHold hold (circuit.getModule());
    auto filter = player.matcher.getMatchingFilter();
    if (filter != nullptr)
        storedMatch.declareParameters (*filter);

    const juce::ScopedLock sl (atRestLock);
    atRest.reset();
    if (!values)
        return;
    for (const auto& [name, value] : getRouting (false, false, true))
        values->set (name, value);
    atRest = { std::move (*values), std::move (filter) };
}

void AmplifierCloner::getState (juce::MemoryBlock& destination)
{
    destination.reset();
    const auto filter = [this]
    {
        const juce::ScopedLock sl (atRestLock);
        return atRest ? atRest->filter : player.matcher.getMatchingFilter();
    }();
    if (filter != nullptr && hasState())
        storedMatch.write (*filter, destination);
}
