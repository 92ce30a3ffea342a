#include "storage/stagedfolder.h"

#include <filesystem>

#if JUCE_LINUX
#include <fcntl.h>
#include <stdio.h>
#endif

namespace
{
namespace fs = std::filesystem;

fs::path toPath (const juce::File& file) { return file.getFullPathName().toStdString(); }

/** A hidden folder on the same disk. What lies in it is no bank or preset for those who look through the folders. */
juce::File besides (const juce::File& folder) { return folder.getSiblingFile ("." + juce::Uuid().toString()); }

juce::Result toResult (const std::error_code& error, const juce::String& verb, const juce::File& folder)
{
    return error ? juce::Result::fail ("Could not " + verb + " " + folder.getFullPathName() + ": " + error.message())
                 : juce::Result::ok();
}

/** Swaps two folders in one step, where the system can. */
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

stagedfolder::stagedfolder (const juce::File& f)
    : place (f.isSymbolicLink() ? f.getLinkedTarget() : f), workshop (besides (place)),
      folder (workshop.getChildFile ("new"))
{
}

stagedfolder::~stagedfolder()
{
    std::error_code ignored;
    fs::remove_all (toPath (workshop), ignored);
}

juce::Result stagedfolder::copyOldContent() const { return place.exists() ? copyFrom (place) : juce::Result::ok(); }

juce::Result stagedfolder::copyFrom (const juce::File& source) const
{
    if (!source.isDirectory())
        return juce::Result::fail (source.getFullPathName() + " is no folder");

    std::error_code error;
    fs::create_directories (toPath (folder), error);
    if (!error)
        fs::copy (toPath (source), toPath (folder), fs::copy_options::recursive, error);
    return toResult (error, "copy", source);
}

juce::Result stagedfolder::takePlace() const
{
    std::error_code error;
    if (!place.exists())
    {
        fs::rename (toPath (folder), toPath (place), error);
    }
    else if (!exchange (folder, place))
    {
        const auto old = workshop.getNonexistentChildFile ("old", {});
        fs::rename (toPath (place), toPath (old), error);
        if (!error)
            fs::rename (toPath (folder), toPath (place), error);
        if (error && !place.exists())
            old.moveFileTo (place);
    }
    return toResult (error, "replace", place);
}

juce::Result copyFolder (const juce::File& source, const juce::File& copy)
{
    const stagedfolder stage (copy);
    const auto copied = stage.copyFrom (source);
    return copied.wasOk() ? stage.takePlace() : copied;
}

juce::Result removeFolder (const juce::File& folder)
{
    const auto workshop = besides (folder);
    std::error_code error;
    fs::create_directory (toPath (workshop), error);
    if (!error)
        fs::rename (toPath (folder), toPath (workshop.getChildFile ("old")), error);

    std::error_code leftOver;
    fs::remove_all (toPath (workshop), leftOver);
    return toResult (error ? error : leftOver, "delete", folder);
}
