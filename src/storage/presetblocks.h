#pragma once

#include <juce_data_structures/juce_data_structures.h>

/** One record of a preset: what it describes, a tree of values, and raw bytes for what fits no tree. */
struct PresetBlock
{
    juce::Uuid id{ juce::Uuid::null() };
    juce::ValueTree tree;
    juce::MemoryBlock data;
};

// Presets, the state that a host keeps and module presets are such records one after the other. Each stands behind a
// frame that tells its size, a checksum and how much follows, so that a damaged or shortened preset is found out before
// anything is replaced.

enum class PresetFault
{
    none,
    tooShort,    ///< no room for a frame
    foreign,     ///< not a preset of this system
    damagedTree, ///< the tree is cut or changed
    damagedData, ///< the raw bytes are cut or changed
    incomplete   ///< whole records, but the last ones are missing
};

/** Appends the records to the destination. */
void writePresetBlocks (const std::vector<PresetBlock>& blocks, juce::MemoryBlock& destination);

/** Reads records up to the end or the first fault; `blocks` then holds those before it. Nothing at all is a preset
    without records. */
PresetFault readPresetBlocks (const juce::MemoryBlock& source, std::vector<PresetBlock>& blocks);
