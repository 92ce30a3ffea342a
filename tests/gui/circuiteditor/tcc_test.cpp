/*
 * Compiles small C programs as a player would write them and compares the reports word for word.
 * The compiler is built once for all tests into a temporary data folder, which each test sets as
 * the shared folder before it compiles. Most tests take a complete program from write, append the
 * code in question and read what compile returns; messages that are told in other ways arrive in
 * heard. The last test goes through the dialog of the schematic instead.
 */
#include "circuit/testmodule.h"
#include "folders.h"
#include "gui/circuiteditor/tcc_circuit.h"
#include "gui/circuiteditor/tweak_sourcecode.h"
#include "gui/hand.h"
#include "gui/menus.h"
#include "messagecollector.h"
#include "storage/memoryarchive.h"
#include "storage/sharedfolder.h"
#include "storage/simplearchivedirectory.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{
/** The player's circuits in C, compiled with the compiler that the data folder gets. */
class UserCircuitTest : public testing::Test
{
protected:
    static void SetUpTestSuite()
    {
        data = juce::File::createTempFile ("data");
        juce::ChildProcess make;
        ASSERT_TRUE (
            make.start (juce::StringArray{ getSourceFolder().getChildFile ("content/tcc/build").getFullPathName(),
                                           data.getChildFile ("tcc").getFullPathName() }));
        // Reading to the end first lets the build write all it has to say. Only then is its exit
        // code asked for, with the output as the explanation of a failure.
        const auto words = make.readAllProcessOutput();
        ASSERT_EQ (make.getExitCode(), 0u) << words;
    }
    static void TearDownTestSuite() { data.deleteRecursively(); }

    UserCircuitTest() { setSharedFolder (data); }

    /** A complete program without one of its routines. */
    static juce::String write (const juce::String& missing = {}, const juce::String& more = {})
    {
        juce::String text ("typedef double double_huh;\n");
        for (const auto* routine :
             { "processMono", "processStereo", "hookUpInport", "hookUpOutport", "getParameterDouble", "getParameterInt",
               "setParameterDouble", "setParameterInt", "start", "stop" })
            if (missing != routine)
                text << "void " << routine << " (tFLOAT x) {}\n";
        return text << "char g_pcAllDoubleParameters[] = \"gain tone\\tlevel\";\n"
                       "char g_pcAllIntParameters[] = \"mode\";\n"
                    << more;
    }

    juce::String compile (const juce::String& text)
    {
        // Replaces the program of an earlier call, and keeps the new one so that a test can ask it
        // for more after the report.
        program.emplace (text, nullptr);
        program->compileCProgram();
        return program->formatCompileMessages();
    }

    inline static juce::File data;
    MessageCollector messages;
    // Refers to the texts of the collector above, so it has to be declared after it and grows
    // during a test.
    const juce::StringArray& heard = messages.texts;
    std::optional<tcc_circuit> program;
};

constexpr auto success = "Compilation successful!", failure = "Compilation failed!";
} // namespace

// The first routine raises ready from 0 by 1 * cos (0), to 1, and the last one divides by it. Had
// the first not run, the division by 0 would show in the report.
TEST_F (UserCircuitTest, RunsItsFirstAndLastRoutine)
{
    // The last one would fail without the first one.
    EXPECT_EQ (compile (write ({}, "#include <stddef.h>\ndouble cos (double);\nint ready;\n"
                                   "void initProgram() { double a[40] = { 1 }; unsigned long long whole = a[0];\n"
                                   "ready += whole * cos (a[39]); }\n"
                                   "void wrapupProgram() { ready = 1 / ready; }\n")),
               success);
    // Names may be parted by spaces or tabs, and the double parameters come before the int ones.
    EXPECT_EQ (program->getParameterNames().joinIntoString (","), "gain,tone,level,mode");
    EXPECT_TRUE (heard.isEmpty());
}

