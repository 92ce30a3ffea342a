#pragma once

#include "storage/rsa.h"
#include <juce_core/juce_core.h>
#include <unordered_map>
#include <vector>

/** Packs files into a content archive (".sa"). Files are collected in memory and written together at the end. */
class jSimpleArchiveCreate
{
public:
    explicit jSimpleArchiveCreate (const juce::File& archive) : target (archive) {}

    /** Adds everything below a folder, without version control files, unfinished work and what is marked "[nopack]". */
    juce::Result addFolder (const juce::File& folder, const juce::String& prefix = {});

    /** Adds a file under its path relative to the root, below the prefix. */
    juce::Result addFile (const juce::File& file, const juce::File& root, const juce::String& prefix = {});

    /** Adds bytes under a name; an item of that name is replaced. */
    void addItem (const juce::String& name, juce::MemoryBlock data);

    /** Signs the archive. The key's id tells readers which public key belongs to it. */
    void setSigningKey (const RsaPrivateKey& key, int id);

    /** An archive that is already there is replaced only when the new one is complete. */
    [[nodiscard]] juce::Result write() const;

private:
    struct Item
    {
        juce::String name;
        juce::MemoryBlock data;
    };

    juce::File target;
    std::vector<Item> items;
    std::unordered_map<juce::String, size_t> places; ///< of the items, by their names
    RsaPrivateKey signingKey;
    int keyId = 0;
};

/** Raises the number in a folder's "buildnumber.txt" when a file is newer than it. */
juce::Result bumpFolderBuildNumber (const juce::File& folder);
