#include "app/probehost/pluginscan.h"
#include "common/filelock.h"

#include <csignal>
#include <iostream>
#include <mutex>

namespace
{
/** Both the scan and the heartbeat write to the standard output; each write is whole. */
std::mutex outputLock;

/** False when nobody reads it any more. */
bool writeOut (const juce::String& text)
{
    const std::lock_guard lock (outputLock);
    return (std::cout << text << std::flush).good();
}

/** Tells the program that waits for us that we are still there: a "|" every 100 ms. */
class ThreadKeepAlive : public juce::Thread
{
public:
    ThreadKeepAlive() : juce::Thread ("KA Singleton") { startThread(); }
    ~ThreadKeepAlive() override { stopThread (250); }

    void run() override
    {
        while (!threadShouldExit() && writeOut ("|"))
            wait (100);

        // Without a reader the scan ends after the plug-in that is loading now. One that hangs never would.
        constexpr int patienceMs = 60000;
        if (!threadShouldExit() && !wait (patienceMs))
            std::_Exit (1);
    }
};

class theApp : public juce::JUCEApplication
{
public:
    const juce::String getApplicationName() override { return "App"; }
    const juce::String getApplicationVersion() override { return "0.99"; }
    bool moreThanOneInstanceAllowed() override { return true; }

    void initialise (const juce::String& commandLine) override
    {
        // The program that reads us may close, and everything with it as the player logs out: no plug-in is to blame
        // for that. The scan ends by itself when nobody reads it.
        for (const int farewell : { SIGPIPE, SIGHUP, SIGTERM })
            std::signal (farewell, SIG_IGN);

        // The scanner of another program, or of one that has closed, may still load its last plug-in: this one would
        // take it for a plug-in that has crashed. One that hangs is as bad.
        const auto program = juce::File::getSpecialLocation (juce::File::currentExecutableFile);
        FileLock alone;
        alone.own (program, 30000);

        PluginScan scan (
            program.getParentDirectory(), [] (const juce::String& line) { return writeOut (line + "\n"); },
            [] { return std::make_shared<ThreadKeepAlive>(); });
        scan.run (juce::StringArray::fromTokens (commandLine, false));
        quit();
    }

    void shutdown() override {}
};
} // namespace

START_JUCE_APPLICATION (theApp)
