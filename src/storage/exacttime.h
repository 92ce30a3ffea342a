#pragma once

#include <filesystem>
#include <juce_core/juce_core.h>

#if !JUCE_WINDOWS
#include <sys/stat.h>
#include <sys/time.h>
#endif

/** When a file was last written, as exactly as the disk knows: juce::File keeps whole seconds on Linux, too coarse to
    notice a second change. The smallest time stands for a missing file. */
inline std::filesystem::file_time_type getExactWriteTime (const juce::File& file)
{
    std::error_code error;
    const auto time = std::filesystem::last_write_time (file.getFullPathName().toStdString(), error);
    return error ? std::filesystem::file_time_type::min() : time;
}

/** Gives a file the present time, as everybody may who may write to it. Any other time only its owner may give. */
inline void touch (const juce::File& file)
{
#if !JUCE_WINDOWS
    utimes (file.getFullPathName().toRawUTF8(), nullptr);
#endif
}

/** Tells one content of a file or folder from the next, also where both were written within a tick of the disk's clock:
    a file that is replaced as a whole is another one. */
struct FileStamp
{
    FileStamp() = default;
    explicit FileStamp (const juce::File& file)
    {
#if JUCE_WINDOWS
        time = getExactWriteTime (file).time_since_epoch().count();
#else
        struct stat status;
        if (stat (file.getFullPathName().toRawUTF8(), &status) == 0)
        {
            time = toNanoseconds (status.st_mtim);
            changeTime = toNanoseconds (status.st_ctim);
            number = status.st_ino;
        }
#endif
    }
    bool operator== (const FileStamp&) const = default;

    juce::int64 time = 0, changeTime = 0; ///< the second is the disk's own: copies can't bring old ones along
    juce::uint64 number = 0;

#if !JUCE_WINDOWS
private:
    static juce::int64 toNanoseconds (const timespec& t) { return t.tv_sec * 1000000000 + t.tv_nsec; }
#endif
};
