#pragma once

#include "render/options.h"
#include <juce_audio_basics/juce_audio_basics.h>
#include <memory>

/** A part of the system that is ready to play. */
class renderplayer
{
public:
    virtual ~renderplayer() = default;

    /** Gets everything ready. Called once, after the first changes. */
    virtual void prepare() = 0;

    /** Changes a parameter; when it returns, whatever had to be analysed anew is in place. */
    virtual void change (const juce::String& name, const juce::String& value) = 0;

    /** Plays a block in place. */
    virtual void play (float* const* channels, int count) = 0;
};

std::unique_ptr<renderplayer> createModulePlayer (const renderoptions& options);
std::unique_ptr<renderplayer> createPresetPlayer (const renderoptions& options);
