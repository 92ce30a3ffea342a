/*
 * Compiles a player's C program into memory and runs it there, through the functions that
 * loadTccLibrary finds. compileCProgram ends the program before, lets build make a new compiler
 * state and load the code, asks the derived class for its entry points, and then calls
 * "initProgram". releaseTccProgram is the way back: "wrapupProgram", then the state goes. Messages
 * reach the object through a static callback while build works, and stay until the next
 * compilation for formatCompileMessages.
 */
#include "gui/circuiteditor/tcc_if.h"

#include "common/safepaths.h"
#include "common/userdoor.h"
#include "gui/circuiteditor/tcclibrary.h"
#include "storage/simplearchive.h"

#include <cmath>
#include <cstdlib>
#include <cstring>

namespace
{
// One lock for the objects of this class together, not one each. It must be re-entrant, as
// CriticalSection is: compileCProgram holds it while releaseTccProgram takes it again.
juce::CriticalSection compileLock;

/** The texts of an archive in a folder that nobody else can write to: the compiler reads only files. */
class IncludeFolder
{
public:
    // Without an archive, or when no folder can be made, the folder stays an empty juce::File, and
    // build then adds no include path.
    explicit IncludeFolder (const jSimpleArchive* files)
    {
        // A std::string, because mkdtemp writes the name it chose over the six X's.
        auto name = juce::File::getSpecialLocation (juce::File::tempDirectory)
                        .getChildFile ("corvane-XXXXXX")
                        .getFullPathName()
                        .toStdString();
        if (files == nullptr || mkdtemp (name.data()) == nullptr)
            return;
        folder = juce::File (name);

        juce::StringArray names;
        for (const auto* wildcard : { "*.h", "*.c", "*.inc", "*.txt" })
            files->findFiles (wildcard, names, true);
        // A name that resolves to no file is skipped. create() also makes missing parent folders,
        // so that a text in a subfolder of the archive can be written.
        for (const auto& text : names)
            if (const auto copy = resolveInSharedFolder (folder, text); copy != juce::File())
                if (juce::MemoryBlock data; copy.create() && files->loadFileAsData (text, data))
                    copy.replaceWithData (data.getData(), data.getSize());
    }

    ~IncludeFolder()
    {
        if (folder != juce::File())
            folder.deleteRecursively();
    }

    const juce::File& get() const { return folder; }

private:
    juce::File folder;

    JUCE_DECLARE_NON_COPYABLE (IncludeFolder)
};

// Stands behind the four logline names, so that a program that logs can be linked and runs without
// output.
void logNothing() {}

/** Everything outside the program that it may call. The compiler itself calls the last three, for arrays and structs.
 */
struct
{
    const char* name;
    // std::sin and std::cos are overloaded, so the table casts them to the version for double
    // before it takes the address.
    const void* address;
} const hostFunctions[]{
    { "strcmp", reinterpret_cast<const void*> (&std::strcmp) },
    { "malloc", reinterpret_cast<const void*> (&std::malloc) },
    { "free", reinterpret_cast<const void*> (&std::free) },
    { "sin", reinterpret_cast<const void*> (static_cast<double (*) (double)> (&std::sin)) },
    { "cos", reinterpret_cast<const void*> (static_cast<double (*) (double)> (&std::cos)) },
    { "logline", reinterpret_cast<const void*> (&logNothing) },
    { "logline1", reinterpret_cast<const void*> (&logNothing) },
    { "loglinef32", reinterpret_cast<const void*> (&logNothing) },
    { "loglinef64", reinterpret_cast<const void*> (&logNothing) },
    { "memset", reinterpret_cast<const void*> (&std::memset) },
    { "memcpy", reinterpret_cast<const void*> (&std::memcpy) },
    { "memmove", reinterpret_cast<const void*> (&std::memmove) },
};
} // namespace

// The derived part is gone by now, which does no harm: nothing that releaseTccProgram calls is
// virtual.
tcc_if::~tcc_if() { releaseTccProgram(); }

bool tcc_if::compileCProgram (const juce::String& text, const jSimpleArchive* files)
{
    const juce::ScopedLock oneAtATime (compileLock);
    releaseTccProgram();
    messages.clear();
    // The old program has ended and its messages are gone even when this returns early.
    if (text.isEmpty() || loadTccLibrary() == nullptr)
        return false;

    // The order matters: an entry point has an address that can be called only after build has
    // relocated the code.
    if (!build (text, files) || !lookUpTccEntryPoints())
    {
        // isCompiled is still false here, so "wrapupProgram" doesn't run for a program whose
        // "initProgram" never did.
        releaseTccProgram();
        return false;
    }
    isCompiled = true;
    callRoutine ("initProgram");
    return true;
}

