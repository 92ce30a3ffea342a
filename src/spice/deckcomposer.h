#pragma once

#include "circuit/circuitinterface.h"
#include "spice/stagedefinition.h"

/** What a deck is for. A request combines them: 12 and 14 are the transfer functions from "InA" and "InB". */
enum DeckFlags : unsigned
{
    deckSecondInput = 2, // driven from "InB", or measured at the second output
    deckAc = 4,
    deckPoleZero = 8,
    deckDcSweep = 16,
    deckOutputImpedance = 32,
    deckOperatingPoint = 64
};

struct ComposedDeck
{
    juce::StringArray lines;
    double slewRateA = -1, slewRateB = -1; // volts per second of the op-amps at the outputs, -1 without a limit

    /** Two decks with the same hash are the same analysis. 0 is an empty deck, which never runs. */
    juce::uint64 getHash() const { return static_cast<juce::uint64> (lines.joinIntoString ("\n").hashCode64()); }
};

/** The netlist of a stage as the simulator needs it: without what its switches leave out, tubes and op-amps replaced by
    their models, and every value in braces a number. Supply voltages are multiplied by the scale. The switches remember
    the position that they were read at. */
ComposedDeck composeDeck (II_circuit& circuit, StageDefinition& stage, const juce::StringArray& source, unsigned flags,
                          double supplyScale, const std::vector<spiceNamedValue>& acOverrides);