TEST_F (UserCircuitTest, SlipsEndOnlyTheProgramAndAreTold)
{
    const struct
    {
        const char *code, *end;
    } cases[]{
        { "int* p; void initProgram() { *p = 1; }", "initProgram failed in line 14: invalid memory access." },
        { "int f (int x) { return f (x + 1) + 1; } void wrapupProgram() { f (0); }",
          "wrapupProgram failed in line 14: invalid memory access." },
        { "void (*f)();\nvoid initProgram() { f(); }", "initProgram failed in line 15: invalid memory access." },
        { "int zero; int f() { return 1 / zero; }\nvoid initProgram() { f(); }",
          "initProgram failed in line 14: division by zero." },
        { "void initProgram()\n{ for (;;) ; }", "initProgram doesn't end. It was stopped in line 15." },
    };
    // The program did compile, so the report still begins with success. All cases run in one
    // process, so each also shows that the fault before it left the host able to go on.
    for (const auto& [code, end] : cases)
        EXPECT_EQ (compile (write ({}, code)), juce::String (success) + "\n\nBut " + end);
}

TEST_F (UserCircuitTest, TellsWhatIsMissingOrWrong)
{
    EXPECT_EQ (compile ({}), failure);
    // Had initProgram run, its write to address 0 would add a sentence to the report.
    EXPECT_EQ (compile (write ("stop", "void initProgram() { *(int*) 0 = 1; }")), failure) << "it must not run";
    // Two programs have failed by now, but only the missing routine is told as a message; the
    // empty text gives none.
    ASSERT_EQ (heard.size(), 1);
    EXPECT_TRUE (heard[0].startsWith ("The required function: stop could not be found")) << heard[0];

    // Errors of the compiler stand in the report, with the line of the player's text, and add no
    // message, as the last check here confirms.
    EXPECT_EQ (compile ("int a;\nint f() { return 1 }"),
               juce::String (failure) + "\n\nError: Line 2:  error: ';' expected (got \"}\")\n");
    // A warning doesn't turn success into failure.
    const auto warned = compile (write ({}, "#warning careful\n"));
    EXPECT_TRUE (warned.startsWith (juce::String (success) + "\n\nWarning: Line 14: ")) << warned;
    EXPECT_EQ (heard.size(), 1);
}

TEST_F (UserCircuitTest, ReachesNothingButTheFunctionsOfItsHost)
{
    for (const auto* function : { "system", "fopen", "getenv", "dlopen" })
    {
        // C allows a call without a declaration, so the compiler gets past the call itself and it
        // is the missing symbol that fails the program.
        const auto report = compile (write ({}, juce::String ("int f() { return ") + function + " (\"x\", \"r\"); }"));
        EXPECT_TRUE (report.startsWith (failure)) << report;
        EXPECT_TRUE (report.contains ("undefined symbol '" + juce::String (function) + "'")) << report;
    }
    // Not every header is out of reach: stddef.h is included successfully in the first test.
    EXPECT_TRUE (compile (write ({}, "#include <stdio.h>")).contains ("'stdio.h' not found"));
}

/** Not every system answers the calls of 32 bits: on others they end the program. */
static bool knows32BitCalls()
{
    // The call is tried in a child, so that a system that doesn't know it ends only the child.
    const auto child = fork();
    if (child == 0)
    {
        long number = 20; // getpid
        __asm__ volatile("int $0x80" : "+a"(number) : : "memory");
        // Leaves at once, without running the exit handlers that the child has copied from the
        // test program.
        _exit (0);
    }
    int end = 0;
    // The status is 0 only after a normal exit with 0; a child ended by a signal leaves another
    // value.
    return waitpid (child, &end, 0) == child && end == 0;
}

