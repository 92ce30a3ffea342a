#pragma once

#include <juce_core/juce_core.h>

/** Holds the numbers of an element within what a screen can show. Skins travel with modules and presets, and may come
   from anywhere: pictures are made of these numbers, and JUCE itself fails on absurd ones. */
void limitSkinSizes (juce::XmlElement& element);
