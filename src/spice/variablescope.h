#pragma once

#include "circuit/circuitinterface.h"
#include "spice/stagedefinition.h"

/** What the names in a netlist's braces stand for: component values, tapered pot positions, the impedance of the
    circuit in front, and after the analyses the voltages and currents of the stage itself. */
class variablescope : public juce::Expression::Scope
{
public:
    using Results = std::vector<spiceNamedValue>;

    /** The results may be missing: a deck that is only being composed has none. */
    variablescope (II_circuit& owner, const std::vector<stageValueEntry>& stageValues, const Results* operatingPoint,
                   const Results* sweep)
        : circuit (owner), values (stageValues), opResults (operatingPoint), sweepResults (sweep)
    {
    }

    juce::Expression getSymbolValue (const juce::String& symbol) const override;
    double evaluateFunction (const juce::String& name, const double* arguments, int count) const override;

private:
    double valueOf (const juce::String& symbol) const;
    double sourceImpedance (const juce::String& pinName) const;
    double potPosition (const juce::String& symbol) const;

    II_circuit& circuit;
    const std::vector<stageValueEntry>& values;
    const Results *opResults, *sweepResults;
};

/** Evaluates the text between two braces. An error is shown to the player and counts as 0. */
double evaluateSpiceExpression (II_circuit& circuit, const juce::String& expression,
                                const std::vector<stageValueEntry>& values, const variablescope::Results* opResults,
                                const variablescope::Results* sweepResults);

/** A circuit that remembers what it has told the player: a fault comes with every deck, and a turning pot makes many.
 */
struct NoticeMemory
{
    juce::StringArray toldNotices;
};

/** Tells the player, in the module's editor when there is one. A circuit with a memory says everything once. */
void notifyAbout (II_circuit& circuit, const juce::String& text);
