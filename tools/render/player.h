#pragma once

#include "render/options.h"
#include <juce_audio_basics/juce_audio_basics.h>
#include <memory>

/** A part of the system that is ready to play. */
class RenderPlayer
{
public:
    virtual ~RenderPlayer() = default;

    /** Gets everything ready. Called once, after the first changes. */
    virtual void prepare() = 0;

    /** Changes a parameter. What plays next waits for whatever has to be analysed anew. */
    virtual void change (const juce::String& name, const juce::String& value) = 0;

    /** Plays a block in place. */
    virtual void play (float* const* channels, int count) = 0;
};

std::unique_ptr<RenderPlayer> createModulePlayer (const RenderOptions& options);
std::unique_ptr<RenderPlayer> createPresetPlayer (const RenderOptions& options);
