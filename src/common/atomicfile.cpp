#include "common/atomicfile.h"

#include <filesystem>

juce::Result writeFileAtomically (const juce::File& file, const void* data, size_t size)
{
    const auto target = file.isSymbolicLink() ? file.getLinkedTarget() : file;
    const auto folder = target.getParentDirectory();
    if (const auto made = folder.createDirectory(); made.failed())
        return made;

    const auto temporary =
        folder.getChildFile ("." + target.getFileName().substring (0, 60) + "." +
                             juce::String::toHexString (juce::Random::getSystemRandom().nextInt64()) + ".tmp");
    auto result = juce::Result::ok();
    {
        juce::FileOutputStream stream (temporary);
        if (stream.openedOk())
        {
            if (size > 0) // JUCE copies from nowhere otherwise
                stream.write (data, size);
            stream.flush();
        }
        result = stream.getStatus();
    }

    if (result.wasOk() && temporary.getSize() != (juce::int64) size)
        result = juce::Result::fail ("The disk took only a part of " + target.getFullPathName());

    if (result.wasOk())
    {
        std::error_code error;
        std::filesystem::rename (temporary.getFullPathName().toStdString(), target.getFullPathName().toStdString(),
                                 error);
        if (error)
            result = juce::Result::fail ("Could not replace " + target.getFullPathName() + ": " + error.message());
    }

    if (result.failed())
        temporary.deleteFile();
    return result;
}

juce::Result writeFileAtomically (const juce::File& file, const juce::MemoryBlock& data)
{
    return writeFileAtomically (file, data.getData(), data.getSize());
}

juce::Result writeFileAtomically (const juce::File& file, const juce::String& text)
{
    return writeFileAtomically (file, text.toRawUTF8(), text.getNumBytesAsUTF8());
}
