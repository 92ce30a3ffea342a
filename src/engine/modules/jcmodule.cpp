/*
 * Builds a module from its archive and saved state, gives that state back for presets, and passes
 * its circuits' requests on to the engine. Construction reads the settings, moves the automation
 * and MIDI maps out of the tree, loads the circuits and then feeds them their binary states;
 * getStateTree() and saveCircuitStates() go the other way. The tree, the maps and the values for
 * neighbours are guarded by moduleLock, which isn't held while these methods call the engine.
 */
#include "engine/modules/jcmodule.h"

#include "circuit/metaknower.h"
#include "circuit/moduleborrower.h"
#include "common/safepaths.h"
#include "engine/modules/enginelocks.h"
#include "storage/sharedfolder.h"

jcModule::jcModule (ModuleHost& host, std::unique_ptr<jSimpleArchive> archive, juce::ValueTree state,
                    const juce::MemoryBlock& circuitStates, const juce::String& uuid, int cataloguePreference,
                    int subChainIndex, bool stepsAsideForOutputAct, bool hasCircuits)
    : engine (host), moduleArchive (std::move (archive)), moduleUuid (uuid), subChain (subChainIndex),
      disableWhenOutputAct (stepsAsideForOutputAct), defaultResamplePreference (cataloguePreference),
      moduleState (state.isValid() ? std::move (state) : juce::ValueTree ("module"))
{
    // Without the file, or with another root tag, the attributes stay empty and so does the
    // module's name.
    if (const auto meta = moduleArchive->loadXml ("meta.xml", true);
        meta != nullptr && meta->getTagName().equalsIgnoreCase ("module"))
        metaAttributes.setFromXmlAttributes (*meta);
    moduleName = getMetaAttribute ("name");

    // A preference in the saved state wins over the catalogue's.
    resamplePreference = moduleState.getProperty ("iResamplePreference", defaultResamplePreference);
    // A stored 0 becomes 1, and a stored 6 becomes 2.
    channelsInUse = juce::jlimit (1, 2, static_cast<int> (moduleState.getProperty ("ChannelsInUse", 1)));
    foldedUp = moduleState.getProperty ("bFoldedUp", false);
    enabledFlag = moduleState.getProperty ("bEnabled", true);
    takeMapsOutOfState();

    if (!hasCircuits)
        return;
    // The circuits have to exist first, because each saved state finds its owner by instance
    // index.
    loadCircuitNetwork();
    restoreCircuitStates (circuitStates);
}

jcModule::~jcModule()
{
    // The view goes before the circuits, so that it doesn't outlive what it shows.
    moduleGui.reset();
    deleteCircuits();
}

juce::String jcModule::getMetaAttribute (const juce::String& name) const
{
    // JUCE allows no empty Identifier, hence the test. An attribute that is absent gives an empty
    // text.
    return name.isEmpty() ? juce::String() : metaAttributes[name].toString();
}

int jcModule::getIndexInSubChain() const
{
    int chain = -1, subChainOfModule = -1, index = -1;
    engine.findModule (this, chain, subChainOfModule, index);
    return index;
}

std::vector<II_circuit*> jcModule::getCircuits() const
{
    // The pointers own nothing and are valid only until the circuits are deleted.
    std::vector<II_circuit*> result;
    for (auto& circuit : circuits)
        result.push_back (circuit.get());
    return result;
}

// State

juce::ValueTree jcModule::getStateTree (const juce::String& friendlyName)
{
    // Asked for before moduleLock is taken, since whoever holds that may take neither an engine
    // lock nor a queue's. These changes haven't reached the circuits yet, but the preset has to
    // contain them.
    const auto waiting = engine.getQueuedValues (*this);
    const juce::ScopedLock lock (moduleLock);
    if (friendlyName.isNotEmpty())
        moduleState.setProperty ("MODULE_FRIENDLY_NAME", friendlyName, nullptr);

    // The waiting values go into the copy only; moduleState gets them when they are delivered.
    auto copy = moduleState.createCopy();
    for (const auto& [name, value] : waiting)
        writeParameter (copy, name, value);
    for (const auto& circuit : circuits)
    {
        const auto* const borrower = dynamic_cast<const ModuleBorrower*> (circuit.get());
        if (borrower == nullptr)
            continue;
        // Invalid when the circuit has no child here. Then hasProperty() is false and the value
        // moves on to the next place: the module's own properties, unless a friendly name is
        // given, and at last the circuits that map the name.
        auto own = copy.getChildWithProperty ("suid", circuit->getInstanceIndex());
        for (const auto& [name, value] : borrower->getValuesAtRest())
            if (own.hasProperty (name))
                own.setProperty (name, value, nullptr);
            else if (copy.hasProperty (name) && friendlyName.isEmpty())
                copy.setProperty (name, value, nullptr);
            else
                writeParameter (copy, name.toString(), value);
    }
    const auto append = [&copy] (const juce::Identifier& type, const auto& entries)
    {
        // An empty map leaves no child in the preset.
        if (entries.empty())
            return;
        juce::ValueTree map (type);
        for (auto& entry : entries)
            map.appendChild (entry.toTree(), nullptr);
        copy.appendChild (map, nullptr);
    };
    append ("automationmap", automationMap);
    append ("midimap", midiMap);
    return copy;
}

