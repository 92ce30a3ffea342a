#pragma once

#include <juce_core/juce_core.h>

class jSimpleArchive;

/** A circuit that a player wrote in C. It is compiled to see whether it is complete: no circuit plays one yet.

    A slip in C can crash or freeze whatever runs it. So the compiler lies in a program of its own, "tcc/tryout" in the
    data folder, which also runs the first and the last routine. */
class tcc_circuit
{
public:
    /** The archive holds what the program includes; it may be null, and nobody reads it later on. */
    tcc_circuit (const juce::String& text, const jSimpleArchive* files);
    ~tcc_circuit();

    /** Takes seconds when the program hangs. Once, from any thread. */
    void compileCProgram();

    /** What came of it, for the player. */
    juce::String formatCompileMessages() const;

    /** Of a complete program: the real ones, then the whole numbers. */
    const juce::StringArray& getParameterNames() const { return parameterNames; }

private:
    struct compileMessage
    {
        bool isError;
        juce::String text;
        int line;
    };

    void hear (const juce::String& line);
    static compileMessage collectCompileMessage (const juce::String& message);
    juce::String describeEnd() const;

    juce::File folder; ///< the program's, which nobody else can write to; none when there is no text
    juce::StringArray parameterNames;
    std::vector<compileMessage> messages;
    juce::String routine, fault; ///< the one that ran last, and why it didn't get through
    bool isLate = false, hasEnded = false;

    JUCE_DECLARE_NON_COPYABLE (tcc_circuit)
};
