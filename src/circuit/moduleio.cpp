/*
 * Carries samples between a module's float buffers and its schematic, scaled by a gain set in
 * decibels. Each call of a process routine handles one sample and moves the buffer pointers one
 * step on; nothing here moves them back, so they must point at the block's start before its first
 * sample. Both directions share the gain code, and the registration lists several type names for
 * the same two classes.
 */
#include "circuit/moduleio.h"

#include "circuit/componentlimits.h"
#include "common/decibels.h"

static constexpr auto gainParameter = "fCircuitGainAdjustDB";

// A side input or output may be without a buffer.

static float next (float*& buffer) { return buffer != nullptr ? *buffer++ : 0.0f; }

// A schematic may compute in double while the buffer holds float, so precision is dropped only
// here, after the gain. Without a buffer the sample is discarded and the pointer stays null.
template <typename T>
static void write (float*& buffer, T sample)
{
    if (buffer != nullptr)
        *buffer++ = static_cast<float> (sample);
}

template <typename T>
void ModuleIoCircuit<T>::declareParameters()
{
    this->declareParameter (gainParameter, 0.0, false);
}

template <typename T>
void ModuleIoCircuit<T>::initFromParameters()
{
    // Reading, limiting and converting happen before the lock is taken, so the audio lock is held
    // just for the store.
    const double newGain =
        decibels::toGain (ComponentLimits::of (*this, gainParameter).hold (this->getParameter (gainParameter)));
    const auto lock = this->lockAudio();
    gain = static_cast<T> (newGain);
}

template <typename T>
bool ModuleIoCircuit<T>::parameterChanged (const juce::String& name, const juce::var&)
{
    // The value passed in is ignored and the stored parameter read again, so the store must be up
    // to date before this call.
    if (name.equalsIgnoreCase (gainParameter))
        initFromParameters();
    return false;
}

template <typename T>
moduleinput<T>::moduleinput (const CircuitSetup& setup) : ModuleIoCircuit<T> (setup)
{
    this->nameOutputs ({ "MODULEINPUT" });
}

template <typename T>
void moduleinput<T>::processMono()
{
    this->out (0).set (next (this->leftBuffer) * this->gain);
}

template <typename T>
void moduleinput<T>::processStereo()
{
    // Each argument steps its own pointer, so the order in which they are evaluated doesn't
    // matter. If only the right buffer is null, the right channel gets 0 and the left still plays.
    this->out (0).set (next (this->leftBuffer) * this->gain, next (this->rightBuffer) * this->gain);
}

template <typename T>
moduleoutput<T>::moduleoutput (const CircuitSetup& setup) : ModuleIoCircuit<T> (setup)
{
    this->nameInputs ({ "MODULEOUTPUT" });
}

template <typename T>
void moduleoutput<T>::processMono()
{
    write (this->leftBuffer, this->in (0).left * this->gain);
}

template <typename T>
void moduleoutput<T>::processStereo()
{
    write (this->leftBuffer, this->in (0).left * this->gain);
    write (this->rightBuffer, this->in (0).right * this->gain);
}

// The member functions are defined in this file, so other files that use these classes in float or
// double depend on these instantiations.
template class moduleinput<float>;
template class moduleinput<double>;
template class moduleoutput<float>;
template class moduleoutput<double>;

void registerIoCircuits (circuitTypeRegistry& registry)
{
    // The bindings below take the fields by position, and all are of the same type, so swapped
    // texts would still compile. The registry takes the description before the date code, the
    // reverse of the order here.
    struct Row
    {
        const char *typeName, *dateCode, *description;
    };

    // Every name creates the same moduleinput class; the names differ only in their texts here.
    for (const auto& [typeName, dateCode, description] :
         { Row{ "moduleinput", "140618", "This represent the input to your schematic. It is mandatory." },
           Row{ "moduleinput secondary", "140618",
                "This represent a second input to your schematic. It is not needed unless you are building a merger "
                "module." },
           Row{ "moduleinput third", "150511",
                "This represent a third input to your schematic. It is not needed unless you are building a merger "
                "module." },
           Row{ "moduleinput fourth", "150511",
                "This represent a fourth input to your schematic. It is not needed unless you are building a merger "
                "module." },
           Row{ "moduleinput fifth", "150511",
                "This represent a fifth input to your schematic. It is not needed unless you are building a merger "
                "module." },
           Row{ "moduleinput chaininput", "150511",
                "This represent a sidechain input to your schematic. It is not needed unless you are building a merger "
                "module." } })
        registry.add<moduleinput> (typeName, { "io input", "IO circuits", description, dateCode });

    for (const auto& [typeName, dateCode, description] :
         { Row{ "moduleoutput", "140618", "This represent the output from your schematic. It is mandatory." },
           Row{ "moduleoutput secondary", "140618",
                "This represent a second output from your schematic. It is not needed unless you are building a "
                "splitter module." } })
        registry.add<moduleoutput> (typeName, { "io output", "IO circuits", description, dateCode });
}
