#pragma once

#include <juce_core/juce_core.h>

/** Parses XML that may come from anywhere; null when it is damaged, and then `error` says why. juce::XmlDocument would
    not survive all of it: it calls itself for every level, and expands the text's own entities without end. Here a text
    of very many levels, which no file of ours has, counts as damaged, and such entities aren't expanded. */
std::unique_ptr<juce::XmlElement> parseForeignXml (const juce::String& text, juce::String* error = nullptr);
