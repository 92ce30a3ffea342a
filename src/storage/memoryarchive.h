/*
 * Holds an archive's files as byte blocks under their names, for code that reads through the
 * interface of jSimpleArchive. The add methods fill the map, replacing an entry of the same name,
 * and the reading methods look names up in it.
 */
#pragma once

#include "storage/simplearchive.h"
#include "storage/valuetreefile.h"
#include <map>

/** An archive that is put together in memory. */
class MemoryArchive : public jSimpleArchive
{
public:
    bool isValid() const override { return true; }
    bool fileExists (const juce::String& name) const override { return files.count (name) > 0; }
    std::unique_ptr<juce::InputStream> createInputStream (const juce::String& name) const override
    {
        const auto file = files.find (name);
        if (file == files.end())
            return nullptr;
        /* The stream gets its own copy of the bytes, so it outlives a replaced entry. */
        return std::make_unique<juce::MemoryInputStream> (file->second.getData(), file->second.getSize(), true);
    }

    void add (const juce::String& name, const juce::String& text)
    {
        files[name].replaceAll (text.toRawUTF8(), text.getNumBytesAsUTF8());
    }
    void add (const juce::String& name, const juce::MemoryBlock& data) { files[name] = data; }
    void add (const juce::String& name, const juce::ValueTree& tree) { files[name] = writeValueTree (tree); }

private:
    std::map<juce::String, juce::MemoryBlock> files;
};
