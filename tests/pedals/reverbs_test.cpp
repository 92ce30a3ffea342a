/*
 * Plays clicks, noise and sines through reverb, shimmer and delay pedals and measures decay,
 * level, pitch and first arrival. Many tests turn fMix to 1, so that only the effect is measured,
 * or to 0, where the output must equal the input bit by bit. State lives in an FxPlayer: a new one
 * starts without old echoes, while repeated calls on the same one go on from the sound before.
 * Tests at several rates state their limits in seconds, decibels or ratios, so the same limits
 * hold at each rate.
 */
#include "fx/fxtests.h"
#include "pedals/pedals.h"

namespace
{
constexpr double rate = 44100;

constexpr auto nimbus = "nimbusReverbSESP_circuit";
constexpr auto eleven = "reverb11SESP_circuit";
constexpr auto shimmer = "shimmerSESP_circuit";

// A single 1 followed by zeros; 0.5 seconds at 44100 are 22050 samples. The length must come to at
// least one sample, since the first is written without a check.
std::vector<float> makeClick (double seconds, double sampleRate = rate)
{
    std::vector<float> click ((size_t) (seconds * sampleRate));
    click[0] = 1;
    return click;
}

/** The time in which a sound would lose 60 dB, from how it loses the second 20. */
double measureDecay (const std::vector<float>& samples, double sampleRate)
{
    // Summing backwards gives the energy still to come at each sample. It never rises, so the
    // first place below a level is also where it stays below.
    std::vector<double> left (samples.size());
    double sum = 0;
    for (size_t i = samples.size(); i-- > 0;)
        left[i] = sum += (double) samples[i] * samples[i];
    const auto findLevel = [&] (double decibels)
    {
        return std::find_if (left.begin(), left.end(),
                             [&] (double energy) { return energy < sum * std::pow (10, 0.1 * decibels); });
    };
    // Falling from -20 to -40 dB is a third of 60 dB, hence the 3: passing them at 0.7 and 1.4 s
    // gives 2.1 s. Silence never falls below either level, so both searches end at the same place
    // and give 0.
    return 3 * (double) (findLevel (-40) - findLevel (-20)) / sampleRate;
}
} // namespace

TEST (EchoesAndReverbs, AreWiresWithoutTheEffect)
{
    const std::pair<FxPlayer::Register, const char*> pedals[] = {
        { registerNimbusReverbSESPCircuit, nimbus },
        { registerReverb11SESPCircuit, eleven },
        { registerShimmerSESPCircuit, shimmer },
        { registerDynDelaySESPCircuit, "DynDelaySESP_circuit" },
        { registerNimbusDelaySESPCircuit, "NimbusDelaySESP_circuit" },
    };
    const auto noise = makeNoise (20000), other = makeNoise (20001);
    for (const auto& [registerTypes, type] : pedals)
    {
        FxPlayer player (registerTypes, type, rate);
        player.set ("fMix", 0);
        EXPECT_EQ (player.play (noise), noise) << type;
        // The second noise is one sample longer and is cut here, so that both sides have the same
        // length.
        const auto stereo = player.play (noise, std::span (other).first (noise.size()));
        EXPECT_EQ (stereo.left, noise) << type;
        EXPECT_TRUE (std::equal (stereo.right.begin(), stereo.right.end(), other.begin())) << type;
    }
}

TEST (ReverbPedals, LeaveARoomWithoutAClick)
{
    const std::pair<FxPlayer::Register, const char*> pedals[] = { { registerNimbusReverbSESPCircuit, nimbus },
                                                                  { registerReverb11SESPCircuit, eleven } };
    for (const auto& [registerTypes, type] : pedals)
    {
        FxPlayer player (registerTypes, type, rate);
        player.set ("fMix", 1).set ("iMode", 4);
        player.playSine (220, 2);
        // The settled note sets the yardstick, and the change of room right after it may be at
        // most three times as sharp.
        const double calm = measureKink (player.playSine (220, 1));
        EXPECT_LT (measureKink (player.set ("iMode", 2).playSine (220, 1)), 3 * calm) << type;

        player.set ("iMode", 3);
        // This is 0.1 s of silence. By its end the output must be exactly 0, so not even a faint
        // tail of the former room may remain.
        const auto silence = player.play (std::vector<float> (4410));
        EXPECT_EQ (measureRms (getEnd (silence, 0.7)), 0) << type << ": the old room is gone";
    }
}

TEST (NimbusReverb, HasAnyRoomBeyondTheEighthAsItsFirst)
{
    // A new player for each mode keeps the tail of one room out of the comparison with the next.
    const auto play = [] (int mode)
    { return FxPlayer (registerNimbusReverbSESPCircuit, nimbus, rate).set ("iMode", mode).play (makeClick (0.5)); };
    const auto first = play (0);
    EXPECT_EQ (play (8), first);
    EXPECT_EQ (play (-1), first);
    for (int mode = 1; mode < 8; ++mode)
        EXPECT_NE (play (mode), first);
}

TEST (NimbusReverb, DiesAwayAsItsTimeSaysAtEveryRate)
{
    for (const double sampleRate : { 22050.0, 48000.0, 96000.0 })
        for (const auto& [time, seconds] : { std::pair (0.5, 2.2), { 0.8, 6.8 } })
        {
            FxPlayer player (registerNimbusReverbSESPCircuit, nimbus, sampleRate);
            player.set ("fMix", 1).set ("fTime", time);
            const auto click = makeClick (10, sampleRate);
            // Both sides get the same click, which makes their levels comparable: they may differ
            // by 1.5 dB.
            const auto out = player.play (click, click);
            EXPECT_NEAR (measureDecay (out.left, sampleRate), seconds, 0.12 * seconds) << sampleRate;
            EXPECT_NEAR (toDecibels (measureRms (out.left) / measureRms (out.right)), 0, 1.5);
        }
}

