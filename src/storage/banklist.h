#pragma once

#include "storage/jpresetmanager.h"

/** How banks and presets lie in the shared folder. */
namespace banklist
{
/** The names of a folder's order file: the first is written, the second is what older programs left. */
constexpr auto orderFileName = "K5_sort.txt";
constexpr auto oldOrderFileName = "sort.txt";

/** Pictures lie beside the presets of a bank and beside the banks; such a folder is neither. */
bool isCustomizationFolder (const juce::String& name);

/** Whether an id can name the folder of a bank or preset: one plain component that isn't taken by something else, and
    that a line of an order file can hold. */
bool isUsableId (const juce::String& id);

/** The names of the folders in a folder, sorted. A bank may hold tens of thousands. Nothing when the disk can't tell
    them all: whoever took the rest for missing would lose them. */
std::optional<std::vector<juce::String>> findFolders (const juce::File& folder);

/** The lines of a text file, without empty ones and repetitions. */
juce::StringArray readLines (const juce::File& file);

/** Every line ends in CR LF. */
juce::Result writeLines (const juce::File& file, const juce::StringArray& lines);

/** The ids in the order that the folder's order file gives; nothing when that can't be read. */
std::optional<juce::StringArray> readOrder (const juce::File& folder);

/** A preset gets a new id in each bank that it moves to. Gigs, hosts and other programs go on knowing it by an old one,
    so the folder of all banks keeps a list of where presets went. */
juce::Result noteMove (const juce::File& presetsFolder, const PresetIds& from, const PresetIds& to);
/** Nothing when that list can't be read. */
std::optional<juce::StringArray> readMoves (const juce::File& presetsFolder);
/** Where a preset is that was there once. */
PresetIds followMoves (const juce::StringArray& moves, const PresetIds& from);

struct Banks
{
    std::vector<bankinfo> list;

    /** Order files that don't name all banks and presets, because some are new, and what they should say. None when the
        disk didn't tell everything. */
    std::vector<std::pair<juce::File, juce::StringArray>> outdatedOrders;
};

/** Reads all banks: the player's in the first folder, the factory's in the second. What is as it was when the known
    banks were read isn't read again, and what can't be read stays as it is known. Ends early when the thread shall.

    Who knows what has changed names it, an empty preset for all of a bank: then nothing else that is known is looked
    at. */
Banks readBanks (const juce::File& presetsFolder, const juce::File& packedFolder,
                 const std::vector<bankinfo>& knownBanks = {}, const std::vector<PresetIds>& changed = {});

/** Finishes or undoes the saves and deletions in all of them that programs which ended meanwhile have begun, and
    removes what they left beside the folders. */
void tidyUpBanks (const juce::File& presetsFolder, const juce::File& packedFolder);

/** Removes what such programs left inside the presets. There may be tens of thousands, so others may save meanwhile:
    they share the marker. */
void tidyUpPresets (const juce::File& presetsFolder, const juce::File& packedFolder, const juce::File& marker);
} // namespace banklist
