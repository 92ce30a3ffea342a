/*
 * Sorts targets before anything is started: web addresses and documents go to xdg-open, for the
 * rest only the notice appears. Each accepted target gets an opener of its own, which polls its
 * process by timer and deletes itself at the end.
 */
#include "common/openexternally.h"

#include "common/userdoor.h"

#include <juce_events/juce_events.h>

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
    // access() gives 0 for a file that may be executed, so the permission counts as well as the
    // extension.
    return access (file.getFullPathName().toRawUTF8(), X_OK) != 0;
#else
    return true;
#endif
}

/** Looks for the program that opens a file. How it ends tells whether it has found one; it may also become that program
    and run until the player closes it. */
class opener : private juce::Timer, private juce::DeletedAtShutdown
{
public:
    opener (const juce::String& target, const juce::String& text) : textIfNot (text)
    {
        // The array hands the target over as one argument, with no shell to interpret it.
        process.start (juce::StringArray{ "xdg-open", target }, 0);
        startTimer (100);
    }

private:
    void timerCallback() override
    {
        if (process.isRunning())
            return;
        constexpr juce::int64 longestSearchMs = 10000;
        // A failure after more than ten seconds counts as that of the program the player was
        // using, not of the search.
        if (process.getExitCode() != 0 && juce::Time::currentTimeMillis() - start < longestSearchMs)
            notifyUser (textIfNot);
        delete this;
    }

    const juce::String textIfNot;
    const juce::int64 start = juce::Time::currentTimeMillis();
    juce::ChildProcess process;
};
} // namespace

void openExternally (const juce::String& fileOrAddress, const juce::String& textIfNot)
{
    // A path may begin with "~"; juce::File expands it, so the full path is passed on.
    const auto isFile = juce::File::isAbsolutePath (fileOrAddress) && isDocument (juce::File (fileOrAddress));
    if (isWebPage (fileOrAddress) || isFile)
        new opener (isFile ? juce::File (fileOrAddress).getFullPathName() : fileOrAddress, textIfNot);
    else
        notifyUser (textIfNot);
}
