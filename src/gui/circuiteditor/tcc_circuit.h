#pragma once

#include "gui/circuiteditor/tcc_if.h"

/** A circuit that a player wrote in C. It is compiled to see whether it is complete: no circuit plays one yet. */
class tcc_circuit : public tcc_if
{
public:
    /** Of the program that was compiled last: the real ones, then the whole numbers. */
    const juce::StringArray& getParameterNames() const { return parameterNames; }

private:
    void defineTccSymbols() override;
    bool lookUpTccEntryPoints() override;

    juce::StringArray parameterNames;
};
