/*
 * Tests whole stages from their text sheets to their sound. A module builds stages, connects them
 * and prepares them, which runs the simulator and fits filters and curves; playSine then returns
 * the lowest and highest output. To turn a knob later, a test first stores the value with
 * declareParameter and then calls parameterChanged, which recalculates the stage. The count of
 * simulator runs is shared by the process, so tests compare it with an earlier reading.
 */
#include "spice/simulator/simulatorentry.h"
#include "stages.h"

#include <locale>

TEST (Stage, TriodeAmplifiesAndClips)
{
    StageModule module;
    auto& stage = module.addStage (triodeSheet);
    module.prepareStages();
    EXPECT_NEAR (findOperatingPointValue (stage.nominalModel.opResults, "OutA"), 168.86, 0.1);
    EXPECT_NEAR (double (stage.getInputProperty (1, "InZ")), 251600, 300);

    const auto [softLow, softHigh] = playSine (stage, 0.001);
    // A gain of 59.8 for a signal too small to bend the curve, hence the same size on both sides.
    EXPECT_NEAR (softHigh, 0.0598, 0.0003);
    EXPECT_NEAR (softLow, -0.0598, 0.0003);
    EXPECT_LT (stage.nominalModel.pathFits[size_t (TransferPath::InA_OutA)].stagingBlock.gain, 0) << "a triode inverts";

    const auto [loudLow, loudHigh] = playSine (stage, 20);
    // The output swings around the plate's rest at 168.86 V. Upwards 131 V remain to a supply of
    // 300 V, and downwards the tube saturates about 3 V above zero.
    EXPECT_NEAR (loudLow, -166, 1);
    EXPECT_NEAR (loudHigh, 131, 1);
}

TEST (Stage, HostsMayWriteNumbersWithAComma)
{
    struct Comma : std::numpunct<char>
    {
        char do_decimal_point() const override { return ','; }
    };
    // The locale takes over the facet and deletes it. The old one is put back right after the
    // preparation, as this setting is global and would reach the other tests.
    const auto old = std::locale::global (std::locale (std::locale(), new Comma));
    StageModule module;
    auto& stage = module.addStage (triodeSheet);
    module.prepareStages();
    std::locale::global (old);
    EXPECT_NEAR (playSine (stage, 0.001).second, 0.0598, 0.0003);
}

TEST (Stage, UnchangedDecksDontRunAgain)
{
    StageModule module;
    module.addStage<float> (triodeSheet);
    module.prepareStages();
    const int runs = getSpiceRunCount();
    module.prepareStages();
    EXPECT_EQ (getSpiceRunCount(), runs);

    module.prepareStages (96000);
    EXPECT_EQ (getSpiceRunCount(), runs) << "a new rate needs new filters, from what is known already";

    // A separate module, so the results must be known beyond the one that asked for them first.
    StageModule another;
    another.addStage<float> (triodeSheet);
    another.prepareStages();
    EXPECT_EQ (getSpiceRunCount(), runs) << "the same amplifier in the next preset";
}

TEST (Stage, SaggingSupplyClipsEarlier)
{
    StageModule module;
    auto& supply = module.add<TestSupply<double>>();
    auto& stage = module.addStage (triodeSheet);
    module.connect (supply, "VHT", stage, "VPP");
    // A drop of 2 percent is too little to be worth the second set of curves; 20 percent is
    // enough.
    supply.drop = 0.98;
    module.prepareStages();
    EXPECT_FALSE (stage.sagActive);

    supply.drop = 0.8;
    module.prepareStages();
    ASSERT_TRUE (stage.sagActive);
    // The last argument is the supply level while playing: 1 is the full supply and 0 the sagged
    // one. The clipping limits must shrink with the supply to about 0.8.
    const auto full = playSine (stage, 20, 1000, 1), sagged = playSine (stage, 20, 1000, 0);
    EXPECT_NEAR (full.second, 131, 1);
    EXPECT_NEAR (sagged.second / full.second, 0.8, 0.05);
    EXPECT_NEAR (sagged.first / full.first, 0.8, 0.05);
}

TEST (Stage, MovedPotTakesEffect)
{
    StageModule module;
    auto& pot = module.addStage (volumeSheet);
    auto& next = module.addStage (triodeSheet);
    module.connect (pot, "OutA", next, "InA");
    module.prepareStages();
    EXPECT_NEAR (playSine (pot, 1).second, 0.5, 0.01);
    EXPECT_NEAR (double (pot.getOutputProperty (0, "OUTZ")), 127500, 500);
    const auto loadedBy = next.nominalModel.acDeckHashA;

    pot.declareParameter ("POSITION_RPOT", 0.1, true);
    // Only the pot is told about the change. The stage behind it must notice by itself that its
    // source has a new impedance, which its changed deck hash proves.
    pot.parameterChanged ("POSITION_RPOT", 0.1);
    EXPECT_NEAR (playSine (pot, 1).second, 0.1, 0.005);
    EXPECT_NE (next.nominalModel.acDeckHashA, loadedBy) << "the next stage follows its source's impedance";
    EXPECT_TRUE (pot.acceptsParameter ("RPOT"));
    EXPECT_FALSE (pot.acceptsParameter ("R9"));
}

TEST (Stage, WhatOnlyAShutVolumeHearsRestsUntilItOpens)
{
    StageModule module;
    auto &before = module.addStage (triodeSheet), &pot = module.addStage (volumeSheet);
    module.connect (before, "OutA", pot, "InA");
    pot.declareParameter ("POSITION_RPOT", 0.0, true);
    module.prepareStages();
    const auto findHeard = [&]
    {
        std::vector<II_circuit*> heard;
        // Cleared before each walk, so that the second answer doesn't depend on the first.
        before.orderMark = false;
        pot.collectUpstreamCircuits (heard);
        return heard;
    };
    EXPECT_TRUE (findHeard().empty());
    pot.declareParameter ("POSITION_RPOT", 0.1, true);
    pot.parameterChanged ("POSITION_RPOT", 0.1);
    EXPECT_EQ (findHeard(), std::vector<II_circuit*>{ &before });
}

