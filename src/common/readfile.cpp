/*
 * Both loaders go through openForReading() and take its null for a failure.
 */
#include "common/readfile.h"

#include <filesystem>

std::unique_ptr<juce::FileInputStream> openForReading (const juce::File& file)
{
    // With an error code, a missing or unreachable file gives false instead of an exception.
    std::error_code error;
    if (!std::filesystem::is_regular_file (file.getFullPathName().toStdString(), error))
        return nullptr;
    auto stream = std::make_unique<juce::FileInputStream> (file);
    return stream->openedOk() ? std::move (stream) : nullptr;
}

bool loadFile (const juce::File& file, juce::MemoryBlock& data)
{
    // readIntoMemoryBlock() appends, so what the block held before must go first.
    data.reset();
    const auto stream = openForReading (file);
    return stream != nullptr && stream->readIntoMemoryBlock (data) == (size_t) stream->getTotalLength();
}

juce::String loadText (const juce::File& file)
{
    const auto stream = openForReading (file);
    return stream != nullptr ? stream->readEntireStreamAsString() : juce::String();
}
