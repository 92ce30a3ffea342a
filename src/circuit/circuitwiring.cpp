/*
 * Joins the pins of circuits by net name and carries questions and messages along these links.
 * connectInput sets both ends: the input learns its source pin, and the output lists the input
 * among its consumers. The other methods follow the links, upstream through sourcePin and
 * downstream through consumers. A pin needs its name before it can be given a net. The links are
 * raw pointers, so connected pins have to stay where they are in memory.
 */
#include "circuit/circuitinterface.h"
#include "circuit/circuitresampler.h"
#include "circuit/loopguard.h"

// Pins, nets and what circuits ask each other along them.

template <class Pins>
static int findPin (const Pins& pins, const juce::String& name)
{
    for (const auto& pin : pins)
        if (pin.name == name)
            return pin.index;
    return -1;
}

template <class Pins>
static void namePins (Pins& pins, std::initializer_list<const char*> names)
{
    // The list can be shorter than the array of pins, but not longer; pins beyond it keep the
    // names they have.
    auto pin = pins.begin();
    for (const auto* name : names)
        (pin++)->name = name;
}

void II_circuit::nameInputs (std::initializer_list<const char*> names) { namePins (inputPins, names); }
void II_circuit::nameOutputs (std::initializer_list<const char*> names) { namePins (outputPins, names); }

int II_circuit::findInputPin (const juce::String& pinName) const { return findPin (inputPins, pinName); }
int II_circuit::findOutputPin (const juce::String& pinName) const { return findPin (outputPins, pinName); }

bool II_circuit::setPinNetName (const juce::String& pinName, const juce::String& netName)
{
    for (size_t i = 0; i < numPins; ++i)
        for (auto [name, net] : { std::pair (&inputPins[i].name, &inputPins[i].netName),
                                  std::pair (&outputPins[i].name, &outputPins[i].netName) })
            if (*name == pinName)
            {
                *net = netName;
                return true;
            }
    return false;
}

void II_circuit::connectInput (OutputPin& upstream, const juce::String& netName)
{
    for (auto& pin : inputPins)
    {
        if (pin.netName != netName)
            continue;

        // The resampler hands out its own pair to read, but sourcePin below is still the real
        // upstream pin, so questions about properties go past the resampler.
        if (pin.name.startsWith ("In") && (oversampled || postLowPassKHz > 0))
            pin.source = getResampler().connect (upstream.sample);
        else
            pin.source = &upstream.sample;

        pin.sourcePin = &upstream;
        upstream.consumers.push_back (&pin);
    }
}

bool II_circuit::isPinUnconnected (int index, bool isOutput) const
{
    const auto& input = inputPins[static_cast<size_t> (index)];
    const auto& output = outputPins[static_cast<size_t> (index)];
    // A pin without a name counts as absent, so false doesn't mean that something is connected.
    return isOutput ? output.name.isNotEmpty() && output.consumers.empty()
                    : input.name.isNotEmpty() && input.sourcePin == nullptr;
}

bool II_circuit::isPinConnected (const juce::String& pinName) const
{
    for (size_t i = 0; i < numPins; ++i)
    {
        if (inputPins[i].name == pinName)
            return inputPins[i].sourcePin != nullptr;
        if (outputPins[i].name == pinName)
            return !outputPins[i].consumers.empty();
    }
    return false;
}

bool II_circuit::getInputSource (int index, II_circuit*& circuit, juce::String& pinName) const
{
    const auto* source = inputPins[static_cast<size_t> (index)].sourcePin;
    if (source == nullptr)
        return false;

    circuit = source->owner;
    pinName = source->name;
    return true;
}

bool II_circuit::collectUpstreamCircuits (std::vector<II_circuit*>& workList)
{
    // A negative number lets all inputs through. orderMark admits a circuit to the work list once,
    // which ends the walk in a feedback loop; a mark left from before would hide the circuit. The
    // result is true just when a module input was found and nothing was added: with one pin on a
    // module input and another on an unmarked circuit, it is false.
    const int only = getUpstreamInputFilter();
    bool reachedModuleInput = false, appended = false;

    for (const auto& pin : inputPins)
    {
        if (pin.sourcePin == nullptr || (only >= 0 && pin.index != only))
            continue;

        auto* source = pin.sourcePin->owner;
        if (source->orderMark)
            continue;

        if (source->getTypeName().contains ("moduleinput"))
        {
            reachedModuleInput = true;
        }
        else
        {
            source->orderMark = true;
            workList.push_back (source);
            appended = true;
        }
    }
    return reachedModuleInput && !appended;
}

juce::var II_circuit::getOutputProperty (int, const juce::String&) { return {}; }
juce::var II_circuit::getInputProperty (int, const juce::String&) { return {}; }

juce::var II_circuit::getOutputPropertyByPinName (const juce::String& pinName, const juce::String& property)
{
    const int index = findOutputPin (pinName);
    return index >= 0 ? getOutputProperty (index, property) : juce::var();
}

juce::var II_circuit::getUpstreamOutputProperty (int inputIndex, const juce::String& property)
{
    const auto& pin = getInputPin (inputIndex);
    // The owner may answer by asking its own upstream. In a feedback loop the question comes back
    // to this pin, where an empty answer ends it.
    const LoopGuard guard (&pin);
    if (pin.sourcePin == nullptr || guard.closesLoop())
        return {};
    return pin.sourcePin->owner->getOutputProperty (pin.sourcePin->index, property);
}

std::vector<juce::var> II_circuit::getDownstreamInputProperties (int outputIndex, const juce::String& property)
{
    std::vector<juce::var> answers;
    for (const auto* consumer : getOutputPin (outputIndex).consumers)
        answers.push_back (consumer->owner->getInputProperty (consumer->index, property));
    return answers;
}

void II_circuit::sendMetaDownstream (const juce::var& value)
{
    // A receiver may send the value on from its parameterChanged, so a loop of circuits would
    // bring it back here without end. A circuit that listens on two pins hears it twice.
    const LoopGuard guard (this);
    if (guard.closesLoop())
        return;

    for (const auto& pin : outputPins)
        for (const auto* consumer : pin.consumers)
            consumer->owner->parameterChanged ("<meta>", value);
}
