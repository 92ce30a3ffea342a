/*
 * Reads and sets a module's parameters by name, for its panel, the host's automation and MIDI. The
 * module's own names are dealt with first; other names go to the circuits that map them, directly
 * or through the engine's queue when a circuit takes long. Automation and MIDI maps tie names to
 * host slots and messages. Both are guarded by moduleLock, which is released before a circuit is
 * read or changed. Changes that alter the processing order only set needsRebuild, and the next
 * block acts on it.
 */
#include "engine/modules/jcmodule.h"

// Reading

juce::var jcModule::getParameter (const juce::String& name)
{
    if (name.isEmpty())
        return {};
    if (name.equalsIgnoreCase ("MODULE_ENABLE"))
        return isEnabled() ? 1 : 0;
    if (name.equalsIgnoreCase ("MODULE_FRIENDLY_NAME"))
        return getStateProperty ("MODULE_FRIENDLY_NAME", "");
    if (name.equalsIgnoreCase ("MODULE_SPECIALIZED_VIEW"))
        return getStateProperty ("MODULE_SPECIALIZED_VIEW");

    // What was just set reads back at once, also while it waits for the parameter thread.
    if (auto queued = engine.findQueuedValue (*this, name); !queued.isVoid())
        return queued;
    if (auto delivering = engine.getDeliveringValue (*this, name); !delivering.isVoid())
        return delivering;

    // The first circuit with an answer wins, and those in the processing order are asked before
    // the rest. The second loop reaches circuits that the snapshot doesn't hold.
    for (auto* circuit : order.getSnapshot())
        if (auto value = circuit->readMappedParameter (name); !value.isVoid())
            return value;
    for (auto& circuit : circuits)
        if (auto value = circuit->readMappedParameter (name); !value.isVoid())
            return value;
    return getStateProperty (name);
}

juce::var jcModule::getCircuitParameter (const juce::String& name) const
{
    // Takes the circuit's own parameter name, not the mapped one, and doesn't look at values still
    // in the queue. The result is void if no circuit knows the name.
    for (auto& circuit : circuits)
        if (auto value = circuit->getParameterRaw (name); !value.isVoid())
            return value;
    return {};
}

// Setting

bool jcModule::handleParameter (const juce::String& name, const juce::var& value, bool refreshView)
{
    engine.wakeAllModules();

    if (setModuleValue (name, value))
    {
        if (refreshView)
            refresher.isDue = true;
        return true;
    }
    if (name.equalsIgnoreCase ("import_user_irs"))
    {
        chooseUserImpulses();
        return true;
    }

    // All circuits are looked at before anything is set, since one slow circuit sends the change
    // through the queue for all of them. If two circuits map the name and one is slow, the value
    // is posted once and neither is set here.
    bool isMapped = false, takesLong = false;
    for (auto& circuit : circuits)
        if (circuit->isMappedName (name))
        {
            isMapped = true;
            takesLong = takesLong || circuit->needsAsyncRefresh();
        }

    if (takesLong)
        engine.postModuleMessage (*this, name, value, refreshView);
    else if (isMapped)
        setParameterOnAllCircuits (name, value, refreshView);

    if (isMapped && refreshView)
        tellHost (name); // neither the host nor the view has moved it
    return true;
}

/** Something has moved a control past the host, which hears of it soon. Without a name it may have been any. */
void jcModule::tellHost (const juce::String& name)
{
    {
        // Only marks the entries. readAutomationSlot fetches the value later, when it can do so
        // without the lock.
        const juce::ScopedLock lock (moduleLock);
        for (auto& entry : automationMap)
            entry.needsRefresh = entry.needsRefresh || name.isEmpty() || entry.param_map == name;
    }
    engine.requestAutomationRefresh();
}

void jcModule::setEnabled (bool shouldBeEnabled)
{
    // Set before the host is told, because the refresh reads the switch back through getParameter.
    enabledFlag = shouldBeEnabled;
    tellHost ("MODULE_ENABLE");
}

