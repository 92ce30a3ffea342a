#pragma once

#include <juce_core/juce_core.h>
#include <memory>

/** The entry of that name in the file "K5_act.xml" of the shared folder, which tunes the tone matching. Null when the
    file or the entry is missing. */
std::unique_ptr<juce::XmlElement> readActSettings (const juce::String& name);
