/*
 * Turns netlist sheets into running circuits for the stage tests and measures what they put out.
 * addStage reads a sheet, registers it under a name of its own and adds a circuit of that name to
 * the module. After all stages are added and connected, prepareStages has to run, since playSine
 * takes the routine and the sample rate from a prepared stage. The two sheets at the end are ready
 * inputs for it, and a test may append further sections to them.
 */
#pragma once

#include "circuit/preparation.h"
#include "circuit/testmodule.h"
#include "spice/spicecircuit.h"
#include "spice/stagesheetreader.h"

#include <gtest/gtest.h>

/** Supplies a stage with 300 V that sag by a known ratio. */
template <typename T>
struct TestSupply : standard_digital<T>
{
    explicit TestSupply (const CircuitSetup& setup) : standard_digital<T> (setup) { this->nameOutputs ({ "VHT" }); }

    juce::var getOutputProperty (int, const juce::String& property) override
    {
        /* Until a test sets drop it is a void var, so "Vdrop" then answers just like an unknown
           property. */
        return property == "V" ? juce::var (300.0) : property == "Vdrop" ? drop : juce::var();
    }
    void initFromParameters() override {}
    void processMono() {}
    void processStereo() {}

    juce::var drop;
};

/** A module of netlist circuits, written as sheets. */
struct StageModule : TestModule
{
    template <typename T = double>
    spicecircuit<T>& addStage (const juce::String& sheetText)
    {
        StageSheet sheet;
        /* The size of the registry makes the name, so a sheet added after "stage4" was registered
           doesn't reuse that name. */
        const auto name = "stage" + juce::String (stageSheets::all().size());
        const auto read = readStageSheet (name, sheetText, sheet);
        EXPECT_TRUE (read.wasOk()) << read.getErrorMessage();
        sheet.typeName = name;
        stageSheets::add (sheet);
        return add<spicecircuit<T>> (name);
    }

    void prepareStages (double rate = 48000)
    {
        prepareInPhases (circuits);
        prepareAll (rate);
    }
};

/** Feeds a sine to the first input, from a source without resistance, and returns the lowest and the highest output of
    the second half. The supply holds its voltage unless another weight is given. */
template <typename T>
std::pair<double, double> playSine (spicecircuit<T>& stage, double amplitude, double hz = 1000, float supplyWeight = 1)
{
    constexpr int samples = 24000;
    SamplePair input, supply{ supplyWeight, supplyWeight };
    stage.getInputPin (0).source = &input;
    /* A negative index means that the stage has no supply input, and then supplyWeight has no
       effect. */
    if (const int pin = stage.supplyInputIndex(); pin >= 0)
        stage.getInputPin (pin).source = &supply;

    const auto routine = stage.getProcessRoutine (true);
    double low = 0, high = 0;
    for (int i = 0; i < samples; ++i)
    {
        input.set (amplitude * std::sin (juce::MathConstants<double>::twoPi * hz * i / stage.sampleRate));
        routine();
        const double y = stage.getOutputPin (0).sample.left;
        /* The first half second of sound at 48 kHz is 24000 samples, of which the first 12001 pass
           unmeasured while the capacitors settle. */
        if (i > samples / 2)
        {
            /* Both bounds start at 0, so an output that stays between 2 and 5 is returned as 0 and
               5. */
            low = std::min (low, y);
            high = std::max (high, y);
        }
    }
    return { low, high };
}

inline const juce::String triodeSheet = R"(
kind     tubeStage
inputs   InA VPP
outputs  OutA
[values]
VHT      300
R3       1k
R4       110k
R1       1Meg
R2       10k
C21      680n
META_OUTZ_RInA 1k
<gm.v1a>  {-fabs(dIR4/(dVdcinput-dVcathode))}
<VPPInZ>  {VVPP/IR4}
V1a      12AX7A_QX
[circuit]
VA InA 0 0 AC 1 0
VHT VPP 0 {VHT}
R3 cathode 0 {R3}
R4 VPP OutA {R4}
R1 N001 0 {R1}
R2 dcinput N001 {R2}
C21 cathode 0 {C21}
R5 N001 InA {META_OUTZ_RInA}
XV1a OutA dcinput cathode 12AX7A_QX
[dc sweep]
VHT VPP 0 {VHT}
R3 cathode 0 {R3}
R4 VPP OutA {R4}
XV1a OutA dcinput cathode 12AX7A_QX
)";

/** A volume pot behind a coupling capacitor. */
inline const juce::String volumeSheet = R"(
kind     linearNetwork
inputs   InA
outputs  OutA
[values]
C1       100n
RPOT     500k  taper 1
POSITION_RPOT 0.5
META_OUTZ_RInA 1k
[circuit]
VA InA 0 0 AC 1 0
R5 N001 InA {META_OUTZ_RInA}
C1 N002 N001 {C1}
R1.XU1 0 OutA {RPOT*POSITION_RPOT+1}
R2.XU1 N002 OutA {RPOT*(1-POSITION_RPOT)+1}
)";