void jcModule::writeParameter (juce::ValueTree& copy, const juce::String& name, const juce::var& value) const
{
    // One control name may belong to several circuits, so the search doesn't stop at the first
    // match.
    for (const auto& circuit : circuits)
        for (const auto& [parameter, external] : circuit->getParameterMap())
            if (external == name)
            {
                auto stored = copy.getChildWithProperty ("suid", circuit->getInstanceIndex());
                // Whether the bool is true or false doesn't matter: a stored 1 becomes 0, while 0
                // or an absent value becomes 1.
                stored.setProperty (parameter,
                                    value.isBool() ? juce::var ((int) stored[parameter] == 0 ? 1 : 0) : value,
                                    nullptr); // a button says only that it was pressed
            }
}

void jcModule::takeMapsOutOfState()
{
    const auto take = [this] (const juce::Identifier& type, auto& entries)
    {
        using Entry = typename std::decay_t<decltype (entries)>::value_type;
        const auto map = moduleState.getChildWithName (type);
        for (const auto& entry : map)
            entries.push_back (Entry::fromTree (entry));
        // From here on the entries live in the vectors alone. If the child stayed, getStateTree()
        // would append a second one to each copy. When there was none, the loop and this call do
        // nothing.
        moduleState.removeChild (map, nullptr);
    };
    take ("automationmap", automationMap);
    take ("midimap", midiMap);
}

void jcModule::saveCircuitStates (juce::MemoryBlock& destination)
{
    destination.reset();
    juce::MemoryOutputStream stream (destination, false);
    for (auto& circuit : circuits)
    {
        juce::MemoryBlock state;
        if (circuit->hasState())
            circuit->getState (state);
        // Circuits without a state leave no record. The others write their index, a size and the
        // bytes: a state of 10 bytes takes 4 + 4 + 10 = 18.
        if (state.isEmpty())
            continue;
        stream.writeInt (circuit->getInstanceIndex());
        stream.writeInt ((int) state.getSize());
        stream.write (state.getData(), state.getSize());
    }
}

void jcModule::restoreCircuitStates (const juce::MemoryBlock& source)
{
    juce::MemoryInputStream stream (source, false);
    // Eight bytes are the two integers that head a record; a shorter rest can't be one.
    while (stream.getNumBytesRemaining() >= 8)
    {
        const int instanceIndex = stream.readInt();
        const int size = stream.readInt();
        // A size that the data can't hold ends the reading, and the circuits restored so far keep
        // their states.
        if (size < 0 || size > stream.getNumBytesRemaining())
            return;

        // Copies straight from the source without moving the stream, which therefore has to skip
        // the bytes itself. With a first state of 10 bytes, the data starts at 8 and the next
        // record at 18.
        const juce::MemoryBlock state (juce::addBytesToPointer (source.getData(), stream.getPosition()), (size_t) size);
        stream.skipNextBytes (size);
        // A record whose index no circuit has is passed over.
        for (auto& circuit : circuits)
            if (circuit->getInstanceIndex() == instanceIndex)
                circuit->setState (state);
    }
}

juce::var jcModule::getStateProperty (const juce::String& name, const juce::var& valueWhenAbsent) const
{
    const juce::ScopedLock lock (moduleLock);
    return moduleState.getProperty (name, valueWhenAbsent);
}

void jcModule::keepStateProperty (const juce::String& name, const juce::var& value)
{
    const juce::ScopedLock lock (moduleLock);
    if (value.isVoid())
        moduleState.removeProperty (name, nullptr);
    else
        moduleState.setProperty (name, value, nullptr);
}

bool jcModule::setStateProperty (const juce::String& name, const juce::var& value)
{
    const juce::ScopedLock lock (moduleLock);
    // Stored as text whatever its type, so that a number 1 comes back as "1"; keepStateProperty()
    // keeps the type.
    moduleState.setProperty (name, value.toString(), nullptr);
    return true;
}

