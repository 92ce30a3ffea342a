#pragma once

#include <juce_graphics/juce_graphics.h>

/** Decodes a PNG or JPEG that may come from anywhere; empty when it is damaged or absurdly large. Use this in place of
    juce::ImageFileFormat: where JUCE is linked to the system's libpng and libjpeg, a damaged file crashes it, and a
    damaged GIF does everywhere. Pictures come as ARGB. */
juce::Image decodeImage (const juce::MemoryBlock& data);
juce::Image decodeImage (const juce::File& file);

/** How large the picture will be, at once; empty when it is none. */
juce::Rectangle<int> readImageArea (const juce::MemoryBlock& data);