TEST (Stage, FeedbackLoopHasAnImpedance)
{
    StageModule module;
    auto &a = module.addStage (volumeSheet), &b = module.addStage (volumeSheet);
    module.connect (a, "OutA", b, "InA");
    module.connect (b, "OutA", a, "InA");
    module.prepareStages();
    // Each stage's impedance depends on the other's, so the calculation has to stop somewhere; the
    // wide tolerance allows for where it does.
    EXPECT_NEAR (double (a.getOutputProperty (0, "outz")), 150000, 30000);
}

TEST (Stage, SwitchedOffInputIsSilent)
{
    StageModule module;
    auto& stage = module.addStage (volumeSheet + "[switch SWITCH_ON]\ndefault 1\n0 C1\n");
    module.prepareStages();
    EXPECT_NEAR (playSine (stage, 1).second, 0.5, 0.01);

    stage.declareParameter ("SWITCH_ON", 0, true);
    stage.parameterChanged ("SWITCH_ON", 0);
    // Exactly zero and not merely quiet, since the switch takes C1 out of the signal's way.
    EXPECT_EQ (playSine (stage, 1).second, 0);
}

TEST (Stage, FailedAnalysisKeepsTheSoundAndIsToldOnce)
{
    StageModule module;
    auto& stage = module.addStage (volumeSheet);
    module.prepareStages();
    const auto hash = stage.nominalModel.acDeckHashA;
    // Spoils the deck itself, so each recalculation from here on fails.
    stage.nominalModel.acLines.add ("C9 OutA 0 nonsense");

    const int runs = getSpiceRunCount();
    stage.parameterChanged ("POSITION_RPOT", 0.5);
    stage.parameterChanged ("POSITION_RPOT", 0.5);
    // A failure isn't remembered as an answer: both changes run the simulator again, though the
    // user is told once. The old hash and the old sound stay.
    EXPECT_EQ (getSpiceRunCount(), runs + 2);
    EXPECT_EQ (module.notifications.size(), 1);
    EXPECT_EQ (stage.nominalModel.acDeckHashA, hash);
    EXPECT_NEAR (playSine (stage, 1).second, 0.5, 0.01);
}

/** A resistance so small that the simulator never finds the voltages of the stage. */
TEST (Stage, PlaysWithItsStandardPartsWhenItsOwnTakeTooLong)
{
    StageModule module;
    auto& stage = module.addStage (R"(
kind     linearNetwork
inputs   InA
outputs  OutA
[values]
fSize    1
POSITION_RPOT 0.5
[circuit]
VA InA 0 0 AC 1 0
R1 N001 InA 10k
C1 N001 OutA 2n
G2 N001 OutA N001 OutA {0.001/fSize}
R3 OutA 0 {200000*POSITION_RPOT}
)");
    // Makes G2 0.001 / 1e-21 = 1e18 siemens, the conductance that never ends in the simulator's
    // own test.
    stage.declareParameter ("fSize", 1e-21, true);
    stage.declareParameter ("POSITION_RPOT", 0.25, true);
    module.prepareStages();
    EXPECT_EQ (module.notifications.size(), 1);
    EXPECT_EQ (double (stage.getParameter ("fSize")), 1) << "what is shown is what is heard";
    // With the standard fSize the signal passes 10k and 1k into 200000 * 0.25 = 50k, which gives
    // 50 / 61 = 0.82. Had the knob gone back to its standard 0.5 as well, it would be 100 / 111 =
    // 0.90.
    EXPECT_NEAR (playSine (stage, 1, 100).second, 50 / 61.0, 0.01) << "the knob stays where it is";

    // The second failure meets a stage that already plays, so it has to keep its filters, and the
    // user is told again.
    stage.declareParameter ("fSize", 1e-21, true);
    module.prepareStages();
    EXPECT_EQ (module.notifications.size(), 2);
    EXPECT_NEAR (playSine (stage, 1, 100).second, 50 / 61.0, 0.01) << "a stage that has a sound keeps it";
}

TEST (Stage, SpeakerInteractionScalesTheSpeakerFilters)
{
    StageModule module;
    auto& stage = module.addStage ("kind powerStage\ninputs InA HT\noutputs OutA\n[circuit]\nVA InA 0 0 AC 1\nR1 InA "
                                   "OutA 1\n[dc sweep]\nR1 InA OutA 1\n");
    // Set by hand because this test never prepares the module, and the speaker filters need a
    // rate.
    stage.sampleRate = 48000;
    stage.parameterChanged ("SpeakerImpedanceGen2", "t=eq f=100 q=1 db=6,t=hs f=2000 db=3,t=lp f=9000");
    EXPECT_TRUE (stage.speakerFiltersActive);
    EXPECT_EQ (stage.speakerFilters[1][0].gainDb, 6);

    stage.declareParameter ("fSpeakerInteraction", 0.5, true);
    stage.parameterChanged ("fSpeakerInteraction", 0.5);
    EXPECT_TRUE (stage.speakerFiltersActive);
    // The interaction scales the gain in decibels, so half of it turns 6 dB into 3 dB.
    EXPECT_EQ (stage.speakerFilters[1][0].gainDb, 3);
    EXPECT_EQ (double (stage.getOutputProperty (0, "outz")), 8);
}
