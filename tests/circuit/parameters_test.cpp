/*
 * Follows a parameter from its storage in a tree, through name mapping and an optional formula, to
 * the circuit that is told of it. Most tests use Adder, which records each change it hears of;
 * those that depend on streaming or notifications put it into a TestModule, and the others let it
 * stand alone. The later tests call transformParameter directly to check its functions, value
 * types and handling of mistakes.
 */
#include "circuit/parametertransformation.h"
#include "circuit/testmodule.h"

#include <cmath>
#include <gtest/gtest.h>

TEST (Parameters, PathsLeadThroughNamedChildren)
{
    Adder<float> circuit (CircuitSetup{});
    // The path creates a child for each part before the last, found by its "instname". Reading
    // accepts "|" as a separator too and adds no second "amp".
    circuit.declareParameter ("amp:stage-fGain", 2.5, false);
    const auto amp = circuit.getParameterTree().getChildWithProperty ("instname", "amp");
    const auto stage = amp.getChildWithProperty ("instname", "stage");
    EXPECT_EQ (double (stage["fGain"]), 2.5);
    EXPECT_EQ (double (circuit.getParameter ("amp|stage|fGain")), 2.5);
    EXPECT_EQ (amp.getNumChildren(), 1);
    // The last part of a path isn't enough to find a nested value.
    EXPECT_TRUE (circuit.getParameter ("fGain").isVoid());

    circuit.removeParameter ("amp:stage-fGain");
    EXPECT_TRUE (circuit.getParameterRaw ("amp:stage-fGain").isVoid());
}

TEST (Parameters, PresetsWinOverDefaults)
{
    CircuitSetup setup;
    // This value is in the tree before the circuit exists. Adder declares its default of 1.0 with
    // false as the last argument, which keeps a value already there; true replaces it.
    setup.parameters.setProperty ("fFactor", 3.0, nullptr);
    Adder<float> circuit (setup);
    circuit.declareParameters();
    EXPECT_EQ (double (circuit.getParameterRaw ("fFactor")), 3.0);
    circuit.declareParameter ("fFactor", 4.0, true);
    EXPECT_EQ (double (setup.parameters["fFactor"]), 4.0) << "the tree is the module's, not a copy";
}

TEST (Parameters, ValuesThatAreNoNumbersAreTurnedAway)
{
    TestModule module;
    auto& circuit = module.add<Adder<float>>();
    circuit.setParameterMapEntry ("fFactor", "Volume", true);
    circuit.setParameter ("fFactor", 0.5, true);
    // The valid change above was reported too. The module is streaming, so a list that stays empty
    // below means the bad values were refused, not merely kept quiet.
    circuit.changes.clear();

    // Text that reads as a number without a finite value counts as bad, just like the number
    // itself. Three ways in are tried: directly, by mapped name and by declaration.
    for (const juce::var& bad : { juce::var ("nan"), juce::var ("-inf"), juce::var (std::nan ("")),
                                  juce::var (std::numeric_limits<double>::infinity()) })
    {
        EXPECT_FALSE (circuit.setParameter ("fFactor", bad, false));
        EXPECT_FALSE (circuit.setMappedParameter ("Volume", bad));
        circuit.declareParameter ("fFactor", bad, true);
    }
    EXPECT_EQ (double (circuit.getParameter ("fFactor")), 0.5);
    EXPECT_TRUE (circuit.changes.isEmpty());

    CircuitSetup damaged;
    // This value gets past the checks by being in the tree from the start; the default takes its
    // place.
    damaged.parameters.setProperty ("fFactor", "nan", nullptr);
    Adder<float> restored (damaged);
    restored.declareParameters();
    EXPECT_EQ (double (restored.getParameter ("fFactor")), 1.0);
}

