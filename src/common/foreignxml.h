#pragma once

#include <juce_core/juce_core.h>

/** Parses XML that may come from anywhere, and that is all XML: juce::parseXML and juce::XmlDocument hang at some valid
    texts and crash at others. Null when the text is damaged, and then `error` says what and in which line. Texts of
   very many levels or names, which no file of ours has, count as damaged. Entities that a text defines for itself stay
   as they are written. */
std::unique_ptr<juce::XmlElement> parseForeignXml (const juce::String& text, juce::String* error = nullptr);

/** The same for a file; null when it can't be read. */
std::unique_ptr<juce::XmlElement> parseForeignXml (const juce::File& file, juce::String* error = nullptr);
