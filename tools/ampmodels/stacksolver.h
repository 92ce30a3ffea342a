#pragma once

#include "spice/stagedefinition.h"

#include <array>
#include <complex>
#include <map>
#include <vector>

/** One term of a coefficient of a transfer function: value x s^power x t^i m^j l^k x^n, where t, m, l and x are the
    shares of four pots. */
struct StackSolution
{
    struct Term
    {
        bool denominator;
        std::array<int, 4> exponents;
        int power;
        double value;
    };

    int order = 0;
    std::vector<Term> terms;
};

/** A passive network with up to four pots, solved for all their positions at once.

    Every resistor has an equation of its own, so the determinants of the network are polynomials in the resistances: of
    degree 2 in the share of a pot, because it divides its track in two. */
class StackSolver
{
public:
    using Values = std::map<juce::String, double>;

    /** The pots are named without their RPOT_, in the order t, m, l, x; an empty name counts as absent. A resistor can
       stand in for one: its share multiplies what it has. */
    StackSolver (const StageDefinition&, const std::array<juce::String, 4>& pots);

    void setSwitch (const juce::String& name, int position) { switches[name.toLowerCase()] = position; }
    void setValue (const juce::String& name, double value) { values[name.toLowerCase()] = value; }
    /** Puts a wire in place of an element, such as a coupling capacitor. */
    void shorten (const juce::String& element) { shorts.addIfNotAlreadyThere (element.toLowerCase()); }
    void leaveOut (const juce::String& element) { removed.addIfNotAlreadyThere (element.toLowerCase()); }
    /** A tube in the network, as the operating point has it. */
    void setTransconductance (double siemens) { transconductance = siemens; }

    StackSolution solve() const;
    std::complex<double> respond (const std::array<double, 4>& shares, double hz) const;

private:
    struct Element
    {
        juce::String name;
        juce::StringArray nodes;
        double value;
    };

    using Determinants = std::array<std::complex<double>, 2>; // numerator, denominator

    std::vector<Element> getElements (const std::array<double, 4>& shares) const;
    Determinants evaluate (const std::vector<Element>&, std::complex<double> s) const;
    bool isRemoved (const juce::String& element) const;

    const StageDefinition& definition;
    const std::array<juce::String, 4> pots;
    Values values;
    std::map<juce::String, int> switches;
    juce::StringArray shorts, removed;
    double transconductance = 0;
};
