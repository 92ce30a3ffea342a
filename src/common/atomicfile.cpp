#include "common/atomicfile.h"

#include <filesystem>

juce::Result writeFileAtomically (const juce::File& file, const void* data, size_t size)
{
    const auto target = file.isSymbolicLink() ? file.getLinkedTarget() : file;
    const auto fail = [&target] (const juce::String& reason)
    { return juce::Result::fail ("Could not write " + target.getFullPathName() + ": " + reason); };

    // Replacing a device like /dev/null would take it from the whole system.
    std::error_code error;
    const auto status = std::filesystem::status (target.getFullPathName().toStdString(), error);
    if (std::filesystem::exists (status) && !std::filesystem::is_regular_file (status))
        return fail ("it is no ordinary file");

    const auto folder = target.getParentDirectory();
    if (const auto made = folder.createDirectory(); made.failed())
        return fail (made.getErrorMessage());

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
        if (stream.getStatus().failed())
            result = fail (stream.getStatus().getErrorMessage());
    }

    if (result.wasOk() && temporary.getSize() != (juce::int64) size)
        result = fail ("the disk took only a part");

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

juce::Result writeFileAtomically (const juce::File& file, const juce::MemoryBlock& data)
{
    return writeFileAtomically (file, data.getData(), data.getSize());
}

juce::Result writeFileAtomically (const juce::File& file, const juce::String& text)
{
    return writeFileAtomically (file, text.toRawUTF8(), text.getNumBytesAsUTF8());
}