bool tcc_if::build (const juce::String& text, const jSimpleArchive* files)
{
    const auto& tcc = *loadTccLibrary();
    // Lives until build returns, which is long enough: the headers are read during compile.
    const IncludeFolder includes (files);
    state = tcc.createState();
    // Comes before the other steps, so that their messages are heard too. The compiler hands
    // "this" back as the first argument of the callback.
    tcc.setErrorFunction (state, this, collectCompileMessage);
    tcc.setOptions (state, "-nostdlib -nostdinc"); // else the program could call whatever this process can
    tcc.setOutputType (state, TCC_OUTPUT_MEMORY);
    if (includes.get() != juce::File())
        tcc.addIncludePath (state, includes.get().getFullPathName().toRawUTF8());
    tcc.addSystemIncludePath (state, tcc.folder.getChildFile ("include").getFullPathName().toRawUTF8());

    // Macros must be known before the text is compiled, whereas host functions are needed only for
    // linking, before relocate.
    defineTccSymbols();
    if (tcc.compile (state, text.toRawUTF8()) != 0)
        return false;
    addTccHostSymbols();
    // With "-nostdlib" the compiler's own helper routines have to be added by hand. A failure in
    // either step leaves the state for compileCProgram to release.
    return tcc.addFile (state, tcc.folder.getChildFile ("libtcc1.a").getFullPathName().toRawUTF8()) == 0 &&
           tcc.relocate (state, TCC_RELOCATE_AUTO) == 0;
}

void tcc_if::addTccHostSymbols()
{
    for (const auto& function : hostFunctions)
        loadTccLibrary()->addSymbol (state, function.name, function.address);
}

// May be called again at will: a null state means that there is nothing to end.
void tcc_if::releaseTccProgram()
{
    const juce::ScopedLock oneAtATime (compileLock);
    if (state == nullptr)
        return;
    // The routine has to run before deleteState, which frees the code. The flag is cleared first,
    // so it runs once per compiled program.
    if (std::exchange (isCompiled, false))
        callRoutine ("wrapupProgram");
    loadTccLibrary()->deleteState (std::exchange (state, nullptr));
}

// Does nothing when the program lacks the routine, so both "initProgram" and "wrapupProgram" are
// optional.
void tcc_if::callRoutine (const char* name) const
{
    if (auto* const address = findTccSymbol (name, false))
        reinterpret_cast<void (*)()> (address)();
}

void tcc_if::defineTccSymbol (const char* name, const char* value)
{
    loadTccLibrary()->defineSymbol (state, name, value);
}

// The address holds until releaseTccProgram deletes the state.
void* tcc_if::findTccSymbol (const char* name, bool isRequired) const
{
    auto* const address = loadTccLibrary()->getSymbol (state, name);
    if (address == nullptr && isRequired)
        notifyUserLater ("Corvane", "The required function: " + juce::String (name) +
                                        " could not be found in the C-program and it will now be disabled. Please add "
                                        "this function to your program.");
    return address;
}

/** The message ends with "FILE:LINE: error: WORDS"; in front of that, on lines of their own, stand the files that
    include this one. */
void tcc_if::collectCompileMessage (void* program, const char* message)
{
    const auto whole = juce::String::fromUTF8 (message).fromLastOccurrenceOf ("\n", false, false);
    const auto file = whole.upToFirstOccurrenceOf (":", false, false);
    const auto behindFile = whole.fromFirstOccurrenceOf (":", false, false);
    auto text = behindFile.fromFirstOccurrenceOf (":", false, false);
    // The program itself is compiled from a string and has no path, so only messages about
    // included files name one.
    if (juce::File::isAbsolutePath (file))
        text << " (in " << juce::File (file).getFileName() << ")";
    // getIntValue stops at the first character that is no digit. What lacks "error:" counts as a
    // warning.
    static_cast<tcc_if*> (program)->messages.push_back (
        { whole.containsIgnoreCase ("error:"), text, behindFile.getIntValue() });
}

juce::String tcc_if::formatCompileMessages() const
{
    juce::String report (isCompiled ? "Compilation successful!" : "Compilation failed!");
    if (!messages.empty())
        report << "\n\n";
    for (const auto& message : messages)
        report << (message.isError ? "Error: Line " : "Warning: Line ") << message.line << ": " << message.text << "\n";
    return report;
}