/** The names that are the module's own. */
bool jcModule::setModuleValue (const juce::String& name, const juce::var& value)
{
    // The value is ignored: a 1 sent to a module that is on turns it off. Whoever needs a certain
    // state calls setEnabled.
    if (name.equalsIgnoreCase ("MODULE_ENABLE"))
    {
        setEnabled (!isEnabled());
        return true;
    }
    if (name.equalsIgnoreCase ("MODULE_FRIENDLY_NAME"))
        return setStateProperty ("MODULE_FRIENDLY_NAME", value);

    if (!name.equalsIgnoreCase ("MODULE_SPECIALIZED_VIEW"))
        return false;
    // Stored before the editor asks the panel whether it needs a reload, so that the answer can
    // take the new view into account.
    keepStateProperty ("MODULE_SPECIALIZED_VIEW", value);
    tellEditor (
        [this] (EngineEditor& editor)
        {
            if (moduleGui != nullptr && moduleGui->needsReload())
                editor.queueModuleGuiUpdate (*this);
        });
    return true;
}

bool jcModule::setParameterOnAllCircuits (const juce::String& name, const juce::var& value, bool refreshView)
{
    engine.wakeAllModules();
    // Every circuit that maps the name gets the value. The flag is only raised here, never
    // cleared, so a rebuild that another change has asked for isn't lost.
    for (auto& circuit : circuits)
        if (circuit->setMappedParameter (name, value))
            needsRebuild = true;
    if (refreshView)
        refresher.isDue = true;
    return true;
}

void jcModule::setCircuitParameter (const juce::String& name, const juce::var& value)
{
    engine.wakeAllModules();
    // Unlike setParameterOnAllCircuits, this goes by the circuit's own parameter name and stops at
    // the first circuit that has it.
    for (auto& circuit : circuits)
        if (!circuit->getParameterRaw (name).isVoid())
        {
            circuit->setParameter (name, value, true);
            return;
        }
}

void jcModule::triggerTrueBypassToggle() { setCircuitParameter ("iTrueBypassToggle", 1); }

void jcModule::broadcastToCircuits (const juce::String& name, const juce::var& value)
{
    for (auto& circuit : circuits)
        circuit->parameterChanged (name, value);
}

// Resampling

int jcModule::getResamplePreference() const { return getStateProperty ("iResamplePreference", -1); }

void jcModule::setPreferedResampling (int preference)
{
    // -1 means that the module has no preference of its own: the state gets an empty value and the
    // default applies.
    keepStateProperty ("iResamplePreference", preference == -1 ? juce::var() : juce::var (preference));
    resamplePreference = preference == -1 ? defaultResamplePreference : preference;
    engine.setPresetModified (true);
    // Comes last, since preparing chooses the resampling mode from resamplePreference.
    engine.reprepareAside (*this);
}

// Host automation

std::optional<MappingTarget> jcModule::findMappingTarget (const juce::String& name) const
{
    // The range of a mapping comes from the control on the panel. Without a panel or such a
    // control there is no target, and the setters below then just remove the old mapping.
    if (moduleGui != nullptr)
        if (const auto control = moduleGui->findControl (name))
            return MappingTarget::forControl (*control);
    return {};
}

namespace
{
template <typename Entry>
void removeFirst (std::vector<Entry>& map, const juce::String& name)
{
    // Names are compared exactly, case included. The caller holds moduleLock.
    const auto entry = std::find_if (map.begin(), map.end(), [&] (auto& e) { return e.param_map == name; });
    if (entry != map.end())
        map.erase (entry);
}

automationMapEntry* findSlot (std::vector<automationMapEntry>& map, int slot)
{
    // If several entries share a slot, the oldest is found. The pointer is good only while the
    // caller holds moduleLock and the map keeps its size.
    for (auto& entry : map)
        if (entry.automation_type == slot)
            return &entry;
    return nullptr;
}
} // namespace

void jcModule::setAutomationMapping (const juce::String& name, int slot, const juce::var& currentValue)
{
    const auto target = findMappingTarget (name);
    {
        const juce::ScopedLock lock (moduleLock);
        removeFirst (automationMap, name);
        if (!target)
            return;

        automationMapEntry entry;
        entry.param_map = name;
        entry.automation_type = slot;
        entry.target = *target;
        if (name == "MODULE_ENABLE")
        {
            // The module's switch gets a plain range up to 1 whatever its button has, and its
            // position comes from isEnabled, not from currentValue.
            entry.target = {};
            entry.target.fMax = entry.target.fTipMax = 1.0f;
            entry.target.fLog = 0.0f;
            entry.setNormalisedValue (isEnabled() ? 1.0f : 0.0f);
        }
        else if (entry.target.iTargetType != ControlType::unmappable)
            entry.setNormalisedValue (entry.target.normalise (currentValue));
        automationMap.push_back (entry);
    }
    // Outside the block above, so that the engine isn't called with moduleLock held.
    engine.requestAutomationRefresh();
}

