#pragma once

#include "engine/modules/moduleview.h"
#include <juce_data_structures/juce_data_structures.h>

/** Turns a control's taper into the way that MIDI moves it: exponential between 0 and 1, or straight for a factor below
    0.01 (-1 stands for "no taper"). */
float logTaper (float x, float factor);

/** What a host-automation or MIDI mapping drives: the range that the parameter's control had when the player made the
    mapping. Saved with it, so that it works without the view. */
struct MappingTarget
{
    ControlType iTargetType = ControlType::continuous;
    float fMin = 0, fMax = 0;       ///< parameter values at the ends of a continuous control
    float fTipMin = 0, fTipMax = 0; ///< what the control showed there
    float fLog = -1;
    int iMin = 0, iMax = 0; ///< first and last position

    static MappingTarget forControl (const ControlRange& control);
    static MappingTarget fromTree (const juce::ValueTree& tree);
    void writeTo (juce::ValueTree& tree) const;

    float valueAt (float x) const { return fMin + (fMax - fMin) * x; }

    /** The position whose band x falls in; the bands are equally wide. */
    int positionAt (float x) const;

    /** Where a parameter value lies in 0..1: the lower edge of its band for a position. */
    float normalise (const juce::var& value) const;
};
