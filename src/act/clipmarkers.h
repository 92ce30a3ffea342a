#pragma once

#include "dsp/alignedbuffer.h"
#include <optional>

/** A passage of a recording, in samples. */
struct ClipSection
{
    int start = 0, length = 0;
};

/** The passages of a test recording that came back from an amplifier. */
struct ClipSections
{
    ClipSection noise, wobble, response, demo;
};

/** Finds the passages between the marker tones. Nothing for a recording of something else. */
std::optional<ClipSections> findClipMarkers (const alignedbuffer<float>& clip, double sampleRate);

/** How many of the markers follow each other in their order. Other music hardly ever has two. */
int countClipMarkers (const alignedbuffer<float>& clip, double sampleRate);
