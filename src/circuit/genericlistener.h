#pragma once

#include <juce_core/juce_core.h>

/** The named messages that panels, controls, dialogs, circuits and the engine exchange. A receiver that doesn't know
    a name ignores it and answers nothing. */
class genericlistener
{
public:
    virtual ~genericlistener() = default;

    virtual void say (const juce::String& /*name*/, const juce::var& /*value1*/ = {}, const juce::var& /*value2*/ = {},
                      const juce::var& /*value3*/ = {})
    {
    }

    virtual juce::var ask (const juce::String& /*name*/, const juce::var& /*value1*/ = {},
                           const juce::var& /*value2*/ = {}, const juce::var& /*value3*/ = {})
    {
        return {};
    }
};
