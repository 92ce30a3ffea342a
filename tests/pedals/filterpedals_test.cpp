/*
 * Measures wahs and other moving filters by the gain they give a settled sine. getGain does nearly
 * all of the work: it plays a second of one frequency and compares the level at the end with the
 * input. Several tests call it repeatedly on one player, and where a pedal follows the input's
 * loudness, the order of soft and loud calls matters. Speed and smoothness of the modulated filter
 * are measured on the wave itself.
 */
#include "fx/fxtests.h"
#include "pedals/pedals.h"

/** In decibels, after everything has settled. */
static double getGain (FxPlayer& player, double hz, double peak)
{
    // The result is relative to the input, so a pedal that treats all levels alike gives the same
    // gain for any peak. A difference between two peaks therefore shows saturation or an envelope
    // at work.
    const auto samples = player.playSine (hz, 1, peak);
    return toDecibels (measurePeakAt (getEnd (samples), hz, player.rate) / peak);
}

TEST (Wahs, ResonateWhereTheTreadleStands)
{
    const struct
    {
        FxPlayer::Register registerTypes;
        const char* type;
        double treadle, hz, gain;
    } cases[] = { { registerVoxWahCircuit, "VoxWah_circuit", 0.5, 530, 11 },
                  { registerVoxWahCircuit, "VoxWah_circuit", 1, 2225, 13 },
                  { registerCrybabyWahCircuit, "CrybabyWah_circuit", 0.5, 1060, 10 },
                  { registerMorleyWahCircuit, "MorleyWah_circuit", 0.5, 1231, 13.7 } };
    for (const auto& [registerTypes, type, treadle, hz, gain] : cases)
        for (const double rate : { 24000.0, 44100.0, 48000.0, 96000.0, 192000.0 })
        {
            SCOPED_TRACE (juce::String (type) + " at " + juce::String (rate));
            FxPlayer player (registerTypes, type, rate);
            player.set ("fPedalWah", treadle);
            // A peak of 0.0001 is quiet enough to show the resonance without saturation. The
            // octaves below and above must lie at least 6 dB lower, and so must the same frequency
            // played at full level.
            const double peak = getGain (player, hz, 0.0001);
            EXPECT_NEAR (peak, gain, 1);
            EXPECT_LT (getGain (player, hz / 2, 0.0001), peak - 6);
            EXPECT_LT (getGain (player, hz * 2, 0.0001), peak - 6);
            EXPECT_LT (getGain (player, hz, 1), peak - 6) << "it saturates";
        }
}

TEST (Wahs, LevelKnobsCountDifferently)
{
    const auto getLevel = [] (FxPlayer::Register registerTypes, const char* type, double knob)
    {
        FxPlayer player (registerTypes, type, 48000);
        return getGain (player.set ("fOutputGain", knob), 440, 0.0001);
    };
    // Taking the difference of two settings cancels the filter's own gain at 440 Hz. This knob
    // counts in decibels, so 12 more is 12 dB more.
    const auto vox = [&] (double knob) { return getLevel (registerVoxWahCircuit, "VoxWah_circuit", knob); };
    EXPECT_NEAR (vox (12) - vox (0), 12, 0.01);
    EXPECT_LT (vox (-250), -300);
    // This knob runs from 0 to 1 and covers 13 dB on the way. A value of -250 must sound like 0
    // instead of muting the pedal.
    const auto morley = [&] (double knob) { return getLevel (registerMorleyWahCircuit, "MorleyWah_circuit", knob); };
    EXPECT_NEAR (morley (1) - morley (0), 13, 0.01);
    EXPECT_NEAR (morley (-250) - morley (0), 0, 0.01);
}

TEST (ModulatedFilter, CutsWhereItIsSet)
{
    struct Case
    {
        int mode;
        double lower, upper; ///< two frequencies an octave apart, and what is between them
        double slope;
    };
    // With the filter at 800 Hz, the falling slopes match chains of equal one-pole low-passes. One
    // pole loses 8.6 dB at 2000 Hz and 14.1 at 4000, so 5.5 dB between them: four poles give -22,
    // three -17 and two -11. Modes 3 and 4 rise instead and are measured below 800 Hz. Mode 9 must
    // act like mode 4.
    for (const double rate : { 24000.0, 44100.0, 48000.0, 96000.0, 192000.0 })
        for (const auto& [mode, lower, upper, slope] : { Case{ 0, 2000, 4000, -22 },
                                                         { 1, 2000, 4000, -17 },
                                                         { 2, 2000, 4000, -11 },
                                                         { 3, 100, 200, 6 },
                                                         { 4, 100, 200, 12 },
                                                         { 9, 100, 200, 12 } })
        {
            SCOPED_TRACE (juce::String (mode) + " at " + juce::String (rate));
            FxPlayer player (registerNimbusModfilterSESPCircuit, "nimbus_modfilter_SESP_circuit", rate);
            player.set ("iMode", mode).set ("fFrequency", 800);
            EXPECT_NEAR (getGain (player, upper, 0.01) - getGain (player, lower, 0.01), slope, 1.5);
            // Two poles lose 3 dB each at their corner, so -6 dB shows that the corner is where
            // the knob says.
            if (mode == 2)
            {
                EXPECT_NEAR (getGain (player, 800, 0.01), -6, 1.2);
            }
        }
}

