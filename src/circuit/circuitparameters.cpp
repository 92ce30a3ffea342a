/*
 * Keeps a circuit's parameters as properties in the tree origin.parameters and passes changes on
 * to the circuit's handler, parameterChanged. A new value is checked, stored raw under the state
 * lock by declareParameter, and then handed on, as a rule through transformed, which applies the
 * parameter's expression. getParameter applies it when reading, so the tree holds untransformed
 * values. setMappedParameter goes the same way for names that parameterMap translates. That map
 * and the transformations are lists of pairs that share the helpers at the end.
 */
#include "circuit/circuitinterface.h"
#include "circuit/parametertransformation.h"
#include "common/numbers.h"

#include <algorithm>

// Parameters under their own names

std::pair<juce::ValueTree, juce::Identifier> II_circuit::resolveParameterPath (const juce::String& path)
{
    static const juce::Identifier instanceName ("instname");

    // Most names lead nowhere. They need no memory, so that the tempo may arrive on the audio thread.
    if (path.isNotEmpty() && !path.containsAnyOf (":|-"))
        return { origin.parameters, juce::Identifier (path) };

    // The path "filter_0-freq" splits into "filter_0" and "freq": the loop goes down to the child
    // whose instname is "filter_0", and "freq" names the property there.
    auto names = juce::StringArray::fromTokens (path, ":|-", {});
    auto node = origin.parameters;
    for (int i = 0; i < names.size() - 1; ++i)
    {
        auto child = node.getChildWithProperty (instanceName, names[i]);
        // Nodes that don't exist are made on the way, for readers too. So even a lookup can change
        // the tree, and needs the state lock that the callers hold.
        if (!child.isValid())
        {
            child = juce::ValueTree ("chicken");
            child.setProperty (instanceName, names[i], nullptr);
            node.appendChild (child, nullptr);
        }
        node = child;
    }

    // An empty path gives no names, and index -1 then yields an empty text, as does a path that
    // ends in a separator. The null identifier stands for "no property".
    const auto& property = names[names.size() - 1];
    return { node, property.isEmpty() ? juce::Identifier() : juce::Identifier (property) };
}

// With overwrite, a value that passes the check replaces whatever is stored. Without it the value
// is a default that goes in just where nothing usable stands: a stored 0.7 stays, a stored NaN
// gives way.
void II_circuit::declareParameter (const juce::String& name, const juce::var& value, bool overwrite)
{
    const auto lock = lockState();
    auto [node, property] = resolveParameterPath (name);
    if (!node.isValid() || property.isNull())
        return;

    // A number that is none would silence the circuit for good: the last good value stays, or the default comes back.
    const auto* stored = node.getPropertyPointer (property);
    const bool isUsable = stored != nullptr && !becomesNonFinite (*stored);
    if (overwrite ? !becomesNonFinite (value) : !isUsable)
        node.setProperty (property, value, nullptr);
}

void II_circuit::removeParameter (const juce::String& name)
{
    const auto lock = lockState();
    auto [node, property] = resolveParameterPath (name);
    node.removeProperty (property, nullptr);
}

juce::var II_circuit::getParameterRaw (const juce::String& name)
{
    const auto lock = lockState();
    const auto [node, property] = resolveParameterPath (name);
    return property.isNull() ? juce::var() : node.getProperty (property);
}

juce::var II_circuit::transformed (const juce::String& name, const juce::var& raw)
{
    return transformParameter (getParameterTransformation (name), raw,
                               [this] (const juce::String& message) { getModule()->showNotification (message); });
}

juce::var II_circuit::getParameter (const juce::String& name)
{
    return transformed (name, II_circuit::getParameterRaw (name));
}

// True asks for a rewire, as setMappedParameter reads the handler's result. While no audio
// streams, the value is just stored, the handler isn't called and the answer is true; a rejected
// value changes nothing and gives false.
bool II_circuit::setParameter (const juce::String& name, const juce::var& value, bool transform)
{
    if (becomesNonFinite (value))
        return false;

    declareParameter (name, value, true);
    if (!getModule()->isAudioStreaming())
        return true;
    return parameterChanged (name, transform ? transformed (name, value) : value);
}

bool II_circuit::parameterChanged (const juce::String&, const juce::var&) { return false; }

