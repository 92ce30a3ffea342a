#include "engine/modules/userimpulses.h"

#include "audio/audiofile.h"

namespace
{
/** The old file gives way only to a complete copy, so a file that is already in the folder survives its own import. */
bool copyInto (const juce::File& folder, const juce::File& source)
{
    const juce::TemporaryFile copy (folder.getChildFile (source.getFileName()));
    return source.copyFileTo (copy.getFile()) && copy.overwriteTargetFileWithTemporary();
}
} // namespace

juce::String importUserImpulses (const juce::Array<juce::File>& files, const juce::File& destination)
{
    if (!destination.isDirectory() && destination.createDirectory().failed())
        return "Unable to create directory\nUnable to create User Impulses directory, import has been aborted";

    juce::int64 size = 0;
    for (auto& file : files)
        size += file.getSize();
    if (size > destination.getBytesFreeOnVolume())
        return "Not enough free space\nYou do not have enough space on this drive, import has been aborted";

    juce::String failures;
    for (auto& file : files)
        if (!isRecording (file) || !copyInto (destination, file))
            failures << "- " << file.getFileName() << "\n";
    return failures.isEmpty() ? juce::String()
                              : "Some files failed import\nThe following files failed to import:\n" + failures;
}
