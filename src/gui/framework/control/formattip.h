#pragma once

#include <juce_core/juce_core.h>

/** Writes a number into a text as printf would, for formats that come from strangers: it knows "%%" and one numeric
    conversion ("%.1f", "%+5.2g", "%d"...); all else stays as it is. */
juce::String formatNumber (const juce::String& format, double number);

/** A tip with its value, which may be a number or a text ("%s"). Where the format says "jGain2Db" a linear gain is
   shown in decibels. */
juce::String formatTip (const juce::String& format, const juce::var& value);
