#include "engine/circuit/circuitregistry.h"
#include "models/stagefamilies.h"

#include <gtest/gtest.h>

#include <cmath>

namespace
{
/** A supply and a power stage, wired as in an amplifier and prepared in the order in which a module holds them. */
struct PowerSection
{
    std::unique_ptr<II_circuit> supply, stage;
    samplePair load, silence;

    PowerSection (const juce::String& supplyType, const juce::String& stageType, bool supplyFirst, bool isDouble = true)
    {
        static const bool registered = []
        {
            registerPowerStageCircuits (circuitTypeRegistry::getInstance());
            registerPowerSupplyCircuits (circuitTypeRegistry::getInstance());
            return true;
        }();
        juce::ignoreUnused (registered);

        const auto create = isDouble ? createCircuitDouble : createCircuitFloat;
        supply = create ({ supplyType });
        stage = create ({ stageType });
        for (const auto& [output, input] : { std::pair{ "VHT", "HT" }, { "VHT2", "HT2" } })
        {
            stage->setPinNetName (input, output);
            stage->connectInput (supply->getOutputPin (supply->findOutputPin (output)), output);
        }
        supply->getInputPin (0).source = &load;

        std::vector<II_circuit*> circuits{ supply.get(), stage.get() };
        if (!supplyFirst)
            std::swap (circuits[0], circuits[1]);
        const auto run = [&] (int phase, auto step)
        {
            for (auto* circuit : circuits)
                circuit->preparePhase = phase;
            for (auto* circuit : circuits)
                step (*circuit);
        };
        run (1, [] (auto& c) { c.prepareStage1(); });
        run (2, [] (auto& c) { c.prepareStage2(); });
        run (3, [] (auto& c) { c.prepareStage3(); });
        run (4,
             [] (auto& c)
             {
                 c.sampleRate = 48000;
                 c.applyParameters();
             });
        run (4, [] (auto& c) { c.initFromParameters(); });
    }

    double getVoltage (int output) const { return supply->getOutputProperty (output, "V"); }
    double getDrop() const { return supply->getOutputProperty (0, "Vdrop"); }

    void play (float drain, int samples)
    {
        load.set (drain);
        const auto routine = supply->getProcessRoutine (true);
        for (int i = 0; i < samples; ++i)
            routine();
    }
};
} // namespace

TEST (PowerSupply, KnowsItsVoltagesAndHowFarItSags)
{
    const PowerSection anyOne ("powersupply_tq47", "standard_powerstage_tq47", true); // registers the types
    const auto supply = createCircuitDouble ({ "powersupply_tq47" });
    const double nominal[] = { 507.57, 495.37, 453.87, 319.63, 290.57 };
    for (int i = 0; i < 5; ++i)
        EXPECT_NEAR (double (supply->getOutputProperty (i, "V")), nominal[i], 0.01) << i;

    const struct
    {
        const char *supply, *stage;
        double drop;
    } pairs[] = { { "powersupply_dustline", "standard_powerstage_dustline", 0.9302 },
                  { "powersupply_tq47", "standard_powerstage_tq47", 0.9804 },
                  { "powersupply_f", "standard_powerstage_f", 0.880 } };
    for (const auto& pair : pairs)
        for (const bool supplyFirst : { true, false })
        {
            const PowerSection section (pair.supply, pair.stage, supplyFirst);
            EXPECT_NEAR (section.getDrop(), pair.drop, 0.0005) << pair.supply;
        }
}

TEST (PowerSupply, SagsUnderLoadAndRecovers)
{
    for (const bool supplyFirst : { true, false })
        for (const bool isDouble : { true, false })
        {
            PowerSection section ("powersupply_f", "standard_powerstage_f", supplyFirst, isDouble);
            const auto& plates = section.supply->getOutputPin (0).sample;
            const auto& preamp = section.supply->getOutputPin (2).sample;
            const double rest = section.getVoltage (0);
            EXPECT_NEAR (plates.left, rest, 0.01);
            EXPECT_FLOAT_EQ (plates.right, 1);

            section.play (0, 4800);
            EXPECT_NEAR (plates.left, rest, 0.1) << "nothing draws from it";

            section.play (1e4f, 96000);
            EXPECT_LT (plates.left, rest * (section.getDrop() + 0.01));
            EXPECT_LT (plates.right, 0.1f) << "the stages play their sagged curves";
            EXPECT_LT (preamp.right, 0.5f) << "the preamplifier follows";

            float lowest = 1e9f, highest = 0;
            for (int i = 0; i < 800; ++i)
            {
                section.play (1e4f, 1);
                lowest = std::min (lowest, plates.left);
                highest = std::max (highest, plates.left);
            }
            EXPECT_GT (highest - lowest, 1) << "the mains is heard in a loaded supply";

            section.play (0, 480000);
            EXPECT_GT (plates.right, 0.8f);
        }
}

TEST (PowerSupply, CostsNothingWhenItCannotSag)
{
    const PowerSection stiff ("powersupply_tq47", "standard_powerstage_tq47", true);
    EXPECT_EQ (stiff.supply->getProcessRoutine (true).object, nullptr);

    const PowerSection soft ("powersupply_f", "standard_powerstage_f", true);
    EXPECT_NE (soft.supply->getProcessRoutine (true).object, nullptr);
    soft.supply->saggy = false;
    EXPECT_EQ (soft.supply->getProcessRoutine (true).object, nullptr);
    EXPECT_EQ (soft.getDrop(), 1.0);
}
