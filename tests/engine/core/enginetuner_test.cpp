/*
 * Synthesises string sounds and checks which note the tuner reads from them. A tuner is prepared
 * with a sample rate, made active and then fed with runTuner(), after which its note, cents, lock
 * or frequency can be read. It keeps what it has heard between calls, so some tests take a new one
 * for each sound and others play several sounds into the same one on purpose.
 */
#include "common/smallrandom.h"
#include "engine/core/enginetuner.h"

#include <gtest/gtest.h>

namespace
{
struct Instrument
{
    const char* name;
    double fundamental; ///< how much the pickup and what follows it leave of each string's own note
    double stiffness;   ///< how sharp the harmonics are
    double hum;         ///< of the mains, against the string
};

// Adds twelve decaying harmonics and three steady hum tones to one and a half seconds of sound.
std::vector<float> playString (const Instrument& instrument, double hz, double rate)
{
    std::vector<float> sound ((size_t) (1.5 * rate));
    const auto add = [&] (double tone, double level, double decay)
    {
        const double turn = juce::MathConstants<double>::twoPi * tone;
        for (size_t i = 0; i < sound.size(); ++i)
        {
            const double time = (double) i / rate;
            // The pitch also serves as the starting phase, so the partials don't all start at zero
            // together.
            sound[i] += (float) (0.1 * level * std::exp (-decay * time) * std::sin (turn * time + tone));
        }
    };
    // Divided by (1 + stiffness), so the first partial stays exactly at hz while the higher ones
    // go sharp. With a stiffness of 0.0005 the twelfth is about 3.5 % too high, some 60 cents.
    // Higher partials start weaker and fade sooner.
    for (int i = 1; i <= 12; ++i)
        add (hz * i * std::sqrt ((1 + instrument.stiffness * i * i) / (1 + instrument.stiffness)),
             i == 1 ? instrument.fundamental : 1.0 / i, 0.3 + 0.1 * i);
    // 50, 150 and 250 Hz with no decay. A hum of 0 adds silence.
    for (const int i : { 1, 3, 5 })
        add (50.0 * i, instrument.hum / i, 0);
    return sound;
}
} // namespace

TEST (Tuner, HearsEveryStringAtEverySampleRate)
{
    const std::pair<const char*, double> strings[] = { { "B 0", 30.87 },  { "E 1", 41.20 }, { "A 1", 55.00 },
                                                       { "D 2", 73.42 },  { "E 2", 82.41 }, { "A 2", 110.00 },
                                                       { "G 3", 196.00 }, { "E 4", 329.63 } };
    for (const auto& instrument : { Instrument{ "plain", 1.0, 0.00005, 0.0 },
                                    { "weak fundamental", 0.03, 0.0001, 0.0 },
                                    { "no fundamental", 0.0, 0.0001, 0.0 },
                                    { "stiff", 0.5, 0.0005, 0.0 },
                                    { "with hum", 1.0, 0.00005, 0.01 } })
        for (const double rate : { 44100.0, 96000.0, 192000.0 })
            for (const auto& [note, hz] : strings)
            {
                EngineTuner tuner;
                tuner.prepare (rate);
                tuner.setActive (true);
                const auto sound = playString (instrument, hz, rate);
                // Feeds whole blocks of 100 samples and leaves out a shorter rest: 66150 samples
                // at 44.1 kHz make 661 blocks, with 50 left over.
                for (size_t start = 0; start + 100 <= sound.size(); start += 100)
                    tuner.runTuner (sound.data() + start, nullptr, 100);
                EXPECT_EQ (tuner.getNoteName(), note) << instrument.name << " at " << rate;
                EXPECT_NEAR (tuner.getCents(), 0.0, 5.0) << note << ", " << instrument.name << " at " << rate;
                EXPECT_GT (tuner.getLock(), 0.7) << note << ", " << instrument.name << " at " << rate;
            }
}

TEST (Tuner, HearsAStringWhileTheOneBeforeRingsOn)
{
    const std::pair<const char*, double> strings[] = { { "E 2", 82.41 },  { "A 2", 110.00 }, { "D 3", 146.83 },
                                                       { "G 3", 196.00 }, { "B 3", 246.94 }, { "E 4", 329.63 } };
    const Instrument guitar{ "guitar", 1.0, 0.00005, 0.0 };
    for (const auto& [note, hz] : strings)
        for (const auto& [before, ringing] : strings)
        {
            auto sound = playString (guitar, hz, 48000.0);
            // The other string sounds at a quarter of the level, about 12 dB below. Where both are
            // the same, the note is played alone.
            if (hz != ringing)
                juce::FloatVectorOperations::addWithMultiply (
                    sound.data(), playString (guitar, ringing, 48000.0).data(), 0.25f, (int) sound.size());
            EngineTuner tuner;
            tuner.prepare (48000.0);
            tuner.setActive (true);
            tuner.runTuner (sound.data(), nullptr, (int) sound.size());
            EXPECT_EQ (tuner.getNoteName(), note) << "after " << before;
        }
}

// The same tuner hears all three sounds, because what it remembers of one must not decide the
// next. In the weak 110 Hz string the second partial, at 220 Hz, is about 17 times as strong as
// the fundamental, and 220 Hz is the very note that follows.
TEST (Tuner, HearsAStringWhoseNoteWasAnOvertoneOfTheOneBefore)
{
    EngineTuner tuner;
    tuner.prepare (48000.0);
    tuner.setActive (true);
    const auto play = [&] (double fundamental, double hz)
    {
        const auto sound = playString ({ "guitar", fundamental, 0.00005, 0.0 }, hz, 48000.0);
        tuner.runTuner (sound.data(), nullptr, (int) sound.size());
        return tuner.getNoteName();
    };
    EXPECT_EQ (play (0.03, 110.0), "A 2");
    EXPECT_EQ (play (1.0, 220.0), "A 3");
    EXPECT_EQ (play (0.03, 110.0), "A 2");
}

TEST (Tuner, FollowsAStringIntoTune)
{
    EngineTuner tuner;
    tuner.prepare (48000.0);
    tuner.setActive (true);
    std::vector<float> sound (480);
    SmallRandom random;
    // Two seconds of faint noise, to which the tuner must not assign a note.
    for (int i = 0; i < 200; ++i)
    {
        for (auto& x : sound)
            x = 1e-4f * (float) (random.next() * 2.0 / SmallRandom::largest - 1.0);
        tuner.runTuner (sound.data(), nullptr, (int) sound.size());
        EXPECT_EQ (tuner.getNoteName(), "...") << "nobody has played yet";
    }

    // The phase runs on from block to block, so the gliding pitch makes no clicks.
    double turn = 0.0;
    for (int i = 0; i < 800; ++i)
    {
        // Rises by 0.6 Hz a second and reaches 82.41 at i = 735, about 95 cents above the start,
        // then stays.
        const double hz = std::min (78.0 + 0.006 * i, 82.41); // so far that its filter has to move
        for (auto& x : sound)
        {
            turn += juce::MathConstants<double>::twoPi * hz / 48000.0;
            x = (float) (0.1 * std::sin (turn) + 0.05 * std::sin (2.0 * turn));
        }
        tuner.runTuner (sound.data(), nullptr, (int) sound.size());
        // The first second is left for the tuner to settle. From then on 5 cents are about 0.23
        // Hz, so during the rise it may lag by some 0.4 s at most.
        if (i > 100)
        {
            EXPECT_NEAR (1200.0 * std::log2 (tuner.getFrequency() / hz), 0.0, 5.0) << hz;
        }
    }
}
