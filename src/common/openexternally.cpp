#include "common/openexternally.h"

#if !JUCE_WINDOWS
#include <unistd.h>
#endif

namespace
{
bool isWebPage (const juce::String& address)
{
    return address.startsWithIgnoreCase ("http://") || address.startsWithIgnoreCase ("https://");
}

bool isDocument (const juce::File& file)
{
    if (file.isDirectory())
        return true;
    if (!file.existsAsFile() || file.hasFileExtension ("desktop;sh;exe;bat;cmd;com;msi;ps1;vbs;js;lnk;appimage;run"))
        return false;
#if !JUCE_WINDOWS
    return access (file.getFullPathName().toRawUTF8(), X_OK) != 0;
#else
    return true;
#endif
}
} // namespace

bool openExternally (const juce::String& fileOrAddress)
{
    juce::String target = fileOrAddress;
    if (!isWebPage (fileOrAddress))
    {
        if (!juce::File::isAbsolutePath (fileOrAddress) || !isDocument (juce::File (fileOrAddress)))
            return false;
        target = juce::File (fileOrAddress).getFullPathName();
    }

    juce::ChildProcess opener;
    return opener.start (juce::StringArray{ "xdg-open", target }, 0);
}
