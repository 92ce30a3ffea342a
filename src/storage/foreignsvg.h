#pragma once

#include <juce_gui_basics/juce_gui_basics.h>
#include <memory>

/** Reads an SVG drawing that may come from anywhere; null when it is damaged, or too much for any panel. Never give such
    text to juce::Drawable itself: it reads past the end of some, opens the files that others name, and fills the memory
    with the dashes of a third. getContentArea() is the page, margins included. */
std::unique_ptr<juce::DrawableComposite> parseForeignSvg (const juce::String& text);
