/*
 * Tries out a C program in a separate process and turns what that process writes into a report.
 * The constructor puts the program and its include files into a temporary folder, compileCProgram
 * runs the helper on them, and hear sorts each line of its output into the members that
 * formatCompileMessages reads afterwards. An empty folder member marks that there is nothing to
 * run; the destructor deletes the folder otherwise.
 */
#include "gui/circuiteditor/tcc_circuit.h"

#include "common/childprocess.h"
#include "common/foreigntext.h"
#include "common/safepaths.h"
#include "common/userdoor.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchive.h"

#include <cstdlib>

namespace
{
constexpr auto programName = "program", includesName = "includes"; // in the program's folder
constexpr auto faultMark = "RUNTIME ERROR: ";

/** All that a program writes until it ends. It limits its own time; one that gets around that is ended here. */
juce::StringArray readLines (ChildProcess& process)
{
    constexpr juce::uint32 patienceMs = 20000;
    constexpr size_t mostBytes = 1 << 18;
    juce::MemoryOutputStream text;
    const auto start = juce::Time::getMillisecondCounter();
    while (juce::Time::getMillisecondCounter() - start < patienceMs && text.getDataSize() < mostBytes)
    {
        // Asked before reading, because the process may write its last words and end in between.
        // Only an empty read after it was seen to have ended means that nothing is left.
        const bool wasRunning = process.isRunning();
        char bytes[512];
        const int count = process.read (bytes, sizeof (bytes), wasRunning ? 20 : 0);
        if (count == 0 && !wasRunning)
            break;
        text.write (bytes, (size_t) count);
    }
    // The loop leaves a running process only when time or size ran out. The line break in front
    // closes a line that was cut off, so that "late" stands alone for hear.
    if (process.isRunning())
        text << "\nlate\n";
    process.kill();
    return juce::StringArray::fromLines (
        readForeignText (static_cast<const char*> (text.getData()), text.getDataSize()));
}
} // namespace

tcc_circuit::tcc_circuit (const juce::String& text, const jSimpleArchive* files)
{
    // mkdtemp replaces the X's in this very buffer, so the string must be writable and holds the
    // real name afterwards.
    auto name = juce::File::getSpecialLocation (juce::File::tempDirectory)
                    .getChildFile ("corvane-XXXXXX")
                    .getFullPathName()
                    .toStdString();
    if (text.isEmpty() || mkdtemp (name.data()) == nullptr)
        return;
    folder = juce::File (name);
    folder.getChildFile (programName).replaceWithText (text);

    // The compiler reads only files.
    const auto includes = folder.getChildFile (includesName);
    includes.createDirectory();
    juce::StringArray names;
    if (files != nullptr)
        for (const auto* wildcard : { "*.h", "*.c", "*.inc", "*.txt" })
            files->findFiles (wildcard, names, true);
    // A name that can't be resolved within the includes folder gives an empty File and is skipped.
    // Without an archive the list is empty, so files isn't used when it is null.
    for (const auto& included : names)
        if (const auto copy = resolveInSharedFolder (includes, included); copy != juce::File())
            if (juce::MemoryBlock data; copy.create() && files->loadFileAsData (included, data))
                copy.replaceWithData (data.getData(), data.getSize());
}

tcc_circuit::~tcc_circuit()
{
    if (folder != juce::File())
        folder.deleteRecursively();
}

void tcc_circuit::compileCProgram()
{
    // Nothing is reset here, so a second call on the same object would add to the results of the
    // first.
    if (folder == juce::File())
        return;
    const auto compiler = getSharedFile ("tcc/tryout");
    ChildProcess process;
    const auto started =
        process.start ({ compiler.getFullPathName(), folder.getChildFile (programName).getFullPathName(),
                         folder.getChildFile (includesName).getFullPathName() });
    if (started.failed())
        return notifyUser ("Fatal error! Could not load 3rd party library TCC. " +
                           (compiler.existsAsFile() ? started.getErrorMessage() : juce::String ("File not found.")));
    for (const auto& line : readLines (process))
        hear (line);
}

/** The words of content/tcc/tryout.c. */
void tcc_circuit::hear (const juce::String& line)
{
    // Without a space the whole line is the word and the rest is empty, as for "done". A "runs"
    // line is the turning point: before it, unknown lines are compiler messages; after it, they
    // are only searched for the first fault.
    const auto word = line.upToFirstOccurrenceOf (" ", false, false);
    const auto rest = line.fromFirstOccurrenceOf (" ", false, false);
    if (word == "missing")
        notifyUser ("The required function: " + rest +
                    " could not be found in the C-program and it will now be disabled. Please add this function to "
                    "your program.");
    else if (word == "name")
        parameterNames.add (rest);
    else if (word == "runs")
        routine = rest;
    else if (word == "late")
        isLate = true;
    else if (word == "done")
        hasEnded = true;
    else if (line.isNotEmpty() && routine.isEmpty())
        messages.push_back (collectCompileMessage (line));
    else if (fault.isEmpty() && line.contains (faultMark)) // the first one: others may follow from it
        fault = line;
}

/** "FILE:LINE: WORDS" */
tcc_circuit::compileMessage tcc_circuit::collectCompileMessage (const juce::String& message)
{
    const auto behindFile = message.fromFirstOccurrenceOf (":", false, false);
    const int line = behindFile.getIntValue();
    const auto file = message.upToFirstOccurrenceOf (":", false, false).fromLastOccurrenceOf ("/", false, false);
    auto text = behindFile.fromFirstOccurrenceOf (":", false, false);
    if (line > 0 && file != "<string>") // the program itself
        text << " (in " << file << ")";
    return { message.containsIgnoreCase ("error:"), text, line };
}

juce::String tcc_circuit::formatCompileMessages() const
{
    // Once a routine has started, compiling has succeeded, even if the routine then failed. The
    // report says so and goes on with "But" and what happened to the routine.
    const bool isComplete = hasEnded || routine.isNotEmpty();
    juce::String report (isComplete ? "Compilation successful!" : "Compilation failed!");
    if (!messages.empty())
        report << "\n\n";
    for (const auto& message : messages)
        report << (message.isError ? "Error: Line " : "Warning: Line ") << message.line << ": " << message.text << "\n";
    // Each message already ends with a line break, so one more is enough for an empty line.
    if (isComplete && !hasEnded)
        report << (messages.empty() ? "\n\n" : "\n") << "But " << routine << describeEnd();
    return report;
}

juce::String tcc_circuit::describeEnd() const
{
    const auto [isError, text, line] = collectCompileMessage (fault);
    const auto place = line > 0 ? " in line " + juce::String (line) : juce::String();
    // Comes first, so a program that was stopped is reported as such even if it had also written a
    // fault, whose line is then named.
    if (isLate)
        return " doesn't end. It was stopped" + place + ".";
    return fault.isEmpty() ? " ended the program."
                           : " failed" + place + ": " + text.fromFirstOccurrenceOf (faultMark, false, false) + ".";
}
