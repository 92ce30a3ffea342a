/*
 * Checks the spring reverb from its impulse and its tail: when and how strongly the first echo
 * arrives on each side, how fast the sound dies, that the dry mix is exact, and that its level
 * hardly depends on the sample rate. Apart from the dry check, the mix is fully wet, so the input
 * doesn't hide the springs.
 */
#include "fx/fxtests.h"
#include "pedals/pedals.h"

TEST (SpringReverb, EchoesAsTheSpringsAreLong)
{
    FxPlayer player (registerSpringReverbSESPCircuit, "springReverbSESP_circuit", 44100);
    player.set ("fDryWet", 1).set ("fWidth", 2);
    std::vector<float> click (88200);
    // The click comes after one second of silence, and times are counted from there. 1268 samples
    // are about 28.8 ms and 1639 about 37.2 ms.
    click[44100] = 1;
    const auto [left, right] = player.play (click, click);

    const auto findFirst = [] (const std::vector<float>& samples)
    {
        return std::find_if (samples.begin() + 44100, samples.end(), [] (float x) { return std::abs (x) > 1e-6f; }) -
               samples.begin() - 44100;
    };
    EXPECT_EQ (findFirst (left), 1268);
    EXPECT_NEAR (left[44100 + 1268], 0.02282, 2e-5);
    EXPECT_EQ (findFirst (right), 1639);
    EXPECT_NEAR (right[44100 + 1639], 0.02241, 2e-5);
}

TEST (SpringReverb, DiesAwayInItsTime)
{
    for (const auto& [decay, seconds] : { std::pair (0.0, 1.0), { 0.5, 3.2 } })
    {
        FxPlayer player (registerSpringReverbSESPCircuit, "springReverbSESP_circuit", 48000);
        player.set ("fDryWet", 1).set ("fDecay", decay).set ("fDampingFreq", 20000).set ("iDiffusion", 1);
        player.playSine (700, 0.5);
        const auto tail = player.play (std::vector<float> ((size_t) (48000 * seconds)));
        const auto levelAt = [&, all = std::span (tail)] (double place)
        { return toDecibels (measureRms (all.subspan ((size_t) (place * (double) tail.size()), 4800))); };
        // The two places are half the tail apart, so 30 dB between them means 60 dB over its full
        // length. For the tail of 3.2 s that is 30 dB in 1.6 s.
        EXPECT_NEAR (levelAt (0.1) - levelAt (0.6), 30, 6);
    }
}

TEST (SpringReverb, MixIsDryAtZero)
{
    FxPlayer player (registerSpringReverbSESPCircuit, "springReverbSESP_circuit", 48000);
    player.set ("fDryWet", 0);
    const std::vector<float> step (1000, 0.3f);
    EXPECT_EQ (player.play (step).back(), 0.3f);
}

TEST (SpringReverb, SoundsTheSameAtEveryRate)
{
    const auto play = [] (double rate, double hz)
    {
        FxPlayer player (registerSpringReverbSESPCircuit, "springReverbSESP_circuit", rate);
        player.set ("fDryWet", 1).set ("iDiffusion", 1).set ("fDecay", 0);
        double power = 0; // of some notes, since each meets other echoes
        // Squared levels are summed, so the result is a power and takes 10 times the logarithm,
        // not 20.
        for (const double detune : { 0.9, 0.95, 1.0, 1.05, 1.1 })
            power += std::pow (measureRms (getEnd (player.playSine (detune * hz, 1, 0.1))), 2);
        return 10 * std::log10 (power);
    };
    for (const double hz : { 250.0, 1000.0, 4000.0 })
        for (const double rate : { 96000.0, 192000.0 })
            EXPECT_NEAR (play (rate, hz), play (48000, hz), 2) << hz << " Hz at " << rate;
}
