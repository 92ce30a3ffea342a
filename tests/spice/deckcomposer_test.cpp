/*
 * Composes SPICE decks from a few netlist lines and compares the text. Composing builds a small
 * stage from given values, and its call joins the deck's lines with "|", so that an expected deck
 * fits in one string. Tests change the stage between calls through declareParameter or its nominal
 * model, and the next deck must follow. Problems with a value don't stop composing; they show up
 * in the module's notifications, which gather over the life of one Composing.
 */
#include "spice/variablescope.h"
#include "stages.h"

namespace
{
/** Composes a deck from lines of a stage with the given values. */
struct Composing
{
    // Must be declared before the stage, since members are initialised in this order and the
    // reference is taken from the module.
    StageModule module;
    spicecircuit<double>& stage;

    explicit Composing (const juce::String& values)
        : stage (module.addStage ("kind linearNetwork\ninputs InA\noutputs OutA\n[values]\n" + values +
                                  "\n[circuit]\nVA InA 0 0 AC 1\nR1 InA OutA 1\n"))
    {
    }

    juce::String operator() (const juce::StringArray& lines, unsigned flags = deckOperatingPoint,
                             double supplyScale = 1)
    {
        return composeDeck (stage, stage.nominalModel, lines, flags, supplyScale, stage.nominalModel.acOverrides)
            .lines.joinIntoString ("|");
    }
};
} // namespace

TEST (DeckComposer, ValuesBecomeNumbers)
{
    Composing compose ("R1 2.7k\nC3 47n\nVHT 300\nBIAS_VOLT -40\nRPOT 500k taper 4\nPOSITION_RPOT 0.25");
    // Lines with a star are kept and those with a semicolon are dropped. Expressions in braces
    // become numbers, and the analysis line comes last.
    EXPECT_EQ (compose ({ "* t", ";comment", "R1 a b {R1}", "C3 a b {C3*exp(0)}", "R9 a b {META_OUTZ_RInA}" }),
               "* t|R1 a b 2700|C3 a b 4.7e-08|R9 a b 1|.op");
    // At a position of 0.25 taper 4 passes 0.1125 of the track: 510000 * 0.1125 + 1 = 57376.
    EXPECT_EQ (compose ({ "R1.XU1 a b {RPOT*POSITION_RPOT+1}" }), "R1.XU1 a b 57376|.op") << "an E24 pot has 510k";
    // The supply scale turns 300 into 270 but leaves the bias at -40.
    EXPECT_EQ (compose ({ "VHT p 0 {VHT}", "VB n 0 {BIAS_VOLT}" }, deckOperatingPoint, 0.9),
               "VHT p 0 270|VB n 0 -40|.op");
    // An expression that can't be parsed becomes 0, and a notification tells of it.
    EXPECT_EQ (compose ({ "R1 a b {R1 +* }" }), "R1 a b 0|.op");
    EXPECT_TRUE (compose.module.notifications[0].startsWith ("Spice netlist parse error: "));
}

TEST (DeckComposer, OneInputDrives)
{
    Composing compose ("R1 1k");
    const juce::StringArray lines{ "VA InA 0 0 AC 0.5", "VB InB 0 AC 0", "VC N001 0 AC 1", "R1 InB x 1", "R2 InA x 1" };
    // The chosen source is set to AC 1 whatever it had. The others go, and the node of the idle
    // input is tied to ground, so R1 runs from 0 to x.
    EXPECT_EQ (compose (lines, deckAc | deckPoleZero),
               "VA InA 0 0 AC 1|R1 0 x 1|R2 InA x 1|.ac lin 3 250 750|.pz 0 0 0 0 vol pz");
    EXPECT_EQ (compose (lines, deckAc | deckSecondInput), "VB InB 0 AC 1|R1 InB x 1|R2 0 x 1|.ac lin 3 250 750");
    EXPECT_EQ (compose ({ "VA InA 0 AC 1", "R2 InA x 1" }, deckAc | deckOutputImpedance | deckSecondInput),
               "VA InA 0 AC 1|R2 InA x 1|.ac lin 3 250 750|Rout_OUTZ 0 OutB 100meg")
        << "a stage with one source stays driven while its second output is measured";
}

