#pragma once

#include "circuit/circuitinterface.h"

/** Makes one precision of a circuit type. */
using circuitCreator = std::unique_ptr<II_circuit> (*) (const CircuitSetup& setup);

/** What the registry tells people about a circuit type. */
struct CircuitTypeInfo
{
    juce::String keywords;   ///< for the search
    juce::String categories; ///< one a line; none counts as "Test"
    juce::String description;
    juce::String dateCode; ///< year, month and day in two digits each
};

struct circuitTypeEntry
{
    juce::String typeName;
    juce::String searchText; ///< type name and keywords
    juce::String description;
    juce::StringArray categories;
    juce::String dateCode;
    circuitCreator createFloat = nullptr;
    circuitCreator createDouble = nullptr;
};

circuitTypeEntry makeCircuitTypeEntry (const juce::String& typeName, circuitCreator createFloat,
                                       circuitCreator createDouble, const CircuitTypeInfo& info);

/** The creator of a circuit class that is constructed with a CircuitSetup alone. */
template <class Circuit>
std::unique_ptr<II_circuit> createCircuitOf (const CircuitSetup& setup)
{
    auto circuit = std::make_unique<Circuit> (setup);
    if constexpr (requires { circuit->template bindRoutines<Circuit>(); })
        circuit->template bindRoutines<Circuit>();
    return circuit;
}

/** All circuit types by name, in the order of their registration. Each family of circuits has one function

        void registerToneStackCircuits (circuitTypeRegistry& registry);

    that adds its types; the engine calls them all once, before it loads the first module. */
class circuitTypeRegistry
{
public:
    /** The registry that modules create their circuits from. */
    static circuitTypeRegistry& getInstance();

    void add (circuitTypeEntry entry) { entries.push_back (std::move (entry)); }

    /** Adds a class template over the sample type: registry.add<simplegain> ("simplegain", { "gain", ... }); */
    template <template <typename> class Circuit>
    void add (const juce::String& typeName, const CircuitTypeInfo& info)
    {
        add (makeCircuitTypeEntry (typeName, createCircuitOf<Circuit<float>>, createCircuitOf<Circuit<double>>, info));
    }

    /** The first entry with exactly this name, or null. */
    const circuitTypeEntry* find (const juce::String& typeName) const;
    const std::vector<circuitTypeEntry>& getEntries() const { return entries; }

private:
    std::vector<circuitTypeEntry> entries;
};

/** Creates the circuit that the setup names and declares its parameters; null for a name that isn't registered. */
std::unique_ptr<II_circuit> createCircuitFloat (const CircuitSetup& setup);
std::unique_ptr<II_circuit> createCircuitDouble (const CircuitSetup& setup);

/** The date code of a type, whose name may differ in case; "000000" for a name that isn't registered. */
juce::String getCircuitTypeDate (const juce::String& typeName);
