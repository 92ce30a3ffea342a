#pragma once

#include <juce_core/juce_core.h>

#include <complex>
#include <csetjmp>
#include <memory>
#include <vector>

/** The ngspice library behind a plain interface: load a deck, give a command, read the results back.

    It is loaded while the program runs and only ever used by one thread at a time. An error that makes the simulator
    give up never reaches the host, and a deck that keeps it busy for seconds is left: the library is closed and opened
    afresh for the next one. */
class SimulatorLibrary
{
public:
    SimulatorLibrary();
    ~SimulatorLibrary();

    /** Opens the library unless it is open and healthy. */
    bool isAvailable();

    /** Reads a deck, the title first. False when the library is missing or can't make a circuit of it. */
    bool loadDeck (const std::vector<juce::String>& lines);

    /** False when the simulator refused the command. True says little: look at the results. */
    bool command (const juce::String& text);

    /** Forgets the deck and all results. */
    void discardDeck();

    /** True when the deck kept the simulator busy for so long that it was left. */
    bool tookTooLong() const { return isLate; }

    /** The values of one result, by node name, source current or device parameter ("@q1[gm]"); empty when missing. */
    std::vector<double> getReal (const juce::String& name);
    std::vector<std::complex<double>> getComplex (const juce::String& name);

private:
    struct Functions;

    bool open();
    void close();
    template <typename Function, typename Argument>
    bool work (Function function, Argument argument);
    void leaveWhenLate();
    const void* findVector (const juce::String& name);

    juce::DynamicLibrary library;
    std::unique_ptr<Functions> functions;
    bool gaveUp = false;  // it can't go on, and has to be closed
    bool refused = false; // it couldn't read the last deck
    bool isLate = false;
    juce::int64 startTime = 0; // of the deck, in ms of this thread's work
    bool isWorking = false;
    std::jmp_buf wayOut; // of the work
};
