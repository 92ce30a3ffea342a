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

/** The way in which the first profiler reads test recordings: it only needs where each marker is loudest. Its passages
    are the noise and the demonstration. */
std::optional<ClipSections> findLoudestMarkers (const alignedbuffer<float>& clip, double sampleRate);
