#include "engine/hosting/scannerruns.h"

#include "common/childprocess.h"
#include "common/foreigntext.h"
#include <mutex>

namespace
{
constexpr int mostRuns = 100;

/** The one that works now. */
std::mutex workingLock;
ScannerRuns* working = nullptr;
} // namespace

/** False when this one has been ended before its turn. */
bool ScannerRuns::waitForOthers()
{
    for (const auto begin = juce::Time::getMillisecondCounter(); !isStopped && !isLeft; juce::Thread::sleep (20))
    {
        const std::scoped_lock lock (workingLock);
        if (working == nullptr)
        {
            working = this;
            return true;
        }
        if (working->isStopped && (int) (juce::Time::getMillisecondCounter() - begin) > patienceMs)
            working->isGivenUp = true;
    }
    return false;
}

juce::Result ScannerRuns::run (const Choice& chosen, const std::function<void (const juce::String&)>& show)
{
    if (!waitForOthers())
        return juce::Result::ok();
    marker.deleteFile(); // of an earlier scan
    const juce::ScopeGuard tidyUp{ [this]
                                   {
                                       marker.deleteFile();
                                       const std::scoped_lock lock (workingLock);
                                       working = nullptr;
                                   } };

    juce::StringArray words{ scanner.getFullPathName(), chosen.format };
    if (chosen.clearsKnown)
        words.add ("CLEAR_KNOWN");
    if (chosen.clearsBlacklist)
        words.add ("CLEAR_BLACKLIST");

    // Once it has said so, it has all: a plug-in may still crash it as it closes, and some hosts let nobody know how
    // the programs end that run beside them.
    bool isDone = false;
    const auto hear = [&] (const juce::String& line)
    {
        isDone = line == "Done";
        show (line);
    };
    for (int i = 0; i < mostRuns; ++i)
    {
        ChildProcess process;
        if (const auto started = process.start (words); started.failed())
            return juce::Result::fail ("The plug-in scanner could not be started.\n" + started.getErrorMessage());
        follow (process, hear);
        if (isDone || process.hasSucceeded() || isStopped || isLeft)
            return juce::Result::ok();
        words = { scanner.getFullPathName(), chosen.format, "SILENT" };
    }
    return juce::Result::fail (
        "The plug-in scanner crashed again and again. What it has found until then can be used.");
}

/** Until the scanner ends. It also writes a "|" now and then, which only says that it lives. */
void ScannerRuns::follow (ChildProcess& process, const std::function<void (const juce::String&)>& show)
{
    std::string line;
    for (;;)
    {
        const bool wasRunning = process.isRunning();
        char bytes[512];
        const int count = process.read (bytes, sizeof (bytes), wasRunning ? 50 : 0);
        for (const char c : std::string_view (bytes, (size_t) count))
            if (c != '\n' && c != '\r')
                line.append (c != '|', c);
            else if (!line.empty())
            {
                show (readForeignText (line.data(), line.size()));
                line.clear();
            }
        if ((count == 0 && !wasRunning) || isLeft)
            return;

        if (isGivenUp)
            return process.kill();
        if (isStopped)
            marker.create(); // again and again: a scanner that only starts takes it for an old one
    }
}
