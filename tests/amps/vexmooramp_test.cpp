/*
 * Plays tones and a guitar phrase through forty amplifier models and checks what comes out as
 * levels, peaks and kinks. The helpers in the unnamed namespace build a player for a model number,
 * choose a channel, turn knobs and measure; the tests mostly compare two such measurements, so
 * that their limits are differences or ratios. A player keeps its state from call to call, so the
 * order of playing and setting matters: the measuring helpers first play a stretch that lets the
 * circuit settle, or compare the sound before, during and after a change. Where a test needs an
 * untouched amplifier, it makes a new one.
 */
#include "amps/amps.h"
#include "amps/vexmoormodels.h"
#include "content/signals.h"
#include "fx/fxtests.h"

namespace
{
// Pads to two digits, so 3 gives vexmoor_model03 and 40 gives vexmoor_model40.
juce::String getType (int number) { return "vexmoor_model" + juce::String (number).paddedLeft ('0', 2); }

FxPlayer makeAmp (int number, double rate = 48000, FxPlayer::Precision precision = FxPlayer::floats)
{
    return { registerVexmoorAmpModels, getType (number), rate, precision };
}

// Keeps the order in which the amplifier holds its parameters, so a comparison with the joined
// text checks order and completeness as well as the names.
juce::String getParameterNames (int number)
{
    auto amp = makeAmp (number);
    juce::StringArray names;
    const auto& list = amp.getCircuit().getParameterTree();
    for (int i = 0; i < list.getNumProperties(); ++i)
        names.add (list.getPropertyName (i).toString());
    return names.joinIntoString (" ");
}

/** An amplifier on one of its channels. */
struct AmpChannel
{
    // The type counts from 1 to 40, the channel from 0.
    int type, channel;

    FxPlayer make() const
    {
        auto amp = makeAmp (type);
        amp.set ("iChannelSwitch", channel);
        return amp;
    }

    /** Turns a knob that the amplifier has, for all channels or for this one. */
    void turn (FxPlayer& amp, const juce::String& knob, double value) const
    {
        // A parameter may exist under its plain name, under the name with the channel's suffix, or
        // under neither. For fGain1 on channel 2 this tries fGain1 and fGain1_ch2 and sets those
        // that exist, so callers may name knobs that an amplifier lacks.
        const auto& knobs = amp.getCircuit().getParameterTree();
        for (const auto& name : { knob, knob + "_ch" + juce::String (channel) })
            if (knobs.hasProperty (name))
                amp.set (name, value);
    }
};

// Gives 56 entries: channel 0 of the forty types, and 16 further channels from the table below.
std::vector<AmpChannel> getAllChannels()
{
    std::vector<AmpChannel> all;
    for (int type = 1; type <= 40; ++type)
        all.push_back ({ type, 0 });
    // The second number is how many channels the type has. Channel 0 is in the list already, so {
    // 5, 3 } adds channels 1 and 2.
    for (const auto& [type, channels] :
         { std::pair{ 5, 3 }, { 31, 2 }, { 32, 3 }, { 34, 3 }, { 35, 3 }, { 36, 2 }, { 37, 4 }, { 39, 3 }, { 40, 2 } })
        for (int channel = 1; channel < channels; ++channel)
            all.push_back ({ type, channel });
    return all;
}

/** What is heard of a soft tone, once everything has settled. */
double measureLevel (FxPlayer& amp, double hz = 440, double peak = 0.005)
{
    // The first 0.3 seconds are thrown away; they let earlier settings and notes fade out of the
    // measurement.
    amp.playSine (hz, 0.3, peak);
    return toDecibels (measureRms (amp.playSine (hz, 0.2, peak)));
}

/** The louder of two moments of a tone that a switch is thrown between, and what is loudest in between. */
std::pair<double, double> measureSwell (FxPlayer& amp, const juce::String& name, double position, double peak = 0.002)
{
    // Ten milliseconds hold five whole waves of 500 Hz, so each block contains full crests and its
    // peak can be compared with that of the others.
    const auto play = [&] { return measurePeak (amp.playSine (500, 0.01, peak)); };
    const double before = play();
    amp.set (name, position);
    double loudest = 0;
    // Follows the change for 30 blocks, which is 0.3 seconds. The block played after them gives
    // the level at the new position.
    for (int i = 0; i < 30; ++i)
        loudest = std::max<double> (loudest, play());
    // The louder end is the yardstick, since a switch may rightly make the tone louder or softer.
    // Only what rises above both ends is a swell.
    return { std::max<double> (before, play()), loudest };
}

/** How much of a hard note becomes overtones, in dB against the note. */
double measureOvertones (FxPlayer& amp)
{
    constexpr double hz = 1000, peak = 0.1;
    amp.playSine (hz, 0.3, peak);
    const auto heard = amp.playSine (hz, 0.1, peak);
    // The peak of a sine divided by the root of two is its RMS, which makes the note comparable
    // with the whole signal.
    const double all = measureRms (heard), note = measurePeakAt (heard, hz, amp.rate) / std::sqrt (2.0);
    // Powers add up, so what remains after taking away the note's power is everything else. With a
    // whole of 1.005 and a note of 1, the rest is about 0.1, or -20 dB. Rounding could make the
    // difference slightly negative, hence the limit at 0 before the root.
    return toDecibels (std::sqrt (std::max (0.0, all * all - note * note)) / note);
}

/** Turns a knob under a soft tone and tells how much sharper than before and after the sharpest kink is. */
double measureClick (FxPlayer& amp, const juce::String& knob, double value)
{
    const auto play = [&] (double seconds) { return measureKink (amp.playSine (110, seconds, 0.002)); };
    // The kinks of the steady tone on both sides of the change are the measure, so that a setting
    // which merely sounds sharper doesn't count as a click.
    const double before = play (0.05);
    amp.set (knob, value);
    const double during = play (0.15);
    // Lets the change finish before the tone is measured at its new setting.
    play (0.3);
    return during / std::max (before, play (0.05));
}
} // namespace

