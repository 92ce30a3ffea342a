/*
 * Moves a correction between a preset and a frequencymatcher. On saving, three parameters describe
 * the impulse that goes into the state; on loading, read checks and holds the impulse, and
 * handOver later builds a filter from it for the circuit's sample rate.
 */
#include "act/storedmatch.h"

#include "circuit/circuitinterface.h"

namespace
{
constexpr auto rateParameter = "StoredIRSR", levelParameter = "StoredIRFullLevel", amountParameter = "StoredIRAmount";
}

void StoredMatch::declareParameters (const matchingfilter& filter)
{
    circuit.declareParameter (rateParameter, filter.getStoredRate(), true);
    circuit.declareParameter (levelParameter, filter.isAtFullLevel() ? 1 : 0, true);
    circuit.declareParameter (amountParameter, filter.getAmount(), true);
}

void StoredMatch::write (const matchingfilter& filter, juce::MemoryBlock& destination)
{
    declareParameters (filter);
    destination = filter.getStoredImpulse();
}

void StoredMatch::read (const juce::MemoryBlock& source)
{
    sampleRate = circuit.II_circuit::getParameterRaw (rateParameter);
    isFullLevel = (int) circuit.II_circuit::getParameterRaw (levelParameter) == 1;
    const auto share = circuit.II_circuit::getParameterRaw (amountParameter);
    amount = share.isVoid() ? 1.0 : juce::jlimit (0.0, 1.0, (double) share); // older ones hold what was heard
    const double samples = (double) source.getSize() / sizeof (float);
    // Accepts whole floats, ten seconds at most: at 48 kHz that is 480000 samples or 1920000
    // bytes. A missing rate fails the lower limit.
    const bool isSound = sampleRate >= 1000.0 && sampleRate <= 1000000.0 && source.getSize() % sizeof (float) == 0 &&
                         samples <= 10.0 * sampleRate;
    impulse = isSound ? source : juce::MemoryBlock();
}

void StoredMatch::handOver (frequencymatcher& matcher)
{
    const double rate = circuit.sampleRate;
    auto* const audioLock = circuit.getModule()->getEngineAudioLock();
    // Taking the impulse out makes it play once. A later call finds none and resamples the present
    // correction instead of putting the old one over it.
    const auto stored = std::exchange (impulse, {});
    if (stored.isEmpty())
        return matcher.resampleMatchingFilter (rate, audioLock);

    auto filter =
        std::make_shared<matchingfilter> (sampleRate, stored, amount, isFullLevel, juce::String(), matcher.getName());
    matcher.installMatchingFilter (rate != sampleRate ? filter->withSampleRate (rate) : std::move (filter), audioLock);
}
