#pragma once

#include <juce_graphics/juce_graphics.h>

/** The program's own typeface, Inter. */
struct InterTypefaces
{
    juce::Typeface::Ptr regular, bold, italic;
};
InterTypefaces loadInterTypefaces();

/** Reads a typeface that may come from anywhere (".ctf"); null when it is damaged. juce::CustomTypeface would believe a
    file of a few bytes that it holds millions of letters. */
juce::Typeface::Ptr readTypeface (juce::InputStream& stream);