TEST (VexmoorAmp, HasTheKnobsOfItsType)
{
    EXPECT_EQ (getParameterNames (36), "fGain1 fMaster fTreble fMid fBass fCRVOutputLevelTweak iChannelSwitch fTempo");
    EXPECT_EQ (getParameterNames (8), "fGain1 fGain2 fTreble fCRVOutputLevelTweak fTempo");
    // Knobs of single channels carry a suffix. The doubled i is part of the expected name and has
    // to stay.
    const auto names = getParameterNames (37);
    EXPECT_TRUE (names.contains ("iMidBoostSwitch_ch1") && names.contains ("iiMidBoostSwitch_ch2")) << names;
}

// Checks both precisions, which makes 80 amplifiers. The upper limit catches a circuit that runs
// away, the silence afterwards one that hums or rings on by itself.
TEST (VexmoorAmp, AllFortySoundAndFallSilent)
{
    for (int number = 1; number <= 40; ++number)
        for (const auto precision : { FxPlayer::floats, FxPlayer::doubles })
        {
            auto amp = makeAmp (number, 48000, precision);
            const auto tone = amp.playSine (220, 0.1, 0.2);
            EXPECT_GT (measureRms (getEnd (tone)), 0.01) << getType (number);
            EXPECT_LT (measureRms (getEnd (tone)), 2) << getType (number);
            // A sine with a peak of 0 is silence. After a second of it, the last 50 ms must be
            // practically empty.
            const auto rest = amp.playSine (220, 1, 0);
            EXPECT_LT (measureRms (getEnd (rest, 0.05)), 0.0001) << getType (number);
        }
}

TEST (VexmoorAmp, ChannelsChangeWithoutAClick)
{
    for (const int number : { 5, 12, 31, 32, 34, 35, 36, 37, 38, 40 })
    {
        auto amp = makeAmp (number);
        // With the reverb up, its sound is also there to be disturbed when the channel changes.
        amp.set ("fCRVReverb", 0.7).playSine (110, 0.5, 0.002);
        // Types with two channels, such as 31 and 36, are also given positions beyond their last
        // one, which mustn't click either.
        for (const int channel : { 1, 2, 3, 0 }) // a hot channel bends the first waves more sharply than the next ones
            EXPECT_LT (measureClick (amp, "iChannelSwitch", channel), 4) << getType (number) << " to " << channel;
    }
}

