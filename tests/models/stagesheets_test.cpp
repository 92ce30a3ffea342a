/*
 * Reads each packed sheet and looks for mistakes in its text, without simulating anything. The
 * test parses a sheet and hands it to faultsOf, which collects the names that the sheet defines
 * and then checks its netlists, controls and kernels against them. Faults are gathered as texts,
 * so that one failure shows all of them.
 */
#include "models/packedsheets.h"
#include "spice/diodemodels.h"
#include "spice/kernels/kernelchoice.h"
#include "spice/stagesheetreader.h"
#include "spice/tubemodels.h"

#include <gtest/gtest.h>

#include <regex>
#include <set>

namespace
{
std::set<juce::String> symbolsOf (const juce::String& expression)
{
    static const std::regex symbol ("[A-Za-z_][A-Za-z_0-9]*");
    // Needs a name of its own, since the iterator points into it. An expression like "2*Ra+RA"
    // gives just "ra".
    const auto text = expression.toLowerCase().toStdString();
    std::set<juce::String> symbols;
    for (std::sregex_iterator i (text.begin(), text.end(), symbol), end; i != end; ++i)
        symbols.insert (i->str());
    return symbols;
}

bool isTubeModel (const juce::String& name)
{
    // The name has to be in the library exactly twice, in whatever case; a single entry isn't
    // enough.
    const auto count = std::count_if (tubeModelLibrary().begin(), tubeModelLibrary().end(),
                                      [&] (const auto& model) { return model.name.equalsIgnoreCase (name); });
    return count == 2;
}

/** Everything that would make the stage silent, a plain wire or a message on the screen. */
juce::StringArray faultsOf (const StageSheet& sheet)
{
    const auto& stage = sheet.definition;
    juce::StringArray faults;

    // Functions and constants count as known from the start. Keys are in lower case, as symbolsOf
    // returns them, and a value called "Pi" would be reported as a duplicate.
    std::map<juce::String, juce::String> texts{ { "pi", {} },   { "twopi", {} }, { "exp", {} },
                                                { "sqrt", {} }, { "abs", {} },   { "fabs", {} } };
    for (const auto& value : stage.values)
        if (!texts.emplace (value.name.toLowerCase(), value.text).second)
            faults.add ("twice: " + value.name);

    for (const auto& line : juce::StringArray::fromLines (stage.acNetlist + stage.dcNetlist + stage.opNetlist))
    {
        const auto element = line.upToFirstOccurrenceOf (" ", false, false).toLowerCase();
        // Only the first pair of braces on a line is looked at; a line without any gives no
        // symbols.
        const auto braces = line.fromFirstOccurrenceOf ("{", false, false).upToFirstOccurrenceOf ("}", false, false);
        for (const auto& symbol : symbolsOf (braces))
            if (!symbol.startsWith ("meta_outz_r") && texts.count (symbol) == 0)
                faults.add ("no value: " + symbol);

        if (element.startsWith ("x") && !isTubeModel (texts[element.substring (1)]))
            faults.add ("no tube or op-amp: " + element);
        // The space at the end keeps a model "abc" from being found in ".model abcd".
        if (element.startsWith ("d") && findDiodeModel (texts[element]) == nullptr &&
            !stage.acNetlist.containsIgnoreCase (".model " + texts[element] + " "))
            faults.add ("no diode: " + element);
    }

    for (const auto& [control, paths] : stage.pathsByParameter)
        if (texts.count (control.toLowerCase()) == 0)
            faults.add ("no control: " + control);

    if (stage.kind != powerSupply)
        for (const auto flags : { 0, 1, 2, 3 })
            if (const KernelSettings settings{ .sag = (flags & 1) != 0, .slew = (flags & 2) != 0 };
                std::holds_alternative<std::monostate> (chooseKernel (stage, settings)))
                faults.add ("no kernel");
    return faults;
}
} // namespace

TEST (StageSheets, AreSoundCircuits)
{
    // Without sheets the loop would pass and check nothing.
    ASSERT_FALSE (packedSheets().empty());
    for (const auto& [typeName, text] : packedSheets())
    {
        StageSheet sheet;
        const auto result = readStageSheet (typeName, text, sheet);
        EXPECT_TRUE (result.wasOk()) << result.getErrorMessage();
        EXPECT_EQ (faultsOf (sheet).joinIntoString (", "), "") << typeName;
        EXPECT_EQ (sheet.dateCode.length(), 6) << typeName;
        EXPECT_TRUE (sheet.description.isNotEmpty() && sheet.categories.isNotEmpty()) << typeName;
    }
}
