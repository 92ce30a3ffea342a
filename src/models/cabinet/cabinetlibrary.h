#pragma once

#include <juce_core/juce_core.h>

#include <memory>
#include <optional>

#include "circuit/moduleinterface.h"
#include "storage/simplearchive.h"

/** The library of cabinets and microphones: two folders, "cabs" and "mikes", whose items are folders or archives.
    Names come from presets and may be older than the library. */
namespace cabinetLibrary
{

enum class Kind
{
    cabinet,
    microphone
};

/** The folder of a kind, below a root that is named relative to the shared folder. Empty for a name that leaves it. */
juce::File getFolder (const juce::String& contentsRoot, Kind kind);

/** Null when there is no such item, not even under the name that it has today. */
std::unique_ptr<jSimpleArchive> openItem (const juce::File& folder, const juce::String& name, Kind kind);

/** How a microphone hears the speaker. Recordings may exist for each way. */
enum class Hearing
{
    unknown,
    omni,
    onAxis,
    offAxis
};

/** Unknown when the microphone doesn't tell what it is. */
Hearing findHearing (const jSimpleArchive& microphone, bool turnedOffAxis);

/** The entry with a recording: the one for this way of hearing, else the one for all. Empty when there is neither. */
juce::String findRecording (const jSimpleArchive& cabinet, int number, Hearing hearing);

/** What a cabinet's "meta.xml" says. */
struct CabinetMeta
{
    juce::String speakerImpedance;
    juce::StringArray postFilters; ///< texts for genfilter::applySpec

    /** Where the microphone stood for the recording. */
    bool hasRecording = false, hasPosition = false;
    double x = 0, y = 0;      ///< in percent of the cabinet, the centre being 50, 50
    double extraDistance = 0; ///< inches
};

/** Nothing without a readable file. */
std::optional<CabinetMeta> readMeta (const jSimpleArchive& cabinet, int recording, bool withHorn);

/** Tells the player of an impulse file, named in the shared folder, that isn't there. False when it is. */
bool reportMissingImpulse (II_module& module, const juce::String& name);

// Stepping through a list. An empty answer means that there is nothing to step to.

/** The next item of a kind: in the order of "sort.txt", around its ends, or else by name and up to the ends. */
juce::String stepItem (const juce::File& folder, const juce::String& current, int step);

/** The next file of the folder in which the current one lies; both names are relative to `root`. */
juce::String stepFile (const juce::File& root, const juce::String& current, int step);

} // namespace cabinetLibrary