TEST (VexmoorAmp, KnobsTurnWithoutAClick)
{
    // Each with stages, networks or a power stage of its own.
    for (const int number : { 3, 5, 8, 10, 14, 22, 23, 26, 31, 34, 35, 36, 37 })
    {
        auto amp = makeAmp (number);
        // The copy holds the starting values, whatever the calls of set() below do to the
        // amplifier's own tree.
        const auto knobs = amp.getCircuit().getParameterTree().createCopy();
        amp.playSine (110, 0.5, 0.002);
        for (int i = 0; i < knobs.getNumProperties(); ++i)
        {
            const auto knob = knobs.getPropertyName (i).toString();
            // The values tried below lie between 0 and 1, so a knob that starts above 1 has
            // another scale and is left out. The channel switch has its own test.
            if ((double) knobs[knob] > 1 || knob == "iChannelSwitch" || knob.contains ("_ch"))
                continue;
            // Goes through the full range in both directions and ends at the starting value, so
            // the next knob is tried on the same sound.
            for (const double value : { 0.0, 1.0, 0.0, (double) knobs[knob] })
                EXPECT_LT (measureClick (amp, knob, value), 25) << getType (number) << " " << knob << " to " << value;
        }
    }
}

TEST (VexmoorAmp, SwitchesDontSwell)
{
    for (int number = 1; number <= 40; ++number)
        for (const auto* name : { "iBrightSwitch", "iBottomSwitch", "iMidBoostSwitch" })
        {
            // A new amplifier for each switch keeps the earlier ones from having a part in the
            // result.
            auto amp = makeAmp (number);
            if (!amp.getCircuit().getParameterTree().hasProperty (name))
                continue;
            amp.playSine (500, 1, 0.002);
            for (const int position : { 1, 0 })
            {
                const auto [expected, loudest] = measureSwell (amp, name, position);
                // A factor of 1.1 allows about 0.8 dB above the louder position.
                EXPECT_LT (loudest, 1.1 * expected) << getType (number) << " " << name << " to " << position;
            }
        }
}

TEST (VexmoorAmp, AMasterBehindTheSplitterDoesntSwell)
{
    // Fifty times the peak that measureSwell() takes by itself, so that the stages are driven hard
    // while the master moves.
    constexpr double loud = 0.1;
    auto amp = makeAmp (36);
    amp.playSine (500, 1, loud);
    for (const double position : { 1.0, 0.3, 1.0, 0.0 })
    {
        const auto [expected, loudest] = measureSwell (amp, "fMaster", position, loud);
        // A factor of 1.5 allows about 3.5 dB, more than for the switches, which are tried with a
        // soft tone.
        EXPECT_LT (loudest, 1.5 * expected) << "to " << position;
        amp.playSine (500, 1, loud);
    }
}

TEST (VexmoorAmp, SpringsThatRestedEnterANoteWithoutAClick)
{
    auto amp = makeAmp (14);
    amp.set ("fCRVReverb", 0).playSine (110, 1, 0.002);
    const auto heard = amp.set ("fCRVReverb", 1).playSine (110, 0.2, 0.002);
    // None of these is a multiple of 110 Hz: 1500, for one, lies between the overtones at 1430 and
    // 1540. A click spreads over all frequencies and would show here; the limit is about 90 dB
    // below the whole sound.
    for (const double hz : { 1500, 2500, 3500, 4500 }) // the note itself has nothing there
        EXPECT_LT (measurePeakAt (heard, hz, amp.rate), measureRms (heard) / 30000) << hz;
}

TEST (VexmoorAmp, BrightSwitchesRaiseTheHighsAlone)
{
    constexpr double soft = 0.0005; // also for those that never are clean
    for (int number = 1; number <= 40; ++number)
    {
        auto amp = makeAmp (number);
        if (!amp.getCircuit().getParameterTree().hasProperty ("iBrightSwitch"))
            continue;
        // Both levels have to be taken before the switch is set, as they are what the later ones
        // are compared with.
        const double low = measureLevel (amp, 100, soft), high = measureLevel (amp, 5000, soft);
        amp.set ("iBrightSwitch", 1);
        EXPECT_NEAR (measureLevel (amp, 100, soft), low, 1) << getType (number);
        EXPECT_GT (measureLevel (amp, 5000, soft), high + 4) << getType (number);
    }
}

TEST (VexmoorAmp, ChannelsGoFromCleanToLead)
{
    constexpr double clean = -20, full = -14;
    // Type 37 is tried with three of its four channels; the last one is the subject of
    // TheSecondLeadHasMoreBottom.
    for (const auto& [type, channels] :
         { std::pair{ 5, 3 }, { 31, 2 }, { 32, 3 }, { 34, 3 }, { 35, 3 }, { 36, 2 }, { 37, 3 }, { 39, 3 }, { 40, 2 } })
    {
        auto amp = makeAmp (type);
        double last = measureOvertones (amp);
        EXPECT_LT (last, clean) << getType (type);
        for (int channel = 1; channel < channels; ++channel)
        {
            const double next = measureOvertones (amp.set ("iChannelSwitch", channel));
            // A channel must have 3 dB more overtones than the one before, unless it is beyond
            // full anyway. After -30 dB the limit is -27; after -10 it is -14, so two leads may
            // come in either order.
            EXPECT_GT (next, std::min (last + 3, full)) << getType (type) << ", channel " << channel;
            last = next;
        }
        EXPECT_GT (last, full) << getType (type);
    }
}

