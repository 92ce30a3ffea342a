/*
 * Holds the fixed table of diode models and finds its rows by model name or by position.
 */
#include "spice/diodemodels.h"

const std::array<DiodeModelRow, 4>& diodeModelTable()
{
    // Built at the first call and constant from then on, so the row pointers that both lookups
    // return stay valid while the program runs.
    static const std::array<DiodeModelRow, 4> table{ {
        { "1N914 / 1N4148", "1N914",
          ".model 1N914 \tD(Is=2.52n Rs=.568 N=1.752 Cjo=4p M=.4 tt=20n Iave=200m Vpk=75 mfg=OnSemi type=silicon)" },
        { "Red LED", "REDLED1", ".model REDLED1 D(Is=1.0e-12 N=3.0 Rs=9.0 Eg=2.17 Tnom=27deg)" },
        { "1N4007", "1N4007",
          ".model 1N4007  D(Is=76.9p N=1.45 Rs=42.0m BV=1.00k IBV=5.00u CJO=26.5p M=0.333 TT=4.32u)" },
        { "Generic diode", "D", ".model D D" },
    } };
    return table;
}

const DiodeModelRow* findDiodeModel (const juce::String& modelName)
{
    // The table has no row for 1N4148, so the search goes on with the equivalent.
    const auto wanted = modelName.equalsIgnoreCase ("1N4148") ? juce::String ("1N914") : modelName;
    for (const auto& row : diodeModelTable())
        if (row.modelName.equalsIgnoreCase (wanted))
            return &row;
    return nullptr;
}

const DiodeModelRow* getDiodeModelRow (int index)
{
    return juce::isPositiveAndBelow (index, int (diodeModelTable().size())) ? &diodeModelTable()[size_t (index)]
                                                                            : nullptr;
}
