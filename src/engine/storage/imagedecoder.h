#pragma once

#include <juce_graphics/juce_graphics.h>

/** Decodes a PNG, JPEG or GIF that may come from anywhere; empty when it is damaged or absurdly large. Use this in
   place of juce::ImageFileFormat, which crashes on a damaged file where JUCE is linked to the system's libpng and
   libjpeg. Pictures come as ARGB. */
juce::Image decodeImage (const juce::MemoryBlock& data);
juce::Image decodeImage (const juce::File& file);
