#pragma once

#include "engine/matching/frequencyprofile.h"

/** Hands the spectrum of a profile to a graph: decibels as packed floats, and void while nothing has changed since the
    last time. The graph gets zeros where the profile was made for another sample rate. */
class SpectrumFetch
{
public:
    juce::var fetch (const frequencyprofile* profile, double sampleRate);

private:
    int lastChange = nextInstanceNumber();
};
