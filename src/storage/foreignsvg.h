#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include <memory>

/** Reads an SVG drawing that may come from anywhere; null when it is damaged. What would lead juce::Drawable in circles
   is taken out first. getContentArea() is the page, margins included. */
std::unique_ptr<juce::DrawableComposite> parseForeignSvg (const juce::String& text);
