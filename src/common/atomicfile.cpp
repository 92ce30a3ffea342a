#include "common/atomicfile.h"

#include <filesystem>

#if !JUCE_WINDOWS
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <unistd.h>
#endif

namespace
{
juce::Result replaceFile (const juce::File& file, const void* data, size_t size, bool isFlushed)
{
    const auto target = file.isSymbolicLink() ? file.getLinkedTarget() : file;
    const auto fail = [&target] (const juce::String& reason) // the folder may be a hidden one, and its path long
    { return juce::Result::fail ("Could not write " + target.getFileName() + ": " + reason); };

    // Replacing a device like /dev/null would take it from the whole system.
    std::error_code error;
    const auto status = std::filesystem::status (target.getFullPathName().toStdString(), error);
    if (std::filesystem::exists (status) && !std::filesystem::is_regular_file (status))
        return fail ("it is no ordinary file");

    const auto folder = target.getParentDirectory();
    if (const auto made = folder.createDirectory(); made.failed())
        return fail (made.getErrorMessage());

    const auto temporary = folder.getChildFile ("." + target.getFileName().substring (0, 60) + "." +
                                                juce::Uuid().toDashedString() + ".tmp");
    auto result = juce::Result::ok();
    {
        juce::FileOutputStream stream (temporary);
        if (stream.openedOk())
        {
            if (size > 0) // JUCE copies from nowhere otherwise
                stream.write (data, size);
            if (isFlushed)
                stream.flush();
        }
        if (stream.getStatus().failed())
            result = fail (stream.getStatus().getErrorMessage());
    }

    if (result.wasOk() && temporary.getSize() != (juce::int64) size) // the system would give its reason next time
        result = fail (std::make_error_code (std::errc::no_space_on_device).message());

    if (result.wasOk())
    {
        std::filesystem::rename (temporary.getFullPathName().toStdString(), target.getFullPathName().toStdString(),
                                 error);
        if (error)
            result = fail (error.message());
    }

    if (result.failed())
        temporary.deleteFile();
    return result;
}
} // namespace

juce::Result writeFileAtomically (const juce::File& file, const void* data, size_t size)
{
    return replaceFile (file, data, size, true);
}

juce::Result writeFileAtomically (const juce::File& file, const juce::MemoryBlock& data)
{
    return writeFileAtomically (file, data.getData(), data.getSize());
}

juce::Result writeFileAtomically (const juce::File& file, const juce::String& text)
{
    return writeFileAtomically (file, text.toRawUTF8(), text.getNumBytesAsUTF8());
}

juce::Result writeFileUnflushed (const juce::File& file, const juce::MemoryBlock& data)
{
    return replaceFile (file, data.getData(), data.getSize(), false);
}

bool isUnfinishedWrite (const juce::String& fileName)
{
    // Programs that keep folders alike have names of a similar form for what they fetch.
    const auto id = fileName.dropLastCharacters (4).fromLastOccurrenceOf (".", false, false);
    return fileName.startsWith (".") && fileName.endsWith (".tmp") && id == juce::Uuid (id).toDashedString();
}

#if JUCE_WINDOWS

juce::Result flushToDisk (const juce::File&) { return juce::Result::ok(); }
juce::Result flushFolderToDisk (const juce::File&) { return juce::Result::ok(); }

#else

namespace
{
/** Calls the system's function with a file or folder. */
juce::Result flushBy (int (*flush) (int), const juce::File& file)
{
    const int handle = open (file.getFullPathName().toRawUTF8(), O_RDONLY | O_CLOEXEC);
    const int error = handle >= 0 && flush (handle) != 0 ? errno : 0;
    if (handle >= 0)
        close (handle);

    // Some disks can't flush a folder by itself, and some files may not be read: neither is a loss.
    if (error == EIO || error == ENOSPC || error == EDQUOT)
        return juce::Result::fail ("Could not write " + file.getFileName() + ": " +
                                   juce::String (std::strerror (error)));
    return juce::Result::ok();
}
} // namespace

juce::Result flushToDisk (const juce::File& fileOrFolder) { return flushBy (fsync, fileOrFolder); }

juce::Result flushFolderToDisk (const juce::File& folder)
{
#if JUCE_LINUX
    // A disk takes hundreds of files at once nearly as fast as a single one.
    if (folder.getNumberOfChildFiles (juce::File::findDirectories) > 0)
        return flushBy (syncfs, folder);
#endif
    for (const auto& entry : juce::RangedDirectoryIterator (folder, true, "*", juce::File::findFilesAndDirectories,
                                                            juce::File::FollowSymlinks::no))
        if (const auto flushed = flushToDisk (entry.getFile()); flushed.failed())
            return flushed;
    return flushToDisk (folder);
}

#endif
