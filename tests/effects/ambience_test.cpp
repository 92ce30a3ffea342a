/*
 * Plays impulses, tones and constant levels through two effect circuits wired up for the test. The
 * reverb is judged by when its echoes arrive and how they fade, the exciter by peak and polarity.
 */
#include "circuit/wiredcircuit.h"
#include "effects/ambience/ambiencereverb.h"
#include "effects/ambience/exciter.h"

TEST (AmbienceReverb, AddsARoomWhenItIsOn)
{
    Wired<reverb_ambience_a> room;
    EXPECT_EQ (room.stereo (0.5f, 0.25f).right, 0.25f);
    room.set ("bEnable", 1);

    const auto playImpulse = [&] (bool stereo)
    {
        std::vector<float> tail;
        for (int i = 0; i < 48000; ++i)
        {
            room.input (0) = { i == 0 ? 1.0f : 0.0f, 0 };
            (stereo ? room.circuit.stereoRoutine : room.circuit.monoRoutine)();
            tail.push_back (std::abs (room.output().left));
        }
        return tail;
    };
    const auto loudest = [] (const std::vector<float>& tail, int fromMs, int toMs)
    { return *std::max_element (tail.begin() + fromMs * 48, tail.begin() + toMs * 48); };

    // The room is not cleared between the mono and the stereo run, so what is left of the first
    // after a second counts in the quiet gap of the next.
    for (const bool stereo : { false, true })
    {
        const auto tail = playImpulse (stereo);
        EXPECT_NEAR (tail[0], 1, 1e-3) << "the dry signal";
        EXPECT_LT (loudest (tail, 1, 40), 1e-5) << "the short loops come first";
        EXPECT_GT (loudest (tail, 42, 200), 1e-4);
        EXPECT_LT (loudest (tail, 800, 1000), 0.1 * loudest (tail, 42, 200));
    }

    // The lowest float stands for no reverb at all. 1024 samples pass to let the amount get there
    // before the tail is required to be exactly 0.
    room.set ("fAmountDB", -3.4028234663852886e38);
    for (int i = 0; i < 1024; ++i)
        room.stereo (0, 0);
    EXPECT_EQ (loudest (playImpulse (true), 1, 1000), 0);
}

TEST (AmbienceReverb, ReflectsWithinItsSize)
{
    // The last reflection passes the short loop once: what comes later has gone round again and is softer.
    const auto firstSound = [] (double ms)
    {
        Wired<reverb_ambience_a, double> room ({ { "fSizeMS", ms }, { "bEnable", 1 } });
        int i = 0;
        for (room.stereo (1, 1); std::abs (room.stereo (0, 0).left) < 1e-3f; ++i)
            if (i > 48000)
                break;
        // i counts the samples after the impulse until the first echo; 48 of them are a
        // millisecond.
        return i / 48.0;
    };
    EXPECT_LT (firstSound (20), 60);
    EXPECT_GT (firstSound (0), 355) << "a room without size answers once, after the length of its line";
}

TEST (Exciter, TurnsThePhaseAndKeepsTheLevel)
{
    Wired<exciter_circuit> exciter ({}, 44100);
    for (const double hz : { 100, 1000, 3000 })
        EXPECT_NEAR (exciter.peakAt (hz, 0.5), 0.5, 0.08) << hz;
    // A constant level is a note of 0 Hz.
    for (int i = 0; i < 10000; ++i)
        exciter.stereo (0.5f, -0.25f);
    EXPECT_LT (exciter.output().left, -0.4) << "the lowest notes are inverted";
    EXPECT_FLOAT_EQ (exciter.output().right, -0.5f * exciter.output().left);
}