void jcModule::removeAutomationMapping (const juce::String& name)
{
    {
        const juce::ScopedLock lock (moduleLock);
        removeFirst (automationMap, name);
    }
    engine.requestAutomationRefresh();
}

int jcModule::getAutomationType (const juce::String& name) const
{
    const juce::ScopedLock lock (moduleLock);
    for (auto& entry : automationMap)
        if (entry.param_map == name)
            return entry.automation_type;
    return -1;
}

/** A copy of the slot's first entry. One that came from a preset reads its parameter first, without the lock: circuits
   may take the engine's audio lock to answer. */
std::optional<automationMapEntry> jcModule::readAutomationSlot (int slot)
{
    const auto find = [this, slot]() -> std::optional<automationMapEntry>
    {
        const juce::ScopedLock lock (moduleLock);
        if (const auto* entry = findSlot (automationMap, slot))
            return *entry;
        return {};
    };

    auto entry = find();
    if (entry && entry->needsRefresh)
    {
        const auto current = getParameter (entry->param_map);
        const juce::ScopedLock lock (moduleLock);
        // Looked up again, because the map may have changed while the lock was free. If the entry
        // no longer needs a refresh, the newer position stays. find then takes the lock a second
        // time, which a juce::CriticalSection allows on the same thread.
        if (auto* stored = findSlot (automationMap, slot); stored != nullptr && stored->needsRefresh)
            stored->followParameter (current);
        entry = find();
    }
    return entry;
}

bool jcModule::getAutomationValue (int slot, float& value)
{
    const auto entry = readAutomationSlot (slot);
    if (!entry)
        return false;
    value = entry->normalisedValue;
    return true;
}

bool jcModule::setAutomationValue (int slot, float hostValue, bool exact)
{
    auto entry = readAutomationSlot (slot);
    if (!entry)
        return false;

    // Captures the position before the next line overwrites it in the copy; it is needed again for
    // the queued value. Unless exact is set, small steps are taken for rounding: from 0.5, a host
    // value of 0.5004 changes nothing, while 0.502 goes on.
    const auto isCurrent = [exact, current = entry->normalisedValue] (float x)
    { return exact ? x == current : std::abs (x - current) < 0.001f; };
    entry->setNormalisedValue (hostValue);
    if (isCurrent (entry->normalisedValue))
        return true;

    // The player's own change is still on its way to the circuits: it has the last word.
    if (entry->isPlayers)
        if (const auto queued = engine.findQueuedValue (*this, entry->param_map);
            !queued.isVoid() && isCurrent (entry->target.normalise (queued)))
            return true;

    // entry is a copy, so the map has to be updated separately. This comes before the change is
    // posted, so the host reads back its own value at once.
    storeAutomationValue (slot, hostValue, false);
    const auto value = entry->getParameterValue();

    // Sets the flag directly, since setEnabled would report the change back to the host it came
    // from. Other values go through the queue even when no circuit is slow.
    if (entry->param_map == "MODULE_ENABLE")
        enabledFlag = (double) value >= 0.5;
    else if (!value.isVoid())
        engine.postModuleMessage (*this, entry->param_map, value, true);
    return true;
}

// Only notes the position and marks it as the player's; no circuit changes. setAutomationValue
// relies on the mark to let a queued change of the player win over the host.
void jcModule::applyHostAutomation (int slot, float value) { storeAutomationValue (slot, value, true); }

void jcModule::storeAutomationValue (int slot, float value, bool isPlayers)
{
    const juce::ScopedLock lock (moduleLock);
    if (auto* entry = findSlot (automationMap, slot))
    {
        entry->setNormalisedValue (value);
        entry->isPlayers = isPlayers;
    }
}

// MIDI

