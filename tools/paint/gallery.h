#pragma once

#include "paint/canvas.h"

/** The folder that one painting fills: each picture at plain size and, beside it, one twice as sharp. */
class Gallery
{
public:
    explicit Gallery (juce::File theFolder) : folder (std::move (theFolder)) {}

    void picture (const juce::String& name, const Canvas& canvas, bool sharp = true);

    /** Half as large as the canvas. */
    void thumbnail (const juce::String& name, const Canvas& canvas);

    /** A part of a painting. */
    void part (const juce::String& name, const Canvas& canvas, Area area);

    /** A picture that was put together by hand, at plain size (1) or sharp (2). */
    void image (const juce::String& name, const juce::Image& image, int size);

    /** A picture without transparency, whose texture would make a PNG large. */
    void photo (const juce::String& name, const Canvas& canvas, juce::Colour ground, bool sharp = true);

    /** A filmstrip: the frames of a control one below the other, each painted by a function of its place from 0 to 1.
        Where a frame is less opaque than a thing, the mouse must pass through it: shadows stay below that. */
    void strip (const juce::String& name, int width, int height, int frames,
                const std::function<void (Canvas&, float place)>& paint);

    /** The filmstrip of a button: off, with the mouse over it, on. */
    void button (const juce::String& name, int width, int height,
                 const std::function<void (Canvas&, bool isOn)>& paint);

    void text (const juce::String& name, const juce::String& content);
    void data (const juce::String& name, const juce::MemoryBlock& content);

    const juce::File folder;
    juce::StringArray written; ///< the names of all files so far

private:
    void write (const juce::String& name, const void* data, size_t size);
};

/** Something that is painted on its own, and anew only when its description or the painter has changed. */
struct Painting
{
    juce::String folder; ///< below the target
    juce::String name;   ///< tells it from the others of its folder
    std::function<void (Gallery&)> paint;
    juce::String description = {}; ///< what it is made from besides the painter itself
};

using Paintings = std::vector<Painting>;

/** Paints what isn't there yet in this style, on all cores, and removes what nobody paints any more. Says how many were
    painted. */
int hang (const Paintings& paintings, const juce::File& target, const juce::String& style);
