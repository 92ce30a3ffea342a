#pragma once

#include <filesystem>
#include <juce_core/juce_core.h>

/** When a file was last written, as exactly as the disk knows: juce::File keeps whole seconds on Linux, too coarse to
    notice a second change. The smallest time stands for a missing file. */
inline std::filesystem::file_time_type getExactWriteTime (const juce::File& file)
{
    std::error_code error;
    const auto time = std::filesystem::last_write_time (file.getFullPathName().toStdString(), error);
    return error ? std::filesystem::file_time_type::min() : time;
}
