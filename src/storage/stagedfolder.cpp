#include "storage/stagedfolder.h"

#include "common/atomicfile.h"

#include <filesystem>

#include <unistd.h>

#if JUCE_LINUX
#include <fcntl.h>
#include <stdio.h>
#endif

namespace
{
namespace fs = std::filesystem;

constexpr auto savingMark = ".saving-", deletingMark = ".deleting-";

fs::path toPath (const juce::File& file) { return file.getFullPathName().toStdString(); }

/** A hidden folder on the same disk. What lies in it is no bank or preset for those who look through the folders. */
juce::File besides (const juce::File& folder, const char* mark)
{
    return folder.getSiblingFile (mark + juce::Uuid().toString());
}

juce::Result toResult (const std::error_code& error, const juce::String& verb)
{
    return error ? juce::Result::fail ("Could not " + verb + " the folder: " + error.message()) : juce::Result::ok();
}

/** Puts a file into a place that is free. Files are only ever replaced, never written into, so the old and the new
    folder may share them. */
void keepFile (const fs::path& file, const fs::path& place, std::error_code& error)
{
    fs::create_hard_link (file, place, error);
    if (error && error != std::errc::file_exists)
        fs::copy (file, place, fs::copy_options::skip_existing | fs::copy_options::copy_symlinks, error);
    if (error == std::errc::file_exists)
        error.clear();
}

/** Swaps two folders in one step, where the system and the disk can. */
bool exchange (const juce::File& a, const juce::File& b)
{
#if JUCE_LINUX
    return renameat2 (AT_FDCWD, a.getFullPathName().toRawUTF8(), AT_FDCWD, b.getFullPathName().toRawUTF8(),
                      RENAME_EXCHANGE) == 0;
#else
    juce::ignoreUnused (a, b);
    return false;
#endif
}
} // namespace

StagedFolder::StagedFolder (const juce::File& f)
    : place (f.isSymbolicLink() ? f.getLinkedTarget() : f), workshop (besides (place, savingMark)),
      folder (workshop.getChildFile ("new").getChildFile (place.getFileName())),
      old (workshop.getChildFile ("old").getChildFile (place.getFileName()))
{
}

StagedFolder::~StagedFolder()
{
    if (old.exists() && !place.exists())
        return; // the disk fails: tidyUp() puts it back as soon as it can
    std::error_code ignored;
    fs::remove_all (toPath (workshop), ignored);
}

juce::Result StagedFolder::keepOldContent() const
{
    if (!place.exists())
        return juce::Result::ok();

    std::error_code error;
    const auto from = toPath (place), to = toPath (folder);
    if (fs::create_directories (to, error); error)
        return toResult (error, "copy");
    for (fs::recursive_directory_iterator entry (from, error), end; !error && entry != end; entry.increment (error))
    {
        const auto kept = to / entry->path().lexically_relative (from);
        if (fs::is_directory (entry->symlink_status (error)))
            fs::create_directory (kept, error);
        else if (!error)
            keepFile (entry->path(), kept, error);
        if (error)
            break;
    }
    return toResult (error, "copy");
}

juce::Result StagedFolder::copyFrom (const juce::File& source) const
{
    if (!source.isDirectory())
        return juce::Result::fail (source.getFullPathName() + " is no folder");

    std::error_code error;
    fs::create_directories (toPath (folder), error);
    if (!error)
        fs::copy (toPath (source), toPath (folder), fs::copy_options::recursive, error);
    return toResult (error, "copy");
}

juce::Result StagedFolder::takePlace() const
{
    if (const auto flushed = flushFolderToDisk (folder); flushed.failed())
        return flushed;

    std::error_code error;
    if (!place.exists())
    {
        fs::rename (toPath (folder), toPath (place), error);
    }
    else if (!exchange (folder, place))
    {
        fs::create_directory (toPath (old.getParentDirectory()), error);
        if (!error)
            fs::rename (toPath (place), toPath (old), error);
        if (!error)
            fs::rename (toPath (folder), toPath (place), error);
        if (error && !place.exists())
            old.moveFileTo (place);
    }
    return error ? toResult (error, "replace") : flushToDisk (place.getParentDirectory());
}

juce::Result copyFolder (const juce::File& source, const juce::File& copy)
{
    const StagedFolder stage (copy);
    const auto copied = stage.copyFrom (source);
    return copied.wasOk() ? stage.takePlace() : copied;
}

/** Why something in a folder can't be deleted. Where players share one, it may hold what is another's. */
static std::error_code findObstacle (const juce::File& folder)
{
    std::error_code error;
    if (!folder.isSymbolicLink())
        for (fs::recursive_directory_iterator entry (toPath (folder), error), end; !error && entry != end;
             entry.increment (error))
            if (access (entry->path().parent_path().c_str(), W_OK | X_OK) != 0)
                return { errno, std::generic_category() };
    return error;
}

static bool isForbidden (const std::error_code& error)
{
    return error == std::errc::permission_denied || error == std::errc::operation_not_permitted ||
           error == std::errc::read_only_file_system;
}

juce::Result removeFolder (const juce::File& folder)
{
    if (const auto obstacle = findObstacle (folder))
        return toResult (obstacle, "delete");

    // Out of sight first: half a preset is none.
    const auto old = besides (folder, deletingMark);
    std::error_code error;
    fs::rename (toPath (folder), toPath (old), error);
    if (isForbidden (error)) // its files might go all the same
        return toResult (error, "delete");
    fs::remove_all (toPath (error ? folder : old), error);
    if (std::error_code ignored; isForbidden (error)) // by a server, which tells only now
        fs::rename (toPath (old), toPath (folder), ignored);
    return toResult (error, "delete");
}

bool isUnfinishedWork (const juce::String& name)
{
    return name.startsWith (savingMark) || name.startsWith (deletingMark) || isUnfinishedWrite (name);
}

static std::vector<juce::File> findUnfinishedWork (const juce::File& folder)
{
    std::vector<juce::File> found;
    std::error_code error;
    for (fs::directory_iterator entry (toPath (folder), error), end; !error && entry != end; entry.increment (error))
        if (const juce::String name (entry->path().filename().string()); isUnfinishedWork (name))
            found.push_back (folder.getChildFile (name));
    return found;
}

bool isTidy (const juce::File& folder) { return findUnfinishedWork (folder).empty(); }

void tidyUp (const juce::File& folder)
{
    for (const auto& entry : findUnfinishedWork (folder))
    {
        // Its old content is out of the way and the new one was complete: the save had all but succeeded.
        if (entry.getFileName().startsWith (savingMark))
            for (const auto& old : entry.getChildFile ("old").findChildFiles (juce::File::findDirectories, false))
            {
                const auto place = folder.getChildFile (old.getFileName());
                const auto complete = entry.getChildFile ("new").getChildFile (old.getFileName());
                if (!place.exists() && !(complete.isDirectory() ? complete : old).moveFileTo (place))
                    return; // the disk fails, and what lies here is all there is
            }

        std::error_code ignored;
        fs::remove_all (toPath (entry), ignored);
    }
}