TEST (Parameters, CircuitsHearOfChangesOnlyWhileAudioStreams)
{
    TestModule module;
    auto& circuit = module.add<Adder<float>>();
    circuit.setParameterTransformation ("fFactor", "x*2", true);
    circuit.setParameterMapEntry ("fFactor", "Volume", true);

    // With true the circuit hears the transformed value, 1.5 * 2 = 3, and with false the value as
    // given. The tree holds the raw value in either case, and getParameter applies the formula on
    // reading.
    circuit.setParameter ("fFactor", 1.5, true);
    circuit.setParameter ("fFactor", 1.25, false);
    EXPECT_EQ (circuit.changes.joinIntoString (" "), "fFactor=3.0 fFactor=1.25");
    EXPECT_EQ (double (circuit.getParameterRaw ("fFactor")), 1.25);
    EXPECT_EQ (double (circuit.getParameter ("fFactor")), 2.5);

    circuit.changes.clear();
    module.streaming = false;
    // Without streaming the value is still accepted; only the circuit isn't told.
    EXPECT_TRUE (circuit.setParameter ("fFactor", 7.0, true));
    circuit.setMappedParameter ("Volume", 8.0);
    EXPECT_TRUE (circuit.changes.isEmpty());
    // This overrides the missing stream: 9 is stored and 18 is reported.
    module.alwaysNotify = true;
    circuit.setMappedParameter ("Volume", 9.0);
    EXPECT_EQ (circuit.changes.joinIntoString (" "), "fFactor=18.0");

    circuit.changes.clear();
    circuit.getParameterTree().setProperty ("CircuitName", "adder", nullptr);
    // Stored values are sent raw, so 9 and not 18, and "CircuitName" isn't sent although it is in
    // the tree.
    circuit.reapplyStoredParameters();
    EXPECT_EQ (circuit.changes.joinIntoString (" "), "fFactor=9.0");
}

TEST (Parameters, ButtonsStepMappedValuesWithinZeroAndOne)
{
    Adder<float> circuit (CircuitSetup{});
    circuit.setParameterMapEntry ("iSwitch", "SWITCH", true);
    // The first entry names its type so that the braces after it can follow. A bool is a button
    // press and not a value: true steps up and false steps down, and a step past either end comes
    // out at the other, so 1 goes to 0 and 0 to 1.
    for (const auto& [before, button, after] :
         { std::tuple (0, true, 1), { 1, true, 0 }, { 1, false, 0 }, { 0, false, 1 } })
    {
        circuit.declareParameter ("iSwitch", before, true);
        circuit.setMappedParameter ("SWITCH", button);
        EXPECT_TRUE (circuit.readMappedParameter ("SWITCH").isInt());
        EXPECT_EQ (int (circuit.readMappedParameter ("SWITCH")), after) << before << button;
    }
}

TEST (Parameters, MapEntriesAreReplacedOrKept)
{
    Adder<float> circuit (CircuitSetup{});
    circuit.setParameterMapEntry ("a", "Treble", false);
    // With false an existing entry stays, so "Treble" is kept; with true it is replaced.
    circuit.setParameterMapEntry ("a", "Bass", false);
    EXPECT_EQ (circuit.getMappedName ("a"), "Treble");
    circuit.setParameterMapEntry ("a", "Bass", true);
    circuit.setParameterMapEntry ("b", "", true);
    EXPECT_TRUE (circuit.isMappedName ("Bass"));
    EXPECT_FALSE (circuit.isMappedName ("bass"));
    EXPECT_EQ (circuit.getParameterMap().size(), 1u) << "empty names aren't listed";
    // An empty name removes the mapping.
    circuit.setParameterMapEntry ("a", "", true);
    EXPECT_FALSE (circuit.isMappedName ("Bass"));
}

// The value goes in as a double. Without a list for them, reports are dropped.
static double evaluate (const char* expression, double x, juce::StringArray* reports = nullptr)
{
    return transformParameter (expression, x,
                               [&] (const juce::String& message)
                               {
                                   if (reports != nullptr)
                                       reports->add (message);
                               });
}

