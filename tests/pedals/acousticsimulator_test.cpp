/*
 * Measures the guitar bodies twice: first as the bare filter taps that makeAcousticBody returns,
 * then as sound played through the whole pedal. The tap tests need no player and work out the
 * spectrum directly, while the pedal tests go through makeSimulator and compare levels in
 * decibels. A player keeps its state from one playSine to the next, so the order of calls matters:
 * earlier calls let the sound settle, or bring the pedal to a certain moment of a change.
 */
#include "fx/fxtests.h"
#include "pedals/acousticbody.h"
#include "pedals/pedals.h"

// Sums the taps against a rotating unit vector, which gives the response at exactly this frequency
// rather than at the nearest bin of a transform. At 1000 Hz and a rate of 48000 the vector turns
// 7.5 degrees per tap.
static double getLoudness (const AcousticBody::Response& response, double hz, double rate)
{
    std::complex<double> sum = 0;
    for (size_t i = 0; i < response.size(); ++i)
        sum += response[i] * std::polar (1.0, -6.283185307179586 * hz * (double) i / rate);
    return toDecibels (std::abs (sum));
}

static double getLargest (std::span<const double> taps)
{
    double largest = 0;
    for (const double tap : taps)
        largest = std::max (largest, std::abs (tap));
    return largest;
}

TEST (AcousticBody, WoodRingsNearTwoHundredHertz)
{
    for (const double rate : { 44100.0, 48000.0, 96000.0 })
        for (int instrument = 0; instrument < numAcousticBodies; ++instrument)
        {
            SCOPED_TRACE (juce::String (instrument) + " at " + juce::String (rate));
            const auto body = makeAcousticBody (instrument, rate);
            // The search starts from 0 dB, so a response that never rises above that leaves place
            // at 0 and fails the check below.
            double loudest = 0, place = 0;
            for (double hz = 60; hz < 1000; hz += 5)
                if (const double level = getLoudness (body.wooden, hz, rate); level > loudest)
                {
                    loudest = level;
                    place = hz;
                }
            EXPECT_NEAR (place, 205, 35);
            EXPECT_NEAR (loudest - getLoudness (body.wooden, 1000, rate), 12, 4);
            for (const double hz : { 80, 200, 500 })
                EXPECT_NEAR (getLoudness (body.plain, hz, rate), getLoudness (body.plain, 1000, rate), 1);
            double treble = 0;
            for (const double hz : { 8000, 9000, 10000, 11000, 12000 })
                treble += 0.2 * getLoudness (body.plain, hz, rate);
            EXPECT_NEAR (treble - getLoudness (body.plain, 1000, rate), 12, 5);
            // 0.0178 is -35 dB. The last 16 taps must be that far below the peak, so that the
            // response has died away before it ends. It needs at least 16 taps for the span to be
            // valid.
            for (const auto* response : { &body.plain, &body.wooden })
                EXPECT_LT (getLargest (std::span (*response).last (16)), 0.0178 * getLargest (*response));
        }
}

TEST (AcousticBody, FolkGuitarStartsAsMeasured)
{
    constexpr double wooden[] = { 12.4816, 24.4305, 3.71026, -15.1841, 4.59057, 21.158, 10.4254, -2.35221 };
    constexpr double plain[] = { 18.3388, 8.60125, -22.0091, -14.6671, 21.2971, 6.20364, -4.92156, -6.59036 };
    const auto body = makeAcousticBody (0, 44100);
    for (size_t i = 0; i < std::size (wooden); ++i)
    {
        EXPECT_NEAR (body.wooden[i], wooden[i], 0.005);
        EXPECT_NEAR (body.plain[i], plain[i], 0.005);
    }
}

static FxPlayer makeSimulator (double rate, int mode = 0)
{
    FxPlayer player (registerAcousticSimulatorCircuit, "AcousticSimulator_circuit", rate);
    player.set ("iMode", mode);
    return player;
}

