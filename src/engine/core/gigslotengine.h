#pragma once

#include "storage/presetids.h"

#include <juce_audio_processors/juce_audio_processors.h>
#include <memory>

class jAudioProcessor;
class jcEngine;

struct EngineDeleter
{
    void operator() (jcEngine* engine) const;
};

/** Holds an engine: the one that a processor plays through, or the one of a gig slot with its preset. */
class GigSlotEngine
{
public:
    GigSlotEngine() = default;
    ~GigSlotEngine() { release(); }
    GigSlotEngine (const GigSlotEngine&) = delete;
    GigSlotEngine& operator= (const GigSlotEngine&) = delete;

    /** Fills the slot with a prepared engine that has loaded the preset. False, with the slot empty, when it can't be
        loaded. */
    bool load (jAudioProcessor& processor, double sampleRate, const PresetIds& ids);

    /** Closes the editor and frees the engine. */
    void release();

    void swapWith (GigSlotEngine& other);

    /** Of the preset that it plays; empty without an engine. */
    PresetIds getPresetIds() const;

    std::unique_ptr<jcEngine, EngineDeleter> engine;
    juce::Component::SafePointer<juce::Component> editorRef;
    juce::uint32 pedalMoves = 0; ///< of the player's board that the engine knows. The audio thread's.
};