// Tries the corners of both knobs at two rates, 320 runs in all. A loop that feeds itself would go
// on sounding after the tone has stopped.
TEST (VexmoorAmp, FeedbackNeverHowls)
{
    for (int number = 1; number <= 40; ++number)
        for (const double rate : { 44100.0, 96000.0 })
            for (const double presence : { 0, 1 })
                for (const double resonance : { 0, 1 })
                {
                    auto amp = makeAmp (number, rate);
                    amp.set ("fPresence", presence).set ("fResonance", resonance).playSine (110, 0.1, 0.5);
                    EXPECT_LT (measureRms (getEnd (amp.playSine (110, 0.6, 0), 0.1)), 0.01)
                        << getType (number) << " at " << rate << ", " << presence << " " << resonance;
                }
}

TEST (VexmoorAmp, VolumeGoesDownToSilence)
{
    for (const auto& c : getAllChannels())
    {
        auto amp = c.make();
        const double middle = measureLevel (amp);
        for (const char* knob : { "fGain1", "fGain2" })
            c.turn (amp, knob, 0);
        amp.playSine (440, 1.5, 0.005); // some networks take their time
        // 40 dB less is a hundredth of the level at the starting position.
        EXPECT_LT (measureLevel (amp), middle - 40) << getType (c.type) << ", channel " << c.channel;
    }
}

TEST (VexmoorAmp, WithEverythingUpTheOutputTubesAreTheLimit)
{
    // Has to be made for the rate at which makeAmp() runs when none is given.
    const auto guitar = playPhrase (48000);
    for (const auto& c : getAllChannels())
    {
        auto amp = c.make();
        for (const char* knob : { "fGain1", "fGain2", "fMaster" })
            if (c.type != 26 || juce::String ("fGain2") != knob) // there it takes the lows
                c.turn (amp, knob, 1);
        amp.playSine (110, 2, 0); // until the knobs have arrived
        const double peak = toDecibels (measurePeak (amp.play (guitar)));
        // The window from -6 to 5 dB means peaks between about 0.5 and 1.8, the same for all types
        // and channels.
        EXPECT_GT (peak, -6) << getType (c.type) << ", channel " << c.channel;
        EXPECT_LT (peak, 5) << getType (c.type) << ", channel " << c.channel;
    }
}

TEST (VexmoorAmp, TheSecondLeadHasMoreBottom)
{
    const auto getBottom = [] (int channel)
    {
        auto amp = AmpChannel{ 37, channel }.make();
        // The difference of two levels in dB cancels how loud the channel is as a whole, and
        // leaves the balance of lows and mids.
        return measureLevel (amp, 100) - measureLevel (amp, 1000);
    };
    EXPECT_GT (getBottom (3), getBottom (2) + 2);
}

TEST (VexmoorAmp, ChannelsShareKnobsOrHaveTheirOwn)
{
    struct Case
    {
        int type, channel;
        const char *knob, *own; // what is set, and what the channel itself would call it
        bool isShared;
    };
    for (const auto& c : { Case{ 38, 1, "fGain1", "fGain1_ch1", true },
                           { 38, 2, "fGain1", "fGain1_ch2", true },
                           { 34, 2, "fGain2", "fGain2_ch2", true },
                           { 32, 1, "fPresence", "fPresence_ch1", true },
                           { 5, 1, "fGain1", "fGain1_ch1", true },
                           { 5, 2, "fGain1", "fGain1_ch2", false },
                           { 35, 1, "fTreble", "fTreble_ch1", false },
                           { 36, 1, "fTreble", "fTreble_ch1", true } })
    {
        // Starts from a new amplifier each time, so the three results differ by one knob at most.
        // Without a knob it gives the level to compare with.
        const auto play = [&] (const char* knob)
        {
            auto amp = makeAmp (c.type);
            amp.set ("iChannelSwitch", c.channel);
            if (knob != nullptr)
                amp.set (knob, 0.9);
            return measureLevel (amp, 2000);
        };
        const double untouched = play (nullptr), turned = play (c.own);
        // The channel's own name must have an effect, or the comparison below would prove nothing.
        EXPECT_GT (std::abs (turned - untouched), 0.1) << c.own;
        // A shared knob does under its plain name what it does under the channel's own. Otherwise
        // the plain name leaves this channel alone: on type 5, fGain1 turns channel 1 but not
        // channel 2.
        EXPECT_NEAR (play (c.knob), c.isShared ? turned : untouched, 0.001) << getType (c.type) << " " << c.knob;
    }
}