TEST_F (UserCircuitTest, AsksTheSystemForNothing)
{
    // In machine code it could open files and start programs, under the numbers that these calls have for programs of
    // 64 bits, of 32 bits, and of 64 bits with short pointers.
    const juce::String tools (
        "long ask (long number, void* a, void* b)\n"
        "{ long answer; __asm__ volatile (\"syscall\" : \"=a\" (answer) : \"a\" (number), \"D\" (a), \"S\" (b),\n"
        "\"d\" (0) : \"rcx\", \"r11\", \"memory\"); return answer; }\n"
        "long askAs32 (long number, void* a, void* b)\n"
        "{ long answer; __asm__ volatile (\"int $0x80\" : \"=a\" (answer) : \"a\" (number), \"b\" (a), \"c\" (b),\n"
        "\"d\" (0) : \"memory\"); return answer; }\n"
        "char place[] = \"/\", program[] = \"/bin/true\";\n");
    // Builds a program that writes to address 0 unless the call answers -1, so a plain success
    // means that the call was refused. A raw call answers with the negative error number, and -1
    // is "not permitted". A call that went through, or failed for another reason, would show up as
    // a fault.
    const auto compileAsking = [&] (const juce::String& call, const juce::String& when)
    {
        constexpr auto forbidden = "-1";
        return compile (write ({}, tools + when + " { if (" + call + " != " + forbidden + ") *(int*) 0 = 1; }"));
    };
    // 0x40000000 marks the calls with short pointers: the rest is 2 for open as usual, but 0x208,
    // or 520, for execve. The number 9 is link for 32 bits and mmap for 64, so the number alone
    // doesn't tell which call is meant.
    for (const auto* call : { "ask (2, place, 0)",            // open
                              "ask (59, program, 0)",         // execve
                              "ask (57, 0, 0)",               // fork
                              "ask (0x40000002, place, 0)",   // open
                              "ask (0x40000208, program, 0)", // execve
                              "askAs32 (5, place, 0)",        // open
                              "askAs32 (9, place, place)",    // link, which has the number of a harmless one
                              "askAs32 (11, program, 0)",     // execve
                              "askAs32 (12, place, 0)" })     // chdir
        if (!juce::String (call).startsWith ("askAs32") || knows32BitCalls())
        {
            EXPECT_EQ (compileAsking (call, "void initProgram()"), success) << call;
        }
    // This program has no initProgram. The call sits in a constructor, code that doesn't wait to
    // be called by name, and the report has to be just as plain.
    EXPECT_EQ (compileAsking ("ask (59, program, 0)", "__attribute__ ((constructor)) void early()"), success);
}

TEST_F (UserCircuitTest, IsTriedOutOnTheSchematic)
{
    // Lies inside the data folder and is removed with it after the last test.
    const auto sources = data.getChildFile ("module");
    ASSERT_TRUE (sources.getChildFile ("include").createDirectory());
    sources.getChildFile ("include/gain.h").replaceWithText ("int getGain() { return 2; }\n");
    sources.getChildFile ("wrong.h").replaceWithText ("\nint oops (;\n");
    sources.getChildFile ("drive.c").replaceWithText (write ({}, "#include \"include/gain.h\"\n"));
    const auto archive = openArchiveOrFolder (sources.getFullPathName());
    const auto circuit = createCircuitOf<Adder<double>> ({ .typeName = "test", .archive = archive.get() });
    circuit->declareParameter ("m_cProgramName", "drive.c", true);

    auto* const dialog = new tweak_sourcecode ({ *circuit, {}, nullptr, nullptr });
    // Presses the button by calling its handler and returns the newest message, which is where the
    // dialog puts its report.
    const auto press = [&]
    {
        findComponent<juce::TextButton> ([] (auto& button) { return button.getButtonText() == "Compile..."; }, dialog)
            ->onClick();
        return heard[heard.size() - 1];
    };
    EXPECT_EQ (press(), success);
    // The archive stays open while the file changes, so each press has to read the source again.
    sources.getChildFile ("drive.c").replaceWithText ("#include \"wrong.h\"\n");
    // The line is counted in the header, which begins with an empty line; drive.c itself has just
    // one.
    EXPECT_EQ (press(), juce::String (failure) + "\n\nError: Line 2:  error: identifier expected (in wrong.h)\n");
    // Without the name of a program there is nothing to compile, and the report is a bare failure.
    circuit->removeParameter ("m_cProgramName");
    EXPECT_EQ (press(), failure);
    dialog->closeDone();
}
