// Pedals as they arrive, and what their knobs do over the whole of their way.

#include "content/listener.h"

#include <numeric>

/** What the control of a face makes of a position between 0 and 1. */
static double findValue (const juce::String& module, const juce::String& control, double position)
{
    // The control has to be on the pedal face, since the part found there is dereferenced at once.
    const jSimpleArchive archive (dataFolder.getChildFile ("modules/" + module + ".sa").getFullPathName());
    const auto face = archive.loadXml ("gui_pedal.xml");
    return findValue (*face->getChildByAttribute ("MapName", control), position);
}

/** A player who steps on a drive wants to hear what it does, not how loud it is. */
TEST (Pedals, DrivesArriveAboutAsLoudAsTheGuitar)
{
    const auto guitar = playPhrase (rate), bass = playBassLine (rate);
    for (const auto& file : dataFolder.getChildFile ("modules").findChildFiles (juce::File::findFiles, false, "*.sa"))
    {
        const auto name = file.getFileNameWithoutExtension();
        const auto meta = jSimpleArchive (file.getFullPathName()).loadXml ("meta.xml");
        if (meta->getStringAttribute ("kind") != "Drive" || name == "Chalk Line") // which is a boost
            continue;
        // Undertow is judged by the guitar at full strength and the bass at half; the others hear
        // the same guitar at both strengths.
        const auto& second = name == "Undertow" ? bass : guitar; // which a guitarist will try, too
        double louder = 0;
        for (const auto& [played, strength] : { std::pair (&guitar, 1.0f), { &second, 0.5f } })
        {
            auto sound = *played;
            for (auto& sample : sound)
                sample *= strength;
            // Measured after scaling, so the softer take counts by what the pedal adds, not by
            // being 6 dB down itself. Gains of 5 and 2 dB average to 3.5; from 0.5 to 5.5 is
            // accepted.
            const double before = measureLoudness (sound, rate);
            // A new player for each take, so that nothing of the first rings on in the second.
            Player player (RenderOptions::Source::module, name, rate);
            louder += (measureLoudness (player.play (std::move (sound)), rate) - before) / 2;
        }
        EXPECT_NEAR (louder, 3, 2.5) << name;
    }
}

/** Which would thump in the loudspeakers whenever the pedal is switched. */
TEST (Pedals, PutOutNoSteadyVoltage)
{
    for (const auto* name : { "Upstairs", "Tollgate", "Worry Bead", "Cold Sweat", "Singing Wall" })
    {
        Player player (RenderOptions::Source::module, name, rate, { { "LEVEL", 1 } });
        const auto out = player.play (playSine (440, 2, rate, 0.1));
        // The last second holds 440 whole periods of the sine, which add up to nothing, so the
        // mean shows just the steady part. The second before it leaves time to settle.
        const auto rest = std::span (out).last ((size_t) rate);
        EXPECT_LT (std::abs (std::accumulate (rest.begin(), rest.end(), 0.0)) / rate, 0.01 * measurePeak (rest))
            << name;
    }
}

// One player per knob goes from the start to the middle and the end with the same input. Either
// direction counts, but each half has to change the tone by more than 1.5 dB.
TEST (Pedals, BothHalvesOfAKnobAreHeard)
{
    const struct
    {
        const char *module, *control;
        double hz, peak;
    } knobs[] = {
        { "Coal Hole", "DRIVE", 200, 0.001 },   { "Tollgate", "DRIVE", 200, 0.01 },
        { "River Stone", "DRIVE", 200, 0.01 },  { "Kid Glove", "DRIVE", 200, 0.01 },
        { "Ridgeford", "TONE", 5000, 0.001 },   { "Nettle", "TONE", 5000, 0.001 },
        { "Warden", "TREBLE", 5000, 0.001 },    { "Keyhole", "FREQUENCY", 850, 0.1 },
        { "Noise Gate", "DEPTH", 200, 0.0001 },
    };
    for (const auto& [module, control, hz, peak] : knobs)
    {
        Player player (RenderOptions::Source::module, module, rate);
        // The position goes through the range and taper of the face, so 0.5 is the middle of the
        // turn, not of the value. The first half of the sine is left out by measure(), and the
        // change of the knob with it.
        const auto listen = [&] (double position)
        {
            player.set ({ { control, findValue (module, control, position) } });
            return toDb (measure (player, hz, peak).first);
        };
        const double low = listen (0), middle = listen (0.5), high = listen (1);
        EXPECT_GT (std::abs (middle - low), 1.5) << module << " " << control;
        EXPECT_GT (std::abs (high - middle), 1.5) << module << " " << control;
    }
}

TEST (Pedals, AreWidestWhenWidthIsFullyUp)
{
    for (const auto* module : { "Flyover", "Sailcloth", "Reedsong" })
    {
        Player player (RenderOptions::Source::module, module, rate,
                       { { "WIDTH", findValue (module, "WIDTH", 1) }, { "SPEED", 4 } }, true);
        // The right side goes in as loud as the left, so a difference can come from the pedal
        // alone. It follows the left one in the output, so the same moment lies half the length
        // further on.
        const auto out = player.play (playSine (440, 1, rate, 0.1), 1);
        float difference = 0;
        for (size_t i = 0; i < out.size() / 2; ++i)
            difference = std::max (difference, std::abs (out[i] - out[i + out.size() / 2]));
        EXPECT_GT (difference, 0.1) << module;
    }
}

TEST (Pedals, SingAsLowAsTheirKnobSays)
{
    // Set to 100 Hz as the player reads it.
    const jSimpleArchive archive (dataFolder.getChildFile ("modules/Singing Wall.sa").getFullPathName());
    const auto face = archive.loadXml ("gui_pedal.xml");
    const auto& knob = *face->getChildByAttribute ("MapName", "RANGE");
    const double from = knob.getDoubleAttribute ("fMin"), to = knob.getDoubleAttribute ("fMax"),
                 shownFrom = knob.getDoubleAttribute ("fTipMin", from),
                 shownTo = knob.getDoubleAttribute ("fTipMax", to);
    // The shown numbers may differ from the values passed on, so 100 Hz is carried over by its
    // share of the shown range. If 0 to 1 were shown as 50 to 250, it would be (100 - 50) / 200 =
    // 0.25.
    const double range = from + (to - from) * (100 - shownFrom) / (shownTo - shownFrom);

    // 110 Hz lies above the limit and is sung as it is; 92.5 Hz lies below and has to come an
    // octave higher, at 185 Hz. The third number is the octave that must stay silent.
    for (const auto& [played, sung, silent] : { std::array{ 110.0, 110.0, 220.0 }, { 92.5, 185.0, 92.5 } })
    {
        Player player (RenderOptions::Source::module, "Singing Wall", rate,
                       { { "RANGE", range }, { "MIX", 1 }, { "ATTACK", 500 } });
        const auto out = player.play (pluckString (played, 2, rate, 0.25f));
        const auto end = std::span (out).last ((size_t) rate / 2);
        EXPECT_GT (measureTone (end, sung, rate), 0.01) << played;
        EXPECT_LT (measureTone (end, silent, rate), 0.003) << played;
    }
}
