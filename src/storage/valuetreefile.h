#pragma once

#include <juce_data_structures/juce_data_structures.h>

/** Reads a value tree in JUCE's binary form from a file that may come from anywhere. Takes what is there of one that
   ends too early. One of very many levels or properties, which no file of ours has, is invalid. */
juce::ValueTree readValueTree (const juce::MemoryBlock& data);
juce::ValueTree readValueTree (const juce::File& file);

juce::MemoryBlock writeValueTree (const juce::ValueTree& tree);