void jcModule::setMidiMapping (const juce::String& name, const juce::MidiMessage& learned)
{
    const auto target = findMappingTarget (name);

    const juce::ScopedLock lock (moduleLock);
    // Only the old entry of this name goes. One message may therefore move several parameters, and
    // findMidiEntries returns all of them.
    removeFirst (midiMap, name);
    if (!target)
        return;

    auto entry = midiMapEntry::forMessage (learned);
    entry.param_map = name;
    entry.target = *target;
    midiMap.push_back (entry);
}

void jcModule::removeMidiMapping (const juce::String& name)
{
    const juce::ScopedLock lock (moduleLock);
    removeFirst (midiMap, name);
}

juce::String jcModule::getMidiMappingText (const juce::String& name) const
{
    const juce::ScopedLock lock (moduleLock);
    for (auto& entry : midiMap)
        if (entry.param_map == name)
            return entry.getText();
    return {};
}

/** Copies, since changes are applied without the lock: circuits take the engine's audio lock for them, and whoever
    saves a preset holds that one first. */
std::vector<midiMapEntry> jcModule::findMidiEntries (const juce::MidiMessage& message) const
{
    std::vector<midiMapEntry> entries;
    const juce::ScopedLock lock (moduleLock);
    std::copy_if (midiMap.begin(), midiMap.end(), std::back_inserter (entries),
                  [&] (const auto& entry) { return entry.matches (message); });
    return entries;
}

bool jcModule::handleMidi (const juce::MidiMessage& message, bool isAgain, bool isOvertaken)
{
    bool isUsed = false;
    for (auto& entry : findMidiEntries (message))
    {
        // The entries are copies, so the change of type below doesn't reach the map.
        const bool isOwnSwitch = entry.param_map == "MODULE_ENABLE";
        if (isOwnSwitch)
            entry.target.iTargetType = ControlType::toggle; // whatever its button on the panel is
        // A later position makes this one needless for a continuous control, but a switch has to
        // follow each message.
        if (isOvertaken && entry.target.iTargetType == ControlType::continuous)
            continue;
        const auto getCurrentValue = [&] { return static_cast<int> (getParameter (entry.param_map)); };
        // The current value includes what is still queued, so quick presses build on one another.
        // For the module's switch, a 1 while it is on is dropped, since handleParameter would turn
        // it off; isAgain lifts this.
        const auto value = entry.getParameterValue (message, getCurrentValue);
        // The own switch toggles whatever it is told.
        if (!value.isVoid() && !(isOwnSwitch && !isAgain && (int) value == getCurrentValue()))
            isUsed |= handleParameter (entry.param_map, value, true);
    }
    return isUsed;
}

void jcModule::followPedals (const std::vector<juce::MidiMessage>& pedals, bool isHeard)
{
    bool isMoved = false;
    for (const auto& pedal : pedals)
        for (const auto& entry : findMidiEntries (pedal))
        {
            if (entry.target.iTargetType != ControlType::continuous)
                continue;
            const auto value = entry.getParameterValue (pedal, {});
            // A pedal that already agrees with its parameter doesn't count as a move, so it can't
            // cause a restart.
            if (getParameter (entry.param_map) == value)
                continue;
            if (isHeard)
                handleParameter (entry.param_map, value, true);
            else
                placeParameter (entry.param_map, value);
            isMoved = true;
        }
    if (!isMoved)
        return;
    // Once for all pedals, after every value is in place: restart applies the declared parameters
    // and brings the circuits to rest there.
    if (!isHeard && isAudioStreaming()) // else it is prepared later
        restart();
    refresher.isDue = true;
    // Without a name it marks every mapped slot, as placeParameter doesn't tell the host of its
    // changes.
    tellHost();
}

void jcModule::placeParameter (const juce::String& name, const juce::var& value)
{
    // For circuits that aren't slow, the value is only declared and takes effect when the
    // parameters are next applied. One mapped name may stand for several parameters of a circuit,
    // and each of them gets it.
    for (auto& circuit : circuits)
        if (circuit->needsAsyncRefresh())
            circuit->setMappedParameter (name, value); // which analyses it anew
        else
            for (const auto& [parameter, external] : circuit->getParameterMap())
                if (external == name)
                    circuit->declareParameter (parameter, value, true);
}
