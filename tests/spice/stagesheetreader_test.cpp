/*
 * Checks how the text of a stage sheet becomes a definition with its three netlists, its switches
 * and its values. One sheet, gate, uses nearly every kind of line, and the tests read it whole or
 * with a piece replaced or cut off. The last test takes the number reader by itself. A change to
 * gate therefore reaches the expected netlists, the expected values and the replacements in the
 * test of errors.
 */
#include "spice/stagesheetreader.h"

#include <gtest/gtest.h>

namespace
{
// Upper and lower case are mixed on purpose in the part names, because the reader has to keep them
// as written. The two comment lines, one with a star and one with a semicolon, must not show up in
// any netlist.
const char* const gate = R"(
* a comment
description  A gate.
keywords     noise gate
category     Misc
category     Dynamics
date         150101
kind         diodeNoiseGate
inputs       InA DirectInB
outputs      OutA
alias        cathode OutB
control      POSITION_RPOT InB
options      dcmonotonic
announces    outz

[switch SWITCH_BRIGHT]
default 1
0 C1 xu2
2 r1

[values]
C1     47n
RPOT   1Meg  taper 7
D1     1N914
<gm>   {VVPP/IR4}

[circuit]
VA InA 0 0 AC 1
V2 v45 0 4.5
; another comment
c1 OutA InA {C1}
VHT VPP 0 {VHT}

[dc sweep]
R1 dcinput OutA 1
VDCINPUT InA 0 0
)";
}

TEST (StageSheet, HoldsEverythingThatADefinitionNeeds)
{
    StageSheet sheet;
    const auto result = readStageSheet ("some_gate", gate, sheet);
    ASSERT_TRUE (result.wasOk()) << result.getErrorMessage();
    EXPECT_EQ (sheet.typeName, "some_gate");
    // Repeated category lines add up, joined by a line break, instead of the last one winning.
    EXPECT_EQ (sheet.categories, "Misc\nDynamics");
    EXPECT_EQ (sheet.dateCode, "150101");

    const auto& stage = sheet.definition;
    EXPECT_EQ (stage.kind, diodeNoiseGate);
    // The netlist for AC repeats the circuit section line by line under a title made from the
    // sheet's name.
    EXPECT_EQ (stage.acNetlist, "* Circuit name: some_gate\nVA InA 0 0 AC 1\nV2 v45 0 4.5\nc1 OutA InA {C1}\n"
                                "VHT VPP 0 {VHT}\n");
    // For the operating point the capacitor c1 is gone, as no direct current flows through it,
    // while the sources stay.
    EXPECT_EQ (stage.opNetlist, "* Circuit name: some_gate\nVA InA 0 0 AC 1\nV2 v45 0 4.5\nVHT VPP 0 {VHT}\n");
    // The sweep section has its own parts, and the reader adds the .dc command that steps VDCINPUT
    // from 0 to 1 by 0.1.
    EXPECT_EQ (stage.dcNetlist, "* Circuit name: some_gate\nR1 dcinput OutA 1\nVDCINPUT InA 0 0\n"
                                ".dc VDCINPUT 0 1 0.1\n");
    EXPECT_TRUE (stage.hasInA && stage.hasOutA && stage.announceOutzOnChange && stage.nonlinear);
    EXPECT_TRUE (stage.hasOutB) << "by its other name";
    // DirectInB and the control line's InB both leave hasInB false, so neither may be mistaken for
    // an input named InB.
    EXPECT_FALSE (stage.hasInB || stage.hasOutC || stage.kernelOptionA);
    EXPECT_TRUE (stage.kernelOptionB);

    ASSERT_EQ (stage.pathsByParameter.size(), 1u);
    EXPECT_EQ (stage.pathsByParameter[0], std::pair (juce::String ("POSITION_RPOT"), juce::String ("InB")));

    ASSERT_EQ (stage.switches.size(), 1u);
    EXPECT_EQ (stage.switches[0].name, "SWITCH_BRIGHT");
    EXPECT_EQ (stage.switches[0].defaultPosition, 1);
    // Index 0 holds the parts taken out at position 0. Position 1, the default, has no line in the
    // sheet and so removes nothing.
    EXPECT_EQ (stage.switches[0].removedAt[0], juce::StringArray ("C1", "xu2"));
    EXPECT_EQ (stage.switches[0].removedAt[2], juce::StringArray ("r1"));

    ASSERT_EQ (stage.values.size(), 4u);
    // A plain number is converted, 47n to 4.7e-8, whereas a model name such as 1N914 and an
    // expression in braces are kept as text.
    EXPECT_EQ (stage.values[0].value, 4.7e-8);
    EXPECT_EQ (stage.values[1].taper, 7);
    EXPECT_EQ (stage.values[2].text, "1N914");
    EXPECT_EQ (stage.values[3].text, "{VVPP/IR4}");
}

// Without a sweep section the DC netlist is derived from the circuit. VA and V2, whose voltages
// are plain numbers, drop out, while VHT stays because its value is an expression. A source at
// dcinput and the sweep command are then added.
TEST (StageSheet, WithoutASweepLeavesOutTheFixedSources)
{
    const auto linear = juce::String (gate)
                            .replace ("diodeNoiseGate", "linearNetwork")
                            .upToFirstOccurrenceOf ("[dc sweep]", false, false);
    StageSheet sheet;
    ASSERT_TRUE (readStageSheet ("x", linear, sheet).wasOk());
    EXPECT_EQ (sheet.definition.dcNetlist, "* Circuit name: x\nc1 OutA InA {C1}\nVHT VPP 0 {VHT}\n"
                                           "VDCINPUT dcinput 0 0\n.dc VDCINPUT 0 1 0.1\n");
}

TEST (StageSheet, TellsWhatItCannotRead)
{
    StageSheet sheet;
    // Each pair spoils one thing: an unknown kind, an unknown section, a missing circuit, a switch
    // position out of range, an unknown key and a part without a value. The message must name the
    // sheet.
    for (const auto& [right, wrong] :
         std::initializer_list<std::pair<const char*, const char*>>{ { "diodeNoiseGate", "diodeNoiseGates" },
                                                                     { "[dc sweep]", "[dc]" },
                                                                     { "[circuit]", "[operating point]" },
                                                                     { "2 r1", "4 r1" },
                                                                     { "keywords", "keyword" },
                                                                     { "47n", "" } })
    {
        const auto result = readStageSheet ("x", juce::String (gate).replace (right, wrong), sheet);
        EXPECT_TRUE (result.failed()) << wrong;
        EXPECT_TRUE (result.getErrorMessage().startsWith ("Stage sheet x: "));
    }
}

// The comparisons are exact, so the reader has to return the very double that the compiler makes
// of the literal. Multiplying 22 by 1e-9 could end one bit beside 2.2e-8.
TEST (StageSheet, NumbersKeepTheirLastDigit)
{
    const auto read = [] (const char* text)
    {
        double value = -1;
        return readSpiceNumber (text, value) ? value : -1;
    };
    EXPECT_EQ (read ("22n"), 2.2e-8);
    EXPECT_EQ (read ("5.1p"), 5.1e-12);
    EXPECT_EQ (read ("2.2Meg"), 2.2e6);
    EXPECT_EQ (read ("10m"), 0.01);
    EXPECT_EQ (read ("-45"), -45);
    // Here -1 stands for a refusal. 2N4125 and 1N914 begin like 2 nano and 1 nano, yet the
    // characters that follow make them names.
    for (const auto* text : { "", "k", "2N4125", "1N914", "ideal_opamp", "{3}" })
        EXPECT_EQ (read (text), -1) << text;
}
