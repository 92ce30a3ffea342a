#pragma once

#include <juce_data_structures/juce_data_structures.h>

/** Value trees as XML that people can read and write, with the type of every value kept.

    A plain number is an int under a name like "iSync", a bool under one like "bEnabled" and a double under any other.
    What would be read otherwise carries its type: "int:5", "int64:5", "double:5", "bool:true", "text:5" or "binary:"
   and base64. */
juce::ValueTree valueTreeFromXml (const juce::XmlElement& xml);

/** Null when a name or value can't stand in XML. */
std::unique_ptr<juce::XmlElement> valueTreeToXml (const juce::ValueTree& tree);
