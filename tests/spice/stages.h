#pragma once

#include "spice/spicecircuit.h"

/** Stages that the tests build on, as their sheets describe them. */
namespace testStages
{
inline stageDefinition triodeStage()
{
    const juce::String supply ("VHT VPP 0 {VHT}\nR3 cathode 0 {R3}\nR4 VPP OutA {R4}\n"),
        tube ("XV1a OutA dcinput cathode 12AX7A_QX\n");
    const juce::String grid ("R1 N001 0 {R1}\nR2 dcinput N001 {R2}\n"), source ("R5 N001 InA {META_OUTZ_RInA}\n");

    stageDefinition stage;
    stage.acNetlist =
        "* Circuit name: triode\nVA InA 0 0 AC 1 0\n" + supply + grid + "C21 cathode 0 {C21}\n" + source + tube;
    stage.opNetlist = "* Circuit name: triode\nVA InA 0 0 AC 1 0\n" + supply + grid + source + tube;
    stage.dcNetlist = "* Circuit name: triode\n" + supply + tube + "VDCINPUT dcinput 0 0\n.dc VDCINPUT 0 1 0.1\n";
    stage.values = { { "VHT", 300 },
                     { "R3", 1000 },
                     { "R4", 110000 },
                     { "R1", 1e6 },
                     { "R2", 10000 },
                     { "C21", 6.8e-07 },
                     { "META_OUTZ_RInA", 1000 },
                     { "<gm.v1a>", 0, "{-fabs(dIR4/(dVdcinput-dVcathode))}" },
                     { "<VPPInZ>", 0, "{VVPP/IR4}" },
                     { "V1a", 0, "12AX7A_QX" } };
    stage.hasInA = stage.hasOutA = true;
    stage.kind = tubeStage;
    stage.inputPorts = { "InA", "VPP" };
    stage.outputPorts = { "OutA" };
    return stage;
}
} // namespace testStages

/** A netlist circuit outside any module, prepared as a module would do it. */
template <typename T>
struct testCircuit : spicecircuit<T>
{
    explicit testCircuit (const stageDefinition& definition, double rate = 48000) : spicecircuit<T> ({ "test" })
    {
        static_cast<stageDefinition&> (this->nominalModel) = definition;
        this->finishDefinition();
        this->declareParameters();
        this->sampleRate = rate;
        prepare();
    }

    void initModel() override {}

    void prepare()
    {
        this->prepareStage1();
        this->prepareStage2();
        this->prepareStage3();
        this->applyParameters();
        this->initFromParameters();
    }

    /** Feeds a sine in from a source without resistance and returns the lowest and highest output of its second half.
     */
    std::pair<double, double> playSine (double amplitude, double hz = 1000, int samples = 24000)
    {
        samplePair input;
        this->getInputPin (0).source = &input;
        samplePair supply{ 1, 1 };
        if (const int pin = this->supplyInputIndex(); pin >= 0)
            this->getInputPin (pin).source = &supply;
        const auto routine = this->getProcessRoutine (true);
        double low = 0, high = 0;
        for (int i = 0; i < samples; ++i)
        {
            input.set (amplitude * std::sin (juce::MathConstants<double>::twoPi * hz * i / this->sampleRate));
            routine();
            const double y = this->getOutputPin (0).sample.left;
            if (i > samples / 2)
            {
                low = std::min (low, y);
                high = std::max (high, y);
            }
        }
        return { low, high };
    }
};
