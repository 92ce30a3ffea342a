/*
 * Serves content by name from a plain folder on disk and hands over to the jSimpleArchive methods
 * when the folder has nothing to give. Looking up and opening a file both go through findFile(),
 * so they agree on what a name means. Listing walks the folder itself and then lets the base class
 * add to the same results.
 */
#include "storage/simplearchivedirectory.h"

#include "common/readfile.h"
#include "common/safepaths.h"

namespace
{
/** Follows ".." inside the name, so that only a name that truly leaves the folder keeps one. */
juce::String withoutDetours (const juce::String& name)
{
    // "a/../b" becomes "b" and "a//./b" becomes "a/b", while "../a" keeps its ".." because there
    // is nothing before it to take away.
    juce::StringArray path;
    for (const auto& component : juce::StringArray::fromTokens (name.replaceCharacter ('\\', '/'), "/", ""))
    {
        if (component == ".." && !path.isEmpty() && path[path.size() - 1] != "..")
            path.remove (path.size() - 1);
        else if (component.isNotEmpty() && component != ".")
            path.add (component);
    }
    return path.joinIntoString ("/");
}
} // namespace

void jSimpleArchiveDirectory::openFolder (const juce::String& path)
{
    folderPath = path;
    // A relative path is resolved once, here, so a later change of the working directory doesn't
    // move the folder.
    folder = juce::File::getCurrentWorkingDirectory().getChildFile (path);
}

juce::File jSimpleArchiveDirectory::findFile (const juce::String& name) const
{
    const auto path = withoutDetours (name);
    // A name like "a/.." comes out empty and would mean the folder itself, so it counts as not
    // found.
    const auto file = path.isEmpty() ? juce::File() : resolveInSharedFolder (folder, path);
    return file.existsAsFile() ? file : juce::File();
}

bool jSimpleArchiveDirectory::fileExists (const juce::String& name) const
{
    return findFile (name) != juce::File() || jSimpleArchive::fileExists (name);
}

void jSimpleArchiveDirectory::findFiles (const juce::String& wildcard, juce::StringArray& results, bool recursive) const
{
    if (folder.isDirectory())
    {
        auto found = folder.findChildFiles (juce::File::findFilesAndDirectories, recursive, "*",
                                            juce::File::FollowSymlinks::noCycles);
        // The file system promises no order, so sorting keeps listings the same from run to run.
        found.sort();
        for (const auto& file : found)
            if (file.getFileName().matchesWildcard (wildcard, true))
                results.addIfNotAlreadyThere (file.getRelativePathFrom (folder), true);
    }
    jSimpleArchive::findFiles (wildcard, results, recursive);
}

std::unique_ptr<juce::InputStream> jSimpleArchiveDirectory::createInputStream (const juce::String& name) const
{
    if (const auto file = findFile (name); file != juce::File())
        if (auto stream = openForReading (file))
            return stream;
    return jSimpleArchive::createInputStream (name);
}