TEST (ElevenReverb, HalvesAndDoublesTheDecayOfARoomAtEveryRate)
{
    for (const double sampleRate : { 24000.0, 44100.0, 96000.0 })
    {
        // The decay at the middle of the knob is checked in seconds, the ends only against that
        // middle. With 1.7 s there, the ends should come near 0.85 and 3.4 s.
        const auto getDecay = [&] (double knob)
        {
            FxPlayer player (registerReverb11SESPCircuit, eleven, sampleRate);
            player.set ("fMix", 1).set ("iMode", 13).set ("fDecay", knob);
            return measureDecay (player.play (makeClick (8, sampleRate)), sampleRate);
        };
        EXPECT_NEAR (getDecay (0.5), 1.7, 0.2) << sampleRate;
        EXPECT_NEAR (getDecay (0) / getDecay (0.5), 0.5, 0.08) << sampleRate;
        EXPECT_NEAR (getDecay (1) / getDecay (0.5), 2, 0.15) << sampleRate;
    }
}

TEST (ElevenReverb, ReflectsWhenTheRoomDoes)
{
    FxPlayer player (registerReverb11SESPCircuit, eleven, rate);
    player.set ("fMix", 1).set ("iMode", 24).set ("fPreDelay", 100);
    const auto click = makeClick (0.3);
    const auto out = player.play (click, click);
    // Seconds until the first sample beyond 0.001. If none gets there the result is the whole
    // length, 0.3 s, which fails both checks.
    const auto getFirst = [] (const std::vector<float>& samples)
    {
        return (double) (std::find_if (samples.begin(), samples.end(), [] (float x) { return std::abs (x) > 1e-3f; }) -
                         samples.begin()) /
               rate;
    };
    // The pre-delay of 100 ms comes first, then the reflection scaled by 0.8: 0.1 + 0.0044 =
    // 0.1044 s, about sample 4604, with 22 samples to spare either way.
    EXPECT_NEAR (getFirst (out.left), 0.1 + 0.8 * 0.0055, 0.0005);
    EXPECT_NEAR (getFirst (out.right), 0.1 + 0.8 * 0.0146, 0.0005);
}

TEST (ElevenReverb, NamesItsRoom)
{
    FxPlayer player (registerReverb11SESPCircuit, eleven, rate);
    const auto getName = [&] { return player.getCircuit().getParameterRaw ("iReverbList").toString(); };
    EXPECT_EQ (getName(), "Studio");
    // 25 and -1 lie outside the list and fall back to the name of mode 0, whereas 272 gives
    // Cathedral.
    for (const auto& [mode, name] : { std::pair (0, "Echo Room Short"),
                                      { 13, "Concert Hall" },
                                      { 24, "Early Reflection 2" },
                                      { 25, "Echo Room Short" },
                                      { -1, "Echo Room Short" },
                                      { 256 + 16, "Cathedral" } })
    {
        player.set ("iMode", mode);
        EXPECT_EQ (getName(), name);
    }
}

TEST (Shimmer, RaisesANoteByItsInterval)
{
    // For 440 Hz the ratios mean 110, 220, 880 and 1760 Hz, all within the searched 50 to 2500 Hz.
    // Interval 7 must act like 3.
    for (const auto& [interval, ratio] : { std::pair (0, 0.25), { 1, 0.5 }, { 2, 2.0 }, { 3, 4.0 }, { 7, 4.0 } })
    {
        FxPlayer player (registerShimmerSESPCircuit, shimmer, rate);
        player.set ("fMix", 1).set ("iInterval", interval).set ("fTone", 0.2).set ("fHighCut", 16000);
        // The first three seconds are dropped, so that the pitch is taken from a settled sound.
        player.playSine (440, 3, 0.2);
        const auto out = player.playSine (440, 2, 0.2);
        EXPECT_NEAR (getCents (measurePitch (out, rate, 50, 2500), 440 * ratio), 0, 25) << interval;
    }
}

TEST (Shimmer, LetsANoteBeginAlone)
{
    FxPlayer player (registerShimmerSESPCircuit, shimmer, rate);
    player.set ("fMix", 1).set ("fDelay", 0).playSine (440, 0.5, 0);
    const auto out = player.playSine (440, 1, 0.2);
    // The first 4410 samples must stay a hundred times below what the end has to reach, so the
    // raised voice comes in after the note and not with it.
    EXPECT_LT (measureRms (std::span (out).first ((size_t) (0.1 * rate))), 1e-4);
    EXPECT_GT (measureRms (getEnd (out)), 0.01);
}

TEST (Shimmer, FillsBothSidesAsWideAsItsKnobSays)
{
    FxPlayer player (registerShimmerSESPCircuit, shimmer, rate);
    player.set ("fMix", 1);
    const auto noise = makeNoise (88200);
    player.play (noise);
    // Level of left minus right relative to the right side. Equal sides give 0, and unrelated
    // sides of equal level give about 1.41, so more than 1 means wide.
    const auto getDifference = [&]
    {
        auto out = player.play (noise, noise);
        for (size_t i = 0; i < noise.size(); ++i)
            out.left[i] -= out.right[i];
        return measureRms (getEnd (out.left)) / measureRms (getEnd (out.right));
    };
    EXPECT_GT (getDifference(), 1);
    player.set ("fWidth", 0);
    // This result is thrown away: its two seconds let the sound made at the old width fade before
    // the sides are compared.
    getDifference();
    EXPECT_LT (getDifference(), 1e-4);
}
