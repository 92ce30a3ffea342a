/*
 * Checks that pedals listed by their register functions take the middle of a stereo input and send
 * the same result to both sides. A fresh player for each run hears a note with its opposite, plain
 * silence, or the note on both sides, and the outputs are compared sample by sample. To cover
 * another pedal, its register function is added to the list.
 */
#include "fx/fxtests.h"
#include "pedals/pedals.h"

TEST (MonoPedals, PlayTheMiddleOnBothSides)
{
    constexpr FxPlayer::Register pedals[] = { registerDOD250SESPCircuit,
                                              registerBossSD1Circuit,
                                              registerBossDS1Circuit,
                                              registerKlonCentaurCircuit,
                                              registerOctaviaSESPCircuit,
                                              registerDarkDistSESPCircuit,
                                              registerMXRDistPlusCircuit,
                                              registerWhiteBoostCircuit,
                                              registerDcDistortionCircuit,
                                              registerTriFuzzCircuit,
                                              registerRoundFuzzCircuit,
                                              registerFulltoneOCDCircuit,
                                              registerFulltoneOCDV2Circuit,
                                              registerAcousticSimulatorCircuit,
                                              registerMorleyWahCircuit,
                                              registerVoxWahCircuit,
                                              registerCrybabyWahCircuit,
                                              registerNimbusModfilterSESPCircuit,
                                              registerNimbusAutowahSESPCircuit,
                                              registerDODEnvFilterCircuit,
                                              registerRossCompCircuit,
                                              registerParaEQSESPCircuit,
                                              registerGateCircuit,
                                              registerAutoSwellCircuit,
                                              registerVolumeCircuit,
                                              registerBassEQCircuit,
                                              registerGraphicEQCircuit,
                                              registerHarmonyCircuit,
                                              registerOctavesUpCircuit,
                                              registerOctavesCircuit,
                                              registerSmartHarmSESPCircuit };
    std::vector<float> note (9600), same (9600), opposite (9600);
    for (size_t i = 0; i < note.size(); ++i)
    {
        // At 48000 Hz a step of 0.03 is a tone of about 229 Hz.
        note[i] = 0.3f * (float) std::sin (0.03 * (double) i);
        opposite[i] = -note[i];
    }
    for (const auto registerTypes : pedals)
    {
        circuitTypeRegistry registry;
        registerTypes (registry);
        // The name comes from the first entry, so a function that registers several types is
        // tested with that one alone.
        const auto type = registry.getEntries().front().typeName;
        const auto play = [&] (const auto& left, const auto& right)
        { return FxPlayer (registerTypes, type, 48000).play (left, right); };

        // Sample and negated sample add up to exactly zero, so the middle of the first pair is
        // silent. It is compared with what the pedal makes of silence, not with zeros, which
        // allows for an output of its own as long as it repeats exactly.
        const auto cancelled = play (note, opposite), silence = play (same, same), sounding = play (note, note);
        EXPECT_EQ (cancelled.left, silence.left) << type;
        EXPECT_EQ (sounding.left, sounding.right) << type;
        // A pedal that plays nothing would pass both comparisons above.
        EXPECT_GT (measureRms (sounding.left), 0.001) << type;
    }
}
