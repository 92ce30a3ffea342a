#pragma once

#include "gui/circuiteditor/schematicelement.h"
#include "storage/simplearchive.h"

#include <juce_gui_basics/juce_gui_basics.h>

#include <array>
#include <map>

/** A symbol that is a picture, in all its turns. */
class symbolImageSet
{
public:
    explicit symbolImageSet (const juce::Image& upright) { turned[0] = upright; }

    const juce::Image& getUpright() const { return turned[0]; }
    /** Made when it is first needed. Null for what isn't turned like a symbol. */
    const juce::Image& get (symbolOrientation orientation);

private:
    std::array<juce::Image, 8> turned; // R0 to M270
};

/** The symbols of all panels of a page. Each file is read once, at the first use of its symbol. */
class symbolDrawableCache
{
public:
    symbolDrawableCache();

    /** The drawings and symbols of the shared folder; null when there are none. */
    const jSimpleArchive* getArchive() const { return archive.get(); }

    /** Null when the symbol is missing. Its page is its size. */
    const juce::DrawableComposite* getDrawable (const juce::String& name);

    /** Pictures come as they are painted: the page scales everything together. */
    symbolImageSet& getImages (const juce::String& fileName, const jSimpleArchive* source);

private:
    std::unique_ptr<jSimpleArchive> archive;
    std::map<juce::String, std::unique_ptr<juce::DrawableComposite>> drawables;
    std::map<juce::String, symbolImageSet> images;
};