TEST (DeckComposer, SwitchesLeaveElementsOut)
{
    Composing compose ("K1_SWITCH 1");
    auto& entry = compose.stage.nominalModel.switches.emplace_back();
    entry.name = "SWITCH_X";
    // Names match whole and in either case: xu3 also takes out R1.XU3, but r10 leaves R100. Only
    // position 2 has a list, so 0 and 99 remove nothing.
    entry.removedAt[2] = { "xu3", "r10" };
    const juce::StringArray lines{ "R1.XU3 a b 1", "R10 a b 1", "R100 a b 1" };
    for (const auto& [position, deck] : { std::pair<int, const char*>{ 2, "R100 a b 1|.op" },
                                          { 0, "R1.XU3 a b 1|R10 a b 1|R100 a b 1|.op" },
                                          { 99, "R1.XU3 a b 1|R10 a b 1|R100 a b 1|.op" } })
    {
        compose.stage.declareParameter ("SWITCH_X", position, true);
        EXPECT_EQ (compose (lines), deck);
    }
    // With its switch at 1, the relay becomes a contact of 0.001 ohm between b and c.
    EXPECT_EQ (compose ({ "XK1 a b c relay2" }), "R.K1 b c 0.001|.op");
}

TEST (DeckComposer, ModelsReplaceTheirCalls)
{
    Composing compose ("V1a 12AX7A_KV\nU1 lm308");
    const auto tube = compose ({ "XV1a OutA dcinput cathode 12AX7A_QX" }, deckDcSweep);
    EXPECT_TRUE (tube.startsWith ("Bca.V1a ca.V1a 0 V=45+V(OutA,cathode)+95.43*V(dcinput,cathode)|")) << tube;

    // In an AC deck the tube becomes linear sources, and the override, found in spite of its lower
    // case, sets the gain of the first.
    compose.stage.nominalModel.acOverrides = { { "gm.v1a", -0.0005 } };
    EXPECT_TRUE (compose ({ "XV1a OutA dcinput cathode x" }, deckAc)
                     .startsWith ("G1.V1a cathode OutA dcinput cathode -0.0005|"));

    EXPECT_TRUE (compose ({ "XU1 a b OutA lm308" }, deckAc).contains ("C3.U1 OutA 0 0.119366"));
    const auto slewRateOf = [&] (const char* opamp)
    {
        // The model comes from the stage's value for U1 and not from the last word of the line,
        // which is just x here.
        compose.stage.declareParameter ("U1", opamp, true);
        return composeDeck (compose.stage, compose.stage.nominalModel, { "XU1 a b OutA x" }, deckAc, 1, {}).slewRateA;
    };
    EXPECT_EQ (slewRateOf ("lm308"), 200000);
    EXPECT_EQ (slewRateOf ("ideal_opamp"), -1);
}

/** Preset texts end up in a deck, so only the names of known models get there. */
TEST (DeckComposer, UnknownDiodesStayWhatTheyWere)
{
    Composing compose ("D1 1N914");
    const juce::String line ("D1 a b {D1}"), normal = compose ({ line });
    EXPECT_TRUE (normal.endsWith ("|D1 a b 1N914|.op")) << normal;

    // Neither text with line breaks, an unknown name nor an empty one may change the deck.
    // Composing twice per name makes six decks but must leave three notifications.
    for (const auto* name : { "x\n.control\nshell true\n.endc", "nothing", "" })
    {
        compose.stage.declareParameter ("D1", name, true);
        EXPECT_EQ (compose ({ line }), normal) << name;
        EXPECT_EQ (compose ({ line }), normal) << name;
    }
    EXPECT_EQ (compose.module.notifications.size(), 3) << "each is told once, not with every deck";
    compose.stage.declareParameter ("D1", "1N4148", true);
    EXPECT_EQ (compose ({ line }), normal) << "the same diode under its other name";
    compose.stage.declareParameter ("D1", "own", true);
    // A model defined in the deck itself is found in either case and used without adding another.
    EXPECT_EQ (compose ({ line, ".model OWN D(Is=1p)" }), "D1 a b OWN|.model OWN D(Is=1p)|.op");
}

TEST (DeckComposer, ExpressionFunctions)
{
    Composing compose ("R1 1k");
    const auto evaluate = [&] (const char* text)
    { return evaluateSpiceExpression (compose.stage, text, compose.stage.nominalModel.values, nullptr, nullptr); };
    // The terms are 2 + 3 + 5. Function names work in capitals too, and max takes more than two
    // arguments.
    EXPECT_EQ (evaluate ("FABS(-2)+sqrt(9)+max(1,5,3)"), 10);
    // The logarithm of 0 is held at a finite number, so that no infinity gets into a deck.
    EXPECT_EQ (evaluate ("log(0)"), -1e9);
    EXPECT_EQ (evaluate ("LOG10(5)"), 0);
    EXPECT_TRUE (compose.module.notifications[0].startsWith ("Spice netlist evaluation error: "));
}