void II_circuit::reapplyStoredParameters()
{
    // A handler may store values of its own, so they are taken first.
    juce::NamedValueSet stored;
    {
        // This block ends the lock before the handlers run. Only the root's own properties are
        // copied; a value in a child node, such as filter_0-freq, isn't among them.
        const auto lock = lockState();
        for (int i = 0; i < origin.parameters.getNumProperties(); ++i)
            stored.set (origin.parameters.getPropertyName (i),
                        origin.parameters[origin.parameters.getPropertyName (i)]);
    }

    for (const auto& [name, value] : stored)
        if (!name.toString().equalsIgnoreCase ("circuitname") && !name.toString().equalsIgnoreCase ("suid"))
            parameterChanged (name.toString(), value);
}

// Parameters under the names that the module's controls use

bool II_circuit::isMappedName (const juce::String& externalName) const
{
    return std::any_of (parameterMap.begin(), parameterMap.end(),
                        [&] (const auto& entry) { return entry.second == externalName; });
}

bool II_circuit::setMappedParameter (const juce::String& externalName, const juce::var& value)
{
    if (becomesNonFinite (value))
        return false;

    // One control may drive several parameters, so the loop goes on after a match and the requests
    // for a rewire add up.
    bool needsRewire = false;
    for (const auto& [parameter, external] : parameterMap)
    {
        if (external != externalName)
            continue;

        // A button doesn't know the value that it switches: true steps up, false steps down, within 0 and 1.
        auto newValue = value;
        if (value.isBool())
        {
            // At 0 and 1 both directions flip the value: from 1, true gives 2, which wraps to 0;
            // from 0, false gives -1, which wraps to 1.
            const int current = getParameterRaw (parameter);
            if (value)
                newValue = current + 1 > 1 ? 0 : current + 1;
            else
                newValue = current - 1 < 0 ? 1 : current - 1;
        }

        declareParameter (parameter, newValue, true);
        if (getModule()->isAudioStreaming() || getModule()->notifiesAlways())
            needsRewire |= parameterChanged (parameter, transformed (parameter, newValue));
    }
    return needsRewire;
}

juce::var II_circuit::readMappedParameter (const juce::String& externalName)
{
    for (const auto& [parameter, external] : parameterMap)
        if (external == externalName)
            return getParameterRaw (parameter);
    return {};
}

// The parameter map and the transformations are lists of the same shape: a parameter and a text.

static void setEntry (II_circuit::NamePairs& list, const juce::String& parameter, const juce::String& text,
                      bool replace)
{
    // An empty text for a new parameter is still added and holds the place: a later call without
    // replace leaves it empty, while one with replace fills it, or erases it if the new text is
    // empty, too.
    const auto entry =
        std::find_if (list.begin(), list.end(), [&] (const auto& other) { return other.first == parameter; });
    if (entry == list.end())
        list.emplace_back (parameter, text);
    else if (replace && text.isEmpty())
        list.erase (entry);
    else if (replace)
        entry->second = text;
}

static juce::String findText (const II_circuit::NamePairs& list, const juce::String& parameter)
{
    for (const auto& [name, text] : list)
        if (name == parameter)
            return text;
    return {};
}

static II_circuit::NamePairs withoutEmptyTexts (II_circuit::NamePairs list)
{
    // The list came by value, so just the copy loses its empty entries; the member keeps them as
    // placeholders for setEntry.
    std::erase_if (list, [] (const auto& entry) { return entry.second.isEmpty(); });
    return list;
}

II_circuit::NamePairs II_circuit::getParameterMap() const { return withoutEmptyTexts (parameterMap); }
juce::String II_circuit::getMappedName (const juce::String& parameter) const
{
    return findText (parameterMap, parameter);
}
void II_circuit::setParameterMapEntry (const juce::String& parameter, const juce::String& externalName, bool replace)
{
    setEntry (parameterMap, parameter, externalName, replace);
}

II_circuit::NamePairs II_circuit::getParameterTransformations() const { return withoutEmptyTexts (transformations); }
juce::String II_circuit::getParameterTransformation (const juce::String& parameter) const
{
    return findText (transformations, parameter);
}
void II_circuit::setParameterTransformation (const juce::String& parameter, const juce::String& expression,
                                             bool replace)
{
    setEntry (transformations, parameter, expression, replace);
}
