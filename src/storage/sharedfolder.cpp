/*
 * Finds the shared data folder, keeps it with its default skins for the whole process, and reads
 * and writes small option files in it. locateSharedFolder tries the places in turn and hands the
 * choice to setSharedFolder, which opens the skins. File lookups go through getSharedFile, which
 * checks on each call that the folder is still there.
 */
#include "storage/sharedfolder.h"

#include "common/atomicfile.h"
#include "common/machinesettings.h"
#include "common/readfile.h"
#include "common/safepaths.h"
#include "storage/simplearchive.h"

#include <filesystem>

namespace
{
// folderLock guards the two variables below, optionLock the reading and writing of option files.
// Option calls take optionLock first and folderLock inside it; keep that order to rule out a
// deadlock.
juce::CriticalSection folderLock, optionLock;
juce::File sharedFolder;
std::unique_ptr<jSimpleArchive> defaultGuiArchive;

/** "sharedfolder.txt" beside the program or plug-in names the folder, absolutely or from there. */
juce::File readFolderBesideProgram()
{
    const auto here = juce::File::getSpecialLocation (juce::File::currentExecutableFile).getParentDirectory();
    const auto file = here.getChildFile ("sharedfolder.txt");
    if (!file.existsAsFile())
        return {};

    // Editors end the line, too.
    const auto path = loadText (file).trimCharactersAtEnd ("/\\\r\n");
    // getChildFile returns an absolute path as it is and appends a relative one to the program's
    // folder.
    const auto folder = here.getChildFile (path);
    return isDataFolderThere (folder) ? folder : juce::File();
}

juce::File getOptionFile (const juce::String& key)
{
    // Without a usable name there is no option file: an empty path would mean the shared folder
    // itself.
    const auto name = safeName ("K5_" + key + ".txt");
    return name.isNotEmpty() ? getSharedFile (name) : juce::File();
}
} // namespace

juce::Result locateSharedFolder()
{
    const juce::String advice (" Start ./run in the folder of Corvane's source to lay it out.");
    auto folder = getSharedFolder();
    if (isDataFolderThere (folder) && getDefaultGuiArchive() != nullptr)
        return juce::Result::ok();

    // A folder that is there but lacks its skins is kept, and setSharedFolder below tries to open
    // them again.
    if (!isDataFolderThere (folder))
        folder = readFolderBesideProgram();
    if (folder == juce::File())
    {
        const auto installed = readMachineSetting ("InstallationDir");
        // An empty setting isn't absolute either, so it ends here too.
        if (!juce::File::isAbsolutePath (installed))
            return juce::Result::fail ("Corvane's data folder is missing." + advice);
        folder = installed;
    }

    setSharedFolder (folder);
    if (!isDataFolderThere (folder))
        return juce::Result::fail ("Corvane's data folder can't be found: " + folder.getFullPathName() + "." + advice);
    return getDefaultGuiArchive() != nullptr
               ? juce::Result::ok()
               : juce::Result::fail ("The pictures in Corvane's data folder can't be found." + advice);
}

juce::File getSharedFolder()
{
    const juce::ScopedLock lock (folderLock);
    return sharedFolder;
}

bool isDataFolderThere (const juce::File& folder)
{
    std::error_code error;
    const std::filesystem::directory_iterator content (folder.getFullPathName().toStdString(), error);
    // A folder that exists but can't be listed counts as there; one that can be listed has to hold
    // something.
    return error ? folder.isDirectory() : content != end (content);
}

juce::File getSharedFile (const juce::String& path)
{
    const auto folder = getSharedFolder();
    return isDataFolderThere (folder) ? folder.getChildFile (path) : juce::File();
}

void setSharedFolder (const juce::File& folder)
{
    // The skins are opened before the lock is taken, so that other threads don't wait for the
    // disk.
    std::unique_ptr<jSimpleArchive> skins;
    if (folder != juce::File())
        skins = openArchiveOrFolder (folder.getChildFile ("gui/shared").getFullPathName());

    const juce::ScopedLock lock (folderLock);
    sharedFolder = folder;
    // This destroys the former archive, so a pointer from getDefaultGuiArchive lasts only until
    // the folder is set again.
    defaultGuiArchive = skins != nullptr && skins->isValid() ? std::move (skins) : nullptr;
}

const jSimpleArchive* getDefaultGuiArchive()
{
    const juce::ScopedLock lock (folderLock);
    return defaultGuiArchive.get();
}

juce::String readOptionString (const juce::String& key, const juce::String& defaultText)
{
    const juce::ScopedLock lock (optionLock);
    const auto file = getOptionFile (key);
    const auto text = loadText (file);
    // An empty file counts as unset: storing an empty text brings back the default.
    return text.isEmpty() ? defaultText : text;
}

double readOptionNumber (const juce::String& key, double defaultNumber)
{
    const auto text = readOptionString (key, {});
    // Text that isn't a number gives 0, not the default.
    return text.isEmpty() ? defaultNumber : text.getDoubleValue();
}

bool readOptionFlag (const juce::String& key, bool defaultFlag)
{
    const auto text = readOptionString (key, {});
    // Any stored text other than "true", in whatever case, means false, "1" included.
    return text.isEmpty() ? defaultFlag : text.equalsIgnoreCase ("true");
}

bool writeOptionString (const juce::String& key, const juce::String& text)
{
    const juce::ScopedLock lock (optionLock);
    const auto file = getOptionFile (key);
    // Going through "\n" first keeps an existing "\r\n" from becoming "\r\r\n".
    const auto lines = text.replace ("\r\n", "\n").replace ("\n", "\r\n");
    return file != juce::File() && writeFileAtomically (file, lines).wasOk();
}

bool writeOptionFlag (const juce::String& key, bool flag) { return writeOptionString (key, flag ? "true" : "false"); }
