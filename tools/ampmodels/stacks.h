#pragma once

#include "ampmodels/stacksolver.h"

/** A row of stacks.txt: a tone network and what moves its pots. */
struct StackRow
{
    struct Pot
    {
        juce::String name; // without RPOT_; empty when the network has none
        int taper = 0;     // of the thirteen of the tone stacks, 0 for the position itself
        double scale = 1, offset = 0;
        bool fixed = false;       // the offset is the share
        bool followsGain = false; // moved by gain 1, not by the tone knobs

        double getLargestShare() const { return fixed ? offset : scale + offset; }
    };

    int id = 0, slot = 1;
    juce::String netlist;
    double gain = 1;
    std::array<Pot, 4> pots; // treble, middle, bass, one more
    juce::StringPairArray values;
    juce::StringArray wires, without;

    StackSolver makeSolver() const;

    /** The number of the taper in the list of pot laws. */
    static int getPotLaw (int taper);
};

const std::vector<StackRow>& getStackRows();
const StackRow* findStackRow (int id);
void readStackRows (const juce::File&);