TEST (ModulatedFilter, SwingsInTime)
{
    FxPlayer player (registerNimbusModfilterSESPCircuit, "nimbus_modfilter_SESP_circuit", 48000);
    player.set ("fFrequency", 500).set ("fLFODepth", 0.5).set ("fLFORate", 3);
    const auto getSpeed = [&]
    {
        const auto samples = player.playSine (1000, 8, 0.1);
        std::vector<float> levels;
        // Blocks of 480 samples are 10 ms, or ten whole periods of 1000 Hz, so the sine itself
        // leaves no ripple in the levels. What remains is a curve with 100 values per second,
        // hence the rate of 100 below.
        for (size_t i = 0; i < samples.size(); i += 480)
            levels.push_back ((float) measureRms (std::span (samples).subspan (i, 480)));
        // The mean goes away so that the swing around it can be measured like a tone.
        const double mean = std::accumulate (levels.begin(), levels.end(), 0.0) / (double) levels.size();
        for (auto& level : levels)
            level -= (float) mean;
        return measurePitch (levels, 100, 0.3, 12);
    };
    EXPECT_NEAR (getSpeed(), 3, 0.05);
    // 90 beats per minute are 1.5 per second, one swing per beat.
    player.set ("iSync", 1).set ("fTempo", 90);
    EXPECT_NEAR (getSpeed(), 1.5, 0.05);
    player.set ("fLFORate", 4);
    EXPECT_NEAR (getSpeed(), 4, 0.05) << "the knob that was moved last";
    // Moving the sync choice hands control back to the tempo. When sync is then switched off, the
    // 4 Hz set earlier must return, so the pedal has to remember it.
    player.set ("iSyncIndex", 0);
    EXPECT_NEAR (getSpeed(), 10, 0.05);
    player.set ("iSync", 0);
    EXPECT_NEAR (getSpeed(), 4, 0.05);
}

TEST (ModulatedFilter, FadesFromOneOutputToTheNext)
{
    FxPlayer player (registerNimbusModfilterSESPCircuit, "nimbus_modfilter_SESP_circuit", 48000);
    player.set ("fFrequency", 500).playSine (220, 1);
    for (const int mode : { 4, 0, 3, 2 })
    {
        // The second choice comes after 0.1 seconds, while the first fade may still run. The 1.2
        // seconds after it let both finish before the next round. All of these lengths hold whole
        // periods of 220 Hz, so the input has no steps.
        player.set ("iMode", mode);
        EXPECT_LT (measureKink (player.playSine (220, 0.1)), 0.0006) << mode;
        player.set ("iMode", 1); // waits
        EXPECT_LT (measureKink (player.playSine (220, 1.2)), 0.0006) << mode;
    }
}

TEST (AutoWah, OpensWhenYouDigIn)
{
    FxPlayer player (registerNimbusAutowahSESPCircuit, "nimbus_autowah_SESP_circuit", 48000);
    // Soft has to come before firm, so that it is measured before the envelope has been driven up.
    // The second of silence further down lets the filter close again.
    const double soft = getGain (player, 1500, 0.001), firm = getGain (player, 1500, 0.02);
    EXPECT_LT (soft, -15);
    EXPECT_GT (firm, soft + 15);
    player.play (std::vector<float> (48000));
    EXPECT_NEAR (getGain (player, 1500, 0.001), soft, 0.5);
}

TEST (EnvelopeFilter, JumpsUpWhenYouDigInAndFallsBack)
{
    for (const double rate : { 24000.0, 48000.0, 96000.0 })
    {
        SCOPED_TRACE (rate);
        FxPlayer player (registerDODEnvFilterCircuit, "DODEnvFilter_circuit", rate);
        const double soft = getGain (player, 5000, 0.001), loud = getGain (player, 5000, 0.3);
        EXPECT_LT (soft, -20);
        EXPECT_GT (loud, soft + 20);
        // No silence is needed before this: by the end of the soft second the filter must have
        // fallen back.
        EXPECT_NEAR (getGain (player, 5000, 0.001), soft, 1);
        EXPECT_GT (getGain (player.set ("fSensitivity", 1), 5000, 0.01),
                   getGain (player.set ("fSensitivity", 0), 5000, 0.01) + 6);
    }
}
