#pragma once

#include "storage/presetids.h"

#include <juce_data_structures/juce_data_structures.h>

/** The level of a pickup that nobody has measured. */
inline constexpr double standardPickupRms = 1.0000515;

/** Beats per minute, where neither a host nor the preset says them. */
inline constexpr double standardTempo = 120.0;

/** A setting that every preset holds. */
struct EngineSetting
{
    const char* name;
    juce::var defaultValue;
};

/** The engine-wide settings of a preset: a tree of named values, safe to use from any thread but the audio thread. */
class EngineSettings
{
public:
    /** What every preset holds, in the order in which a new one is filled. */
    static const std::vector<EngineSetting>& getDefaults();

    /** The stored value, else the default of that name, else void. Names compare without regard to case. */
    juce::var get (const juce::String& name) const;
    bool contains (const juce::String& name) const;
    void set (const juce::String& name, const juce::var& value);
    void remove (const juce::String& name);

    /** Of the preset that these settings were loaded from or saved to. */
    PresetIds getPresetIds() const;
    void setPresetIds (const PresetIds& ids);
    /** For settings that are still to be saved or loaded. */
    static void writePresetIds (juce::ValueTree& settings, const PresetIds& ids);
    /** Does nothing when another preset was loaded meanwhile. */
    void replacePresetIds (const PresetIds& current, const PresetIds& next);

    /** The level of the pickup that new presets start with: the player's own, once it was saved. */
    static double getDefaultPickupRms();
    static bool saveDefaultPickupRms (const juce::String& rms);

    /** A copy of its own. */
    juce::ValueTree getTree() const;
    void setTree (const juce::ValueTree& newTree);

private:
    juce::Identifier findStored (const juce::String& name) const;

    juce::CriticalSection lock;
    juce::ValueTree tree{ "preset" };
};
