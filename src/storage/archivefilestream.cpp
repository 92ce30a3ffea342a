#include "storage/archivefilestream.h"

#include "common/readfile.h"
#include "storage/simplearchive.h"

bool archiveFileStream::open (const juce::String& path, const juce::String& suffix)
{
    stream.reset();

    if (path.isEmpty())
        return false;

    const auto file = juce::File::getCurrentWorkingDirectory().getChildFile (path.replaceCharacter ('\\', '/'));
    const auto withSuffix = file.getFullPathName() + suffix;

    for (const auto& candidate : { juce::File (withSuffix), file })
        if ((stream = openForReading (candidate)) != nullptr)
            return true;

    const auto parent = file.getParentDirectory();

    if (!parent.existsAsFile())
        return false;

    if (const auto archive = openArchiveOrFolder (parent.getFullPathName()))
        stream = archive->createInputStreamForFirst ({ file.getFileName() + suffix, file.getFileName() });

    return stream != nullptr;
}