TEST (VexmoorAmp, AnAmplifierWithoutAChannelSwitchIsOneChannelOfAnother)
{
    auto single = makeAmp (3), several = makeAmp (38);
    several.set ("iChannelSwitch", 1);
    single.set ("iChannelSwitch", 2); // does nothing
    EXPECT_NEAR (measureLevel (single), measureLevel (several), 0.001);
    // Another channel has to sound different, so that the equality above isn't true of just any
    // channel.
    EXPECT_GT (std::abs (measureLevel (several.set ("iChannelSwitch", 0)) - measureLevel (single)), 0.1);
}

TEST (VexmoorAmp, KeepsEverySettingWhenTheRateChanges)
{
    auto amp = makeAmp (5);
    const double middle = measureLevel (amp, 80), full = measureLevel (amp.set ("fResonance", 1), 80);
    EXPECT_GT (full - middle, 2);
    // The knob isn't set again after this. If preparing put it back to its start, the level would
    // drop by more than 2 dB and miss the tolerance of 0.5.
    amp.prepare (44100);
    EXPECT_NEAR (measureLevel (amp, 80), full, 0.5);
}

TEST (VexmoorAmp, TellsTheLevelThatIsSetForGood)
{
    auto amp = makeAmp (36);
    const double level = measureLevel (amp);
    amp.set ("fCRVOutputLevelTweak", 1);
    EXPECT_NEAR (measureLevel (amp), level, 0.001);
    // The 1 that was set is gone: the amplifier reports its own value, which depends on the
    // channel and doesn't change the sound.
    EXPECT_NEAR ((double) amp.getCircuit().getParameterRaw ("fCRVOutputLevelTweak"), 4.1, 1e-6);
    // The new value is read after some playing, not right after the switch is set.
    amp.set ("iChannelSwitch", 1).playSine (440, 0.1);
    EXPECT_NEAR ((double) amp.getCircuit().getParameterRaw ("fCRVOutputLevelTweak"), 4.33, 1e-6);
}

TEST (VexmoorAmp, TremoloKeepsTheTempo)
{
    auto amp = makeAmp (17);
    amp.set ("iTremoloOnOff", 1).set ("iTremoloSync", 1).set ("fTempo", 150);
    constexpr int quarter = 10, half = 13;
    // At 150 beats a minute a quarter lasts 0.4 seconds and a half 0.8, so four seconds hold 10 or
    // 5 swings.
    for (const auto& [note, expected] : { std::pair (quarter, 10), { half, 5 } })
    {
        amp.set ("iTremoloSyncIndex", note).playSine (440, 1, 0.005);
        const auto heard = amp.playSine (440, 4, 0.005);
        std::vector<double> levels; // of parts of 25 ms
        // 1200 samples are 25 ms at 48000 Hz, which gives 160 parts. An incomplete part at the end
        // would be left out.
        for (size_t i = 0; i + 1200 <= heard.size(); i += 1200)
            levels.push_back (measureRms (std::span (heard).subspan (i, 1200)));
        const double mean = std::accumulate (levels.begin(), levels.end(), 0.0) / (double) levels.size();
        int beats = 0;
        // Counts the upward crossings of the mean, one for each swing. The tolerance of 1 covers a
        // swing cut off at either end.
        for (size_t i = 1; i < levels.size(); ++i)
            beats += levels[i - 1] < mean && levels[i] >= mean;
        EXPECT_NEAR (beats, expected, 1) << note;
    }

    amp.set ("iTremoloOnOff", 0).playSine (440, 1, 0.005);
    const auto steady = amp.playSine (440, 0.5, 0.005);
    const std::span all (steady);
    // The two stretches of 0.1 seconds start 0.4 seconds apart, half a swing of the tempo set
    // last, so a tremolo that still ran would make them differ.
    EXPECT_NEAR (measureRms (all.first (4800)) / measureRms (all.last (4800)), 1, 0.01);
}
