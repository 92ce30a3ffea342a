#pragma once

#include <juce_core/juce_core.h>

class jSimpleArchive;
struct TCCState;

/** A program in C that is compiled into memory, where it can be called. It ends with this object. */
class tcc_if
{
public:
    tcc_if() = default;
    virtual ~tcc_if();

    /** The archive holds the headers that the program includes; it may be null. True when everything is there that the
        program must define; then its "initProgram" has run. A program compiled before ends first. Callable from any
        thread, one at a time. */
    bool compileCProgram (const juce::String& text, const jSimpleArchive* files);

    /** What the compiler had to say the last time, for the player. */
    juce::String formatCompileMessages() const;

    /** Ends the program: its "wrapupProgram" runs. */
    void releaseTccProgram();

protected:
    virtual void defineTccSymbols() {}
    /** Looks for what the program must define; false when something is missing. */
    virtual bool lookUpTccEntryPoints() { return true; }

    void defineTccSymbol (const char* name, const char* value);
    /** Null when the program has none; the player is told when it was required. */
    void* findTccSymbol (const char* name, bool isRequired) const;

private:
    struct compileMessage
    {
        bool isError;
        juce::String text;
        int line;
    };

    bool build (const juce::String& text, const jSimpleArchive* files);
    void addTccHostSymbols();
    void callRoutine (const char* name) const;
    static void collectCompileMessage (void* program, const char* message);

    TCCState* state = nullptr;
    std::vector<compileMessage> messages;
    bool isCompiled = false;

    JUCE_DECLARE_NON_COPYABLE (tcc_if)
};
