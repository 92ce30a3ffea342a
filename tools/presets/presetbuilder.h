#pragma once

#include "common/userdoor.h"
#include "engine/jcengine/jcengine.h"

#include <stdexcept>

struct Failure : std::runtime_error
{
    explicit Failure (const juce::String& text) : std::runtime_error (text.toStdString()) {}
};

/** What the system would tell the player ends the build: a preset that needs a word to the player isn't finished. */
struct StrictDoor : UserDoor
{
    static inline juce::String complaint;
    void notify (const juce::String&, const juce::String& text) override { complaint = text; }
    void ask (const UserQuestion& question, Answer) override { complaint = question.text; }
};

juce::String requireText (const juce::XmlElement& element, const char* attribute);

/** Reads the description of a bank. */
std::unique_ptr<juce::XmlElement> readBank (const juce::File& source);

/** Builds the rig that a <preset> describes, as a player would. */
void buildRig (jcEngine& engine, const juce::XmlElement& preset);
