/*
 * Builds the entries of the circuit registry and creates circuits from them by type name.
 * createCircuitFloat and createCircuitDouble share one path: find the entry, call its creator for
 * the wanted precision, then set the new circuit up. Types have to be registered before that; an
 * unknown name yields null.
 */
#include "circuit/circuitregistry.h"

#include <algorithm>

circuitTypeEntry makeCircuitTypeEntry (const juce::String& typeName, circuitCreator createFloat,
                                       circuitCreator createDouble, const CircuitTypeInfo& info)
{
    auto categories = juce::StringArray::fromLines (info.categories);
    categories.removeEmptyStrings();
    if (categories.isEmpty())
        categories.add ("Test");

    return { typeName,    typeName + " " + info.keywords, info.description, categories, info.dateCode, createFloat,
             createDouble };
}

circuitTypeRegistry& circuitTypeRegistry::getInstance()
{
    static circuitTypeRegistry registry;
    return registry;
}

const circuitTypeEntry* circuitTypeRegistry::find (const juce::String& typeName) const
{
    const auto found = std::find_if (entries.begin(), entries.end(),
                                     [&] (const circuitTypeEntry& entry) { return entry.typeName == typeName; });
    // The pointer leads into the vector, so a later add can make it invalid.
    return found != entries.end() ? &*found : nullptr;
}

static std::unique_ptr<II_circuit> createCircuit (const CircuitSetup& setup,
                                                  circuitCreator circuitTypeEntry::*precision)
{
    const auto* entry = circuitTypeRegistry::getInstance().find (setup.typeName);
    if (entry == nullptr)
        return nullptr;

    // A creator's null is passed on as it is. Otherwise initModel runs before declareParameters,
    // and the caller gets a circuit whose parameters are already declared.
    auto circuit = (entry->*precision) (setup);
    if (circuit != nullptr)
    {
        circuit->initModel();
        circuit->declareParameters();
    }
    return circuit;
}

std::unique_ptr<II_circuit> createCircuitFloat (const CircuitSetup& setup)
{
    return createCircuit (setup, &circuitTypeEntry::createFloat);
}

std::unique_ptr<II_circuit> createCircuitDouble (const CircuitSetup& setup)
{
    return createCircuit (setup, &circuitTypeEntry::createDouble);
}

juce::String getCircuitTypeDate (const juce::String& typeName)
{
    for (const auto& entry : circuitTypeRegistry::getInstance().getEntries())
        if (entry.typeName.equalsIgnoreCase (typeName))
            return entry.dateCode;
    return "000000";
}