void jcModule::removeStatePropertiesMatching (const juce::String& wildcard)
{
    const juce::ScopedLock lock (moduleLock);
    // Backwards, because each removal moves the later properties down by one.
    for (int i = moduleState.getNumProperties(); --i >= 0;)
        if (const auto name = moduleState.getPropertyName (i); name.toString().matchesWildcard (wildcard, true))
            moduleState.removeProperty (name, nullptr);
}

juce::StringArray jcModule::getCustomImageNames() const
{
    const juce::ScopedLock lock (moduleLock);
    juce::StringArray names;
    for (int i = 0; i < moduleState.getNumProperties(); ++i)
        if (const auto name = moduleState.getPropertyName (i); name.toString().matchesWildcard ("cb_*", true))
            names.addIfNotAlreadyThere (moduleState[name].toString());
    return names;
}

// Values that neighbours tell each other

void jcModule::setModuleMeta (const juce::String& name, const juce::var& value)
{
    {
        const juce::ScopedLock lock (moduleLock);
        const auto known = std::find_if (moduleMetaValues.begin(), moduleMetaValues.end(),
                                         [&] (auto& pair) { return pair.first.equalsIgnoreCase (name); });
        if (known != moduleMetaValues.end())
            known->second = value;
        else
            moduleMetaValues.emplace_back (name, value);
    }
    // Posted after the inner scope has released moduleLock, as the engine may need locks that come
    // before it. The message goes out even when the value is the same as before.
    engine.postModuleMessage (*this, "modulemetachanged", value, false);
}

void jcModule::subscribeModuleMeta (const juce::String& name)
{
    const juce::ScopedLock lock (moduleLock);
    // Names that differ only in case count as one.
    metaSubscriptions.addIfNotAlreadyThere (name, true);
}

void jcModule::requestModuleMeta() { engine.postModuleMessage (*this, "modulemetarequest", 0, false); }

juce::var jcModule::getModuleMeta (const juce::String& name) const
{
    const juce::ScopedLock lock (moduleLock);
    for (auto& [known, value] : moduleMetaValues)
        if (known.equalsIgnoreCase (name))
            return value;
    return {};
}

juce::StringArray jcModule::getMetaSubscriptions() const
{
    juce::StringArray names;
    {
        const juce::ScopedLock lock (moduleLock);
        names = metaSubscriptions;
    }
    // Drops the names that one of the module's own circuits knows. Only the copy shrinks, so a
    // subscription counts again once no circuit knows its name.
    names.strings.removeIf (
        [this] (const juce::String& name)
        {
            return std::any_of (circuits.begin(), circuits.end(),
                                [&] (const auto& circuit)
                                {
                                    const auto* const knower = dynamic_cast<const MetaKnower*> (circuit.get());
                                    return knower != nullptr && knower->knowsModuleMeta (name);
                                });
        });
    return names;
}

// What circuits reach through their module

juce::CriticalSection* jcModule::getEngineAudioLock() { return &engine.getLocks().audio; }

// The list of holds is only touched while the module is held.

void jcModule::holdEngine()
{
    // Made before it enters the list, because its constructor takes the analysis lock under which
    // the list may be touched.
    auto hold = std::make_unique<Preparation> (*this);
    holds.push_back (std::move (hold));
}

void jcModule::releaseEngine()
{
    // Needs an earlier holdEngine(), since the list may not be empty here. The hold leaves the
    // list first and lets go of its locks only when this variable dies at the end of the method.
    // Nested holds end in reverse order.
    const auto hold = std::move (holds.back());
    holds.pop_back();
}

void jcModule::setEngineValue (const juce::String& name, const juce::var& value)
{
    engine.setValue (name, value, true, true);
}

juce::File jcModule::getPresetFolder()
{
    // "Amp Player" and "Amp" thus share one folder.
    const auto kind = safeName (getDisplayText().replace (" Player", "", true));
    return kind.isEmpty() ? juce::File() : getSharedFile ("module presets/" + kind);
}

juce::Result jcModule::createFolderModule (const juce::String& name)
{
    const auto folder = getPresetFolder();
    // An empty File means that no folder can be named, and it fails here before anything is
    // written.
    const auto created =
        folder != juce::File() ? folder.createDirectory() : juce::Result::fail ("There is no data folder.");
    if (created.failed())
        return juce::Result::fail ("Could not create folder for module presets.\n" + created.getErrorMessage());

    // An existing preset isn't overwritten: beside "Lead.k4module" the next one becomes "Lead
    // (2).k4module".
    return engine.saveModulePreset (this,
                                    folder.getChildFile (makeSafeName (name) + ".k4module").getNonexistentSibling());
}
