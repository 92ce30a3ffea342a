#pragma once

#include "engine/modules/mappingtarget.h"

/** A parameter of a module that follows a host-automation slot. */
struct automationMapEntry
{
    juce::String param_map;  ///< the name that the parameter's control uses
    int automation_type = 0; ///< the slot
    MappingTarget target;

    bool needsRefresh = true;   ///< the value has to be read from the parameter before the host may see it
    float normalisedValue = -1; ///< the last host value
    bool isPlayers = false;     ///< which the player's hand has made, and not the host

    static automationMapEntry fromTree (const juce::ValueTree& tree);
    juce::ValueTree toTree() const;

    /** Takes a host value. Positions snap to the lower edge of their band. */
    void setNormalisedValue (float x);

    /** Takes what the parameter has become. Where that is what the host's last value made of it, this one stays. */
    void followParameter (const juce::var& value);

    /** What the parameter becomes at the stored value; void for nothing. */
    juce::var getParameterValue() const;
};
