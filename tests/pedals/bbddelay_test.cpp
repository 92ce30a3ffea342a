/*
 * Feeds clicks, tones and silence to the bucket brigade delay and checks when its echoes come and
 * how loud they are. Some stretches are played only to move the pedal on, and the stretch after
 * them is measured.
 */
#include "fx/fxtests.h"
#include "pedals/pedals.h"

static constexpr auto bucketBrigade = registerBbdDelaySESPCircuit;
static constexpr auto type = "bbdDelaySESP_circuit";

TEST (BucketBrigade, EchoesInItsTimeThoughTheClockSwings)
{
    FxPlayer player (bucketBrigade, type, 48000);
    player.set ("fMix", 1).set ("fDelay", 400).set ("fFeedback", 0).set ("fLFODepth", 1).set ("fLFOSpeed", 0.5);
    double sum = 0;
    int earliest = 0, latest = 0;
    constexpr int clicks = 40;
    for (int i = 0; i < clicks; ++i)
    {
        std::vector<float> click (48000);
        click[0] = 0.5f;
        const auto out = player.play (click);
        const auto loudest = std::max_element (out.begin(), out.end(), [] (float a, float b) { return a * a < b * b; });
        // 400 ms at 48000 Hz are 19200 samples; a negative number means that the echo came early.
        const int late = (int) (loudest - out.begin()) - 19200;
        earliest = std::min (earliest, late);
        latest = std::max (latest, late);
        sum += late;
    }
    EXPECT_NEAR (sum / clicks, 12, 30) << "the filters take 12 samples; the clock may not creep away";
    EXPECT_LT (earliest, -400);
    EXPECT_GT (latest, 400);
    EXPECT_LT (latest - earliest, 1300);
}

TEST (BucketBrigade, ArrivesAtItsNewTimeWithoutAClick)
{
    FxPlayer player (bucketBrigade, type, 48000);
    player.set ("fMix", 1).set ("fDelay", 380).set ("fFeedback", 0);
    player.playSine (220, 2, 0.1);
    player.set ("fDelay", 500).playSine (220, 0.36, 0.1);
    // The 0.36 s before this are not measured, as the pedal is still on its way to the new time.
    // The steady tone played afterwards sets the limit for how sharp a bend may be.
    const auto arriving = player.playSine (220, 0.3, 0.1);
    EXPECT_LT (measureKink (arriving), 1.2 * measureKink (player.playSine (220, 0.3, 0.1)));
}

TEST (BucketBrigade, FollowsTheTempo)
{
    FxPlayer player (bucketBrigade, type, 48000);
    player.set ("fMix", 1).set ("iSync", 1).set ("fTempo", 150).set ("iSyncIndex", 7);
    player.playSine (500, 0.05, 0.1);
    const auto out = player.play (std::vector<float> (24000));
    // The tone lasts 2400 samples and out begins at its end, so an echo after 9600 samples fills
    // 7200 to 9600 of out. The first window ends before it, the second lies inside.
    const std::span all (out);
    EXPECT_LT (toDecibels (measureRms (all.subspan (0, 7000))), -100);
    EXPECT_NEAR (toDecibels (measureRms (all.subspan (7500, 1800))), -19, 3) << "an eighth at 150 is 200 ms";
}

TEST (BucketBrigade, HissesOnlyWhenAskedTo)
{
    FxPlayer player (bucketBrigade, type, 48000);
    const std::vector<float> silence (96000);
    EXPECT_LT (toDecibels (measureRms (getEnd (player.play (silence)))), -120);
    player.set ("iHiss", 1);
    EXPECT_NEAR (toDecibels (measureRms (getEnd (player.play (silence)))), -103, 5);
}

TEST (BucketBrigade, NeverRunsAway)
{
    FxPlayer player (bucketBrigade, type, 48000);
    player.set ("fMix", 1).set ("fDelay", 32).set ("fFeedback", 1).set ("fInGain", 1);
    player.playSine (500, 0.5, 1);
    // At 32 ms, 40 s hold 1250 rounds through the feedback, enough for a loop with a gain above 1
    // to show itself.
    const auto out = player.play (std::vector<float> (48000 * 40));
    EXPECT_LT (*std::max_element (out.begin(), out.end()), 4);
}
