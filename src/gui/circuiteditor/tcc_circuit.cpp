#include "gui/circuiteditor/tcc_circuit.h"

void tcc_circuit::defineTccSymbols()
{
    // The program itself says what this type is.
    defineTccSymbol ("tFLOAT", "double_huh");
}

bool tcc_circuit::lookUpTccEntryPoints()
{
    bool isComplete = true;
    for (const auto* routine : { "processMono", "processStereo", "hookUpInport", "hookUpOutport", "getParameterDouble",
                                 "getParameterInt", "setParameterDouble", "setParameterInt", "start", "stop" })
        isComplete = findTccSymbol (routine, true) != nullptr && isComplete;

    parameterNames.clear();
    for (const auto* list : { "g_pcAllDoubleParameters", "g_pcAllIntParameters" })
    {
        const auto* const names = static_cast<const char*> (findTccSymbol (list, true));
        isComplete = names != nullptr && isComplete;
        if (names != nullptr)
            parameterNames.addTokens (juce::String::fromUTF8 (names), " \t\r\n", {});
    }
    parameterNames.removeEmptyStrings();
    return isComplete;
}
