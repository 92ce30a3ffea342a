#pragma once

#include "spice/simulator/simulatordeck.h"
#include "spice/simulator/simulatorlibrary.h"
#include "spice/stagedefinition.h"

/** One deck in the simulator, from loading it to forgetting it, under the lock that serialises all runs. While it lives
    this thread writes and reads numbers with a decimal point, whatever the host has set. */
class SimulatorRun
{
public:
    SimulatorRun (const juce::StringArray& deck, const std::vector<spiceNodeAlias>& nodeAliases);
    ~SimulatorRun();
    SimulatorRun (const SimulatorRun&) = delete;
    SimulatorRun& operator= (const SimulatorRun&) = delete;

    bool isLoaded() const { return loaded; }
    bool tookTooLong() const { return library.tookTooLong(); }
    const SimulatorDeck& getDeck() const { return deck; }

    /** The simulator's name of a node, looked up under its alias when the circuit doesn't have it; empty for none. */
    juce::String findNode (const juce::String& name) const;

    /** All nodes but ground, in the order in which the deck names them. */
    const std::vector<juce::String>& getNodes() const { return nodes; }

    bool command (const juce::String& text) { return library.command (text); }
    void setResistor (const juce::String& name, double ohms);
    std::vector<double> getReal (const juce::String& name) { return library.getReal (name); }
    std::vector<std::complex<double>> getComplex (const juce::String& name) { return library.getComplex (name); }

    static void initialise();
    static int getRunCount();

private:
    class PlainNumbers;

    const juce::ScopedLock lock;
    std::unique_ptr<PlainNumbers> plainNumbers;
    SimulatorLibrary& library;
    const SimulatorDeck deck;
    const std::vector<spiceNodeAlias> aliases;
    std::vector<juce::String> nodes;
    bool loaded = false;
};
