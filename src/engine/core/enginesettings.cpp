/*
 * Holds an engine's settings in a value tree and falls back to a table of defaults for names that
 * aren't stored. Reading, writing and removing go through findStored, which ignores case. One
 * re-entrant lock guards the tree, so methods that need several steps hold it and call the simpler
 * ones inside.
 */
#include "engine/core/enginesettings.h"

#include "storage/sharedfolder.h"

static constexpr auto pickupRmsOption = "default_pickup_rms";

const std::vector<EngineSetting>& EngineSettings::getDefaults()
{
    // Built once, at the first call. The values are never copied into the tree, so removing a
    // setting brings its default back.
    static const std::vector<EngineSetting> defaults{
        { "bEnableStompsA", 1 },
        { "bEnableStompsB", 1 },
        { "bEnableAmpsA", 1 },
        { "bEnableAmpsB", 1 },
        { "bEnableEffectsA", 1 },
        { "bEnableEffectsB", 1 },
        { "monoize", 1 },
        { "tempoChanged", standardTempo },
        { "pickup_rms", standardPickupRms },
        { "pickup_rms_enabled", 0 },
        { "inputadjustdb", 0.0 },
        { "outputadjustdb", 0.0 },
        { "noisegate", 0.0 },
        { "chain_mix", 0.5 },
        { "chain_b_invert", 0 },
        { "chain_a_pan", 0.5 },
        { "chain_b_pan", 0.5 },
        { "chain_a_delay_ms", 0.0 },
        { "chain_b_delay_ms", 0.0 },
        { "outputfilter_enable", 0 },
        { "outputfilter_1_db", 0.0 },
        { "outputfilter_2_db", 0.0 },
        { "outputfilter_3_db", 0.0 },
        { "outputfilter_4_db", 0.0 },
        { "outputfilter_5_db", 0.0 },
        { "outputfilter_0_hz", 25.0 },
        { "outputfilter_1_hz", 180.0 },
        { "outputfilter_2_hz", 300.0 },
        { "outputfilter_3_hz", 600.0 },
        { "outputfilter_4_hz", 1000.0 },
        { "outputfilter_5_hz", 4000.0 },
        { "outputfilter_6_hz", 19000.0 },
        { "compression_threshold", 0.08 },
        { "compression_bass_hz", 85.0 },
        { "compression_gain_db", 4.0 },
        { "compression_amount", 0.0 },
        { "compression_enable", 0 },
        { "compression_attack_ms", 20.0 },
        { "IM_LOW", 0.0 },
        { "IM_MID", 0.0 },
        { "IM_HIGH", 0.0 },
        { "IM_LPF", 15000.0 },
        { "OM_LOW", 0.0 },
        { "OM_MID", 0.0 },
        { "OM_HIGH", 0.0 },
    };
    return defaults;
}

// Returns the name in its stored spelling, or a null identifier. The caller must hold the lock,
// since the tree may not change during the walk.
juce::Identifier EngineSettings::findStored (const juce::String& name) const
{
    for (int i = 0; i < tree.getNumProperties(); ++i)
        if (tree.getPropertyName (i).toString().equalsIgnoreCase (name))
            return tree.getPropertyName (i);
    return {};
}

juce::var EngineSettings::get (const juce::String& name) const
{
    {
        const juce::ScopedLock sl (lock);
        if (const auto stored = findStored (name); stored.isValid())
            return tree[stored];
    }
    // Needs no lock, as the table is constant. "NoiseGate" gives 0.0 here if nothing is stored; a
    // name that is in neither place gives a void value.
    for (const auto& setting : getDefaults())
        if (name.equalsIgnoreCase (setting.name))
            return setting.defaultValue;
    return {};
}

// False for a setting that only has a default, although get returns a value for it.
bool EngineSettings::contains (const juce::String& name) const
{
    const juce::ScopedLock sl (lock);
    return findStored (name).isValid();
}

void EngineSettings::set (const juce::String& name, const juce::var& value)
{
    const juce::ScopedLock sl (lock);
    const auto stored = findStored (name);
    // Reusing the stored spelling avoids a second property that differs only in case.
    tree.setProperty (stored.isValid() ? stored : juce::Identifier (name), value, nullptr);
}

void EngineSettings::remove (const juce::String& name)
{
    const juce::ScopedLock sl (lock);
    if (const auto stored = findStored (name); stored.isValid())
        tree.removeProperty (stored, nullptr);
}

PresetIds EngineSettings::getPresetIds() const
{
    // Held over both reads so that the two ids belong together. An id that isn't stored comes back
    // as an empty string, as the table has no default for it.
    const juce::ScopedLock sl (lock);
    return { get ("bank_uuid").toString(), get ("preset_uuid").toString() };
}

void EngineSettings::setPresetIds (const PresetIds& ids)
{
    const juce::ScopedLock sl (lock);
    set ("bank_uuid", ids.bank);
    set ("preset_uuid", ids.preset);
}

// Works on the caller's own tree and therefore takes no lock.
void EngineSettings::writePresetIds (juce::ValueTree& settings, const PresetIds& ids)
{
    settings.setProperty ("bank_uuid", ids.bank, nullptr);
    settings.setProperty ("preset_uuid", ids.preset, nullptr);
}

void EngineSettings::replacePresetIds (const PresetIds& current, const PresetIds& next)
{
    // Comparison and change happen under one hold; otherwise ids set by another thread in between
    // would be overwritten.
    const juce::ScopedLock sl (lock);
    if (getPresetIds() == current)
        setPresetIds (next);
}

double EngineSettings::getDefaultPickupRms() { return readOptionNumber (pickupRmsOption, standardPickupRms); }

bool EngineSettings::saveDefaultPickupRms (const juce::String& rms) { return writeOptionString (pickupRmsOption, rms); }

juce::ValueTree EngineSettings::getTree() const
{
    const juce::ScopedLock sl (lock);
    // A plain return would share the data, and the caller could then change it without the lock.
    return tree.createCopy();
}

void EngineSettings::setTree (const juce::ValueTree& newTree)
{
    const juce::ScopedLock sl (lock);
    // Replaces everything: settings that the new tree lacks go back to their defaults.
    tree = newTree.createCopy();
}