TEST (AcousticSimulator, KeepsTheLoudnessAtOneKilohertz)
{
    for (const double rate : { 22050.0, 44100.0, 48000.0, 88200.0, 96000.0, 192000.0 })
        for (int mode = 0; mode < numAcousticBodies; ++mode)
        {
            SCOPED_TRACE (juce::String (mode) + " at " + juce::String (rate));
            auto player = makeSimulator (rate, mode);
            player.playSine (1000, 0.5, 0.1);
            EXPECT_NEAR (toDecibels (measurePeakAt (player.playSine (1000, 0.1, 0.1), 1000, rate) / 0.1), 0, 2);
        }
}

TEST (AcousticSimulator, PlaysTheChosenGuitarFromTheFirstSample)
{
    auto player = makeSimulator (48000, 3);
    const double first = measureRms (player.playSine (330, 0.05, 0.1));
    for (int i = 0; i < 6; ++i)
        EXPECT_NEAR (toDecibels (measureRms (player.playSine (330, 0.05, 0.1)) / first), 0, 2);
}

TEST (AcousticSimulator, BodyChangesTheSoundAndNotTheLoudness)
{
    const auto play = [] (double rate, int mode, double body)
    {
        auto player = makeSimulator (rate, mode);
        player.set ("fBody", body);
        double power = 0; // of a note with the overtones that a pickup gives
        // The peak of 16 / hz falls as the overtones rise, from 0.097 at 165 Hz to 0.008 at 1980
        // Hz. The tones are played one after another and their squares added, so the phases
        // between them play no part.
        for (const double hz : { 165, 330, 495, 660, 990, 1980 })
            power += std::pow (measureRms (getEnd (player.playSine (hz, 0.5, 16 / hz))), 2);
        return 10 * std::log10 (power);
    };
    for (const double rate : { 44100.0, 48000.0, 96000.0 })
        for (int mode = 0; mode < numAcousticBodies; ++mode)
        {
            const double middle = play (rate, mode, 0.5);
            for (const double body : { 0.0, 0.1, 0.25, 0.75, 1.0 })
                EXPECT_NEAR (play (rate, mode, body), middle, 3)
                    << "guitar " << mode << " at " << rate << ", body " << body;
        }
}

TEST (AcousticSimulator, ToneAddsTreble)
{
    for (int mode = 0; mode < numAcousticBodies; ++mode)
    {
        const auto play = [mode] (double tone)
        {
            auto player = makeSimulator (48000, mode);
            player.set ("fTone", tone);
            double decibels = 0;
            for (const double hz : { 6000, 8000, 10000 })
                decibels += toDecibels (measurePeakAt (getEnd (player.playSine (hz, 0.5, 0.1)), hz, 48000)) / 3;
            return decibels;
        };
        EXPECT_GT (play (1), play (0) + 2) << mode;
    }
}

TEST (AcousticSimulator, ChangesItsVoicingInSilence)
{
    auto player = makeSimulator (48000);
    const auto getLevel = [&player] { return toDecibels (measureRms (player.playSine (330, 0.01, 0.1))); };
    player.playSine (330, 1, 0.1);
    const double level = getLevel();

    player.set ("iMode", 3);
    const auto change = player.playSine (330, 0.3, 0.1);
    // Samples 4700 to 4899 lie 98 to 102 ms after the switch, where the old guitar has faded out
    // and the new one has not yet come in.
    EXPECT_LT (measureRms (std::span (change).subspan (4700, 200)), 0.001);
    EXPECT_LT (measureKink (change), 0.001);
    EXPECT_GT (getLevel(), level - 12);

    // Who changes his mind hears the sound come back.
    player.set ("iMode", 0);
    // 50 ms is before the silent moment at 100 ms, so the old guitar is still fading out when the
    // knob returns to it.
    player.playSine (330, 0.05, 0.1);
    player.set ("iMode", 3);
    EXPECT_LT (measureKink (player.playSine (330, 0.2, 0.1)), 0.001);

    // A new rate in the middle of a change ends it.
    player.set ("iMode", 1);
    player.playSine (330, 0.15, 0.1);
    player.prepare (44100);
    // The mode is not set again after prepare, so it must survive the new rate. The fresh player
    // shows how loud guitar 1 is with no change under way.
    auto fresh = makeSimulator (44100, 1);
    const auto expected = fresh.playSine (330, 0.5, 0.1);
    EXPECT_NEAR (measureRms (getEnd (player.playSine (330, 0.5, 0.1))), measureRms (getEnd (expected)), 1e-4);
}