TEST (Transformations, KnowTheFunctionsOfAmplifierBuilders)
{
    struct Case
    {
        const char* expression;
        double x, result;
    };
    // lut cuts the index down to a whole number and stays within the table: 1.9 picks entry 1,
    // which is 6. flut takes pairs of x and y in rising or falling order and draws lines between
    // them: for 3, halfway between (4, 1) and (2, 5), it gives 3. Outside the pairs the nearest
    // end holds. Names ignore case, the unset y counts as 0, and log (0) gives -1e9 in place of
    // minus infinity.
    for (const auto& [expression, x, result] : {
             Case{ "X + y", 3, 3 },
             Case{ "MAX (1, x, 2) - min (x, 1)", 5, 4 },
             Case{ "lut (x, 5, 6, 7)", 1.9, 6 },
             Case{ "lut (x, 5, 6, 7)", 7, 7 },
             Case{ "lut (x, 5, 6, 7)", -3, 5 },
             Case{ "lut (x)", 1.5, 1.5 },
             Case{ "flut (x, 0, 0, 1, 10)", 0.25, 2.5 },
             Case{ "flut (x, 0, 0, 1, 10)", 2, 10 },
             Case{ "flut (x, 0, 0, 1, 10)", -1, 0 },
             Case{ "flut (x, 4, 1, 2, 5, 0, 6)", 3, 3 },
             Case{ "flut (x, 4, 1, 2, 5, 0, 6)", 9, 1 },
             Case{ "fabs (x) + abs (x)", -2, 4 },
             Case{ "log (x)", 0, -1e9 },
             Case{ "exp (log (x))", 4, 4 },
             Case{ "LogTaper10 (x)", 0, 0.01 },
             Case{ "logtapera (x)", 1, 1 },
             Case{ "LogTaper25 (x)", 0, 0.0625 },
             Case{ "InvLogTaper30 (x)", 0.5, (std::exp (0.15) - 1) / (std::exp (0.3) - 1) },
         })
        EXPECT_NEAR (evaluate (expression, x), result, 1e-12) << expression << " at " << x;
}

TEST (Transformations, KeepTheTypeOfTheValue)
{
    const auto apply = [] (const juce::var& raw) { return transformParameter ("x*2.6", raw, [] (const auto&) {}); };
    EXPECT_TRUE (apply (3).isInt());
    // 3 * 2.6 is 7.8, which is rounded to 8 for an int but cut to 7 for an int64.
    EXPECT_EQ (int (apply (3)), 8);
    EXPECT_EQ (juce::int64 (apply (juce::int64 (3))), 7);
    EXPECT_TRUE (apply (true).isBool());
    // Text that isn't a number passes through untouched.
    EXPECT_EQ (apply ("12AX7").toString(), "12AX7");
    EXPECT_EQ (evaluate ("1 / x", 0), 0) << "infinity isn't a value for a circuit";
}

TEST (Transformations, MistakesAreShownAndProcessingGoesOn)
{
    juce::StringArray reports;
    // A formula that can't be parsed gives 0, not the value that went in.
    EXPECT_EQ (evaluate ("x * (2", 5, &reports), 0);
    evaluate ("nosuchfunction (x)", 5, &reports);
    ASSERT_EQ (reports.size(), 2);
    EXPECT_TRUE (reports[0].startsWith ("Equation parse error: "));
    EXPECT_TRUE (reports[1].startsWith ("Equation evaluation error: "));

    // JUCE's parser alone would end the program.
    for (const auto* deep : { "(", "-", "1+" })
        EXPECT_EQ (evaluate ((juce::String::repeatedString (deep, 100000) + "1").toRawUTF8(), 5), 0) << deep;

    TestModule module;
    auto& circuit = module.add<Adder<float>>();
    // Setting the broken formula and reading through it shows the user one notification between
    // them.
    circuit.setParameterTransformation ("fFactor", "x * (2", true);
    circuit.getParameter ("fFactor");
    EXPECT_EQ (module.notifications.size(), 1);
}
