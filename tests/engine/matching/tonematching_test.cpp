/*
 * Feeds synthetic sounds with known spectra into frequencyprofile and frequencymatcher and
 * measures what comes out. The usual path is makeNoise or playNotes, then record, then
 * computeMatch on a recorded and a loaded profile, then correct, and finally measureBands and
 * compare, which judge the shape of the spectrum and not its loudness. Both profiles must be set
 * before the match is computed, and the matcher enabled before it is heard. Other tests cover
 * fading, thresholds, resampling and the files profiles are kept in. Each test works in its own
 * shared folder, and notices arrive through the message queue.
 */
#include "common/decibels.h"
#include "dsp/filterdesign.h"
#include "dsp/genfilter.h"
#include "engine/matching/actprofile.h"
#include "engine/matching/enginematching.h"
#include "engine/matching/spectrumtools.h"
#include "folders.h"
#include "storage/sharedfolder.h"
#include "storage/storagefixture.h"

#include <juce_events/juce_events.h>
#include <numbers>
#include <numeric>
#include <random>

namespace
{
using Sound = std::vector<float>;

/** A guitarist who plays everything at once: noise with a colour. */
Sound makeNoise (double rate, double seconds, std::initializer_list<const char*> colour, unsigned seed)
{
    // The seed fixes the noise. Tests learn from some seeds and measure with others, so a match
    // can't pass by fitting one particular stretch of noise.
    std::mt19937 random (seed);
    std::uniform_real_distribution<float> white (-0.5f, 0.5f);
    std::vector<genfilter<float>> filters (colour.size());
    std::transform (colour.begin(), colour.end(), filters.begin(),
                    [rate] (const char* specification)
                    {
                        genfilter<float> filter;
                        filter.applySpec (rate, specification, 1.0);
                        return filter;
                    });

    Sound sound ((size_t) (rate * seconds));
    for (float& x : sound)
    {
        x = white (random);
        // The filters run in series, so naming the same one several times makes a steeper slope.
        for (auto& filter : filters)
            x = filter.processSample (x, 0);
    }
    return sound;
}

const std::initializer_list<const char*> dark{ "t=hs f=2500 q=0.5 db=-15", "t=eq f=200 q=1.5 db=8" };
const std::initializer_list<const char*> bright{ "t=ls f=150 q=0.5 db=-12", "t=eq f=3000 q=1 db=10" };

// The spectrum isn't asked for here, so the profile can go straight to a matcher or, as in
// measureBands, be finished first.
frequencymatcher::Profile record (const Sound& sound, double rate, double seconds = 10.0, double thresholdDb = -60.0)
{
    auto profile = std::make_shared<frequencyprofile> ("input_options", rate, seconds, thresholdDb);
    for (const float x : sound)
        profile->addSample (x);
    return profile;
}

/** Levels in thirds of octaves from 40 Hz to 16 kHz. */
std::vector<double> measureBands (const Sound& sound, double rate)
{
    const auto profile = record (sound, rate);
    // The first argument is the level a profile takes when it holds too little sound, as
    // CountsOnlyLoudChunks shows with 0.25.
    profile->loadFromFile (0.0, false);
    const auto spectrum = profile->getSpectrum();

    std::vector<double> levels;
    // Gives 27 bands, the last at about 16255 Hz. Its upper edge is near 18200 Hz and so below
    // half of 44100 Hz, the lowest rate used here.
    for (double hz = 40.0; hz < 16500.0; hz *= std::cbrt (2.0))
    {
        // 0.89 and 1.12 are about a sixth of an octave down and up, so neighbouring bands just
        // meet.
        const int from = spectrumtools::findBin (hz * 0.89, profile->getFftSize(), rate);
        const int to = spectrumtools::findBin (hz * 1.12, profile->getFftSize(), rate);
        double energy = 0.0;
        for (int i = from; i <= to; ++i)
            energy += spectrum[i] * spectrum[i];
        // Divides by the number of bins, because high bands span many more of them and would
        // otherwise seem louder.
        levels.push_back (10.0 * std::log10 (energy / (to - from + 1)));
    }
    return levels;
}

/** The largest difference in dB between two spectra, whatever their loudness. */
double compare (const std::vector<double>& a, const std::vector<double>& b)
{
    std::vector<double> differences;
    for (size_t i = 0; i < a.size(); ++i)
        differences.push_back (a[i] - b[i]);
    const auto [least, most] = std::minmax_element (differences.begin(), differences.end());
    // Half the spread is the error left after the best shift in level: differences of -1, 2 and 5
    // dB give 3, and adding 10 to each still gives 3.
    return 0.5 * (*most - *least);
}

// Works on a copy, so callers can still compare with the sound they passed in.
Sound correct (frequencymatcher& matcher, Sound sound)
{
    for (float& x : sound)
        x = matcher.processSample (x, 0);
    return sound;
}
} // namespace

struct ToneMatching : StorageTest
{
    // The base class goes first, as it provides the folder that is made the shared one here.
    void SetUp() override
    {
        StorageTest::SetUp();
        setSharedFolder (folder);
        getSourceFolder().getChildFile ("content/K5_act.xml").copyFileTo (folder.getChildFile ("K5_act.xml"));
    }
    void TearDown() override
    {
        setSharedFolder (previousFolder);
        // Lets waiting messages arrive while the fixture still exists, and before the base class
        // clears up.
        juce::MessageManager::getInstance()->runDispatchLoopUntil (20);
        StorageTest::TearDown();
    }

    // Notices come as messages, so the queue has to run before they are searched. The text is
    // looked for in all notices held, not just the latest.
    bool wasTold (const juce::String& text)
    {
        juce::MessageManager::getInstance()->runDispatchLoopUntil (20);
        return notices.joinIntoString ("\n").contains (text);
    }

    // Read when the fixture is constructed, before SetUp puts another folder in its place.
    const juce::File previousFolder = getSharedFolder();
    frequencymatcher matcher{ "input_options" };
};

TEST_F (ToneMatching, MakesOneSoundLikeAnother)
{
    const double rate = 48000.0;
    matcher.setRecordedProfile (record (makeNoise (rate, 10.0, dark, 1), rate));
    matcher.setLoadedProfile (record (makeNoise (rate, 10.0, bright, 2), rate));
    matcher.computeMatch (1.0, 0.0, rate, nullptr, false);
    matcher.setEnabled (true, nullptr);
    ASSERT_TRUE (matcher.isMatchingActive());

    const auto source = makeNoise (rate, 30.0, dark, 3);
    const auto target = measureBands (makeNoise (rate, 30.0, bright, 4), rate);
    // Proves that the sounds differ by more than 10 dB to begin with; otherwise the limit of 1 dB
    // below would say little.
    EXPECT_GT (compare (measureBands (source, rate), target), 10.0);
    EXPECT_LT (compare (measureBands (correct (matcher, source), rate), target), 1.0);

    // The host changes the sample rate, and the preset is loaded again.
    const auto filter = matcher.getMatchingFilter();
    for (const double other : { 96000.0, 44100.0 })
    {
        // The second round starts from 96000 Hz and not from the first filter, so losses that add
        // up would show.
        matcher.resampleMatchingFilter (other, nullptr);
        const auto corrected = correct (matcher, makeNoise (other, 30.0, dark, 3));
        const auto wanted = measureBands (makeNoise (other, 30.0, bright, 4), other);
        EXPECT_LT (compare (measureBands (corrected, other), wanted), 1.0) << other;
    }
    // Rebuilds the filter from its stored rate, impulse and level flag alone, the way a preset
    // would. It has to fit the first source and target again.
    matcher.installMatchingFilter (std::make_shared<matchingfilter> (filter->getStoredRate(),
                                                                     filter->getStoredImpulse(), 1.0,
                                                                     filter->isAtFullLevel(), "", "input_options"),
                                   nullptr);
    EXPECT_LT (compare (measureBands (correct (matcher, source), rate), target), 1.0);
}

/** Half a second for each note, in semitones above 110 Hz. */
static Sound playNotes (double rate, std::initializer_list<int> semitones)
{
    Sound sound;
    for (int repeat = 0; repeat < 4; ++repeat)
        for (const int note : semitones)
            for (int i = 0; i < (int) (rate / 2); ++i)
            {
                // Time starts at 0 for each note, so each begins at a zero of the sine and not
                // with a click.
                const double turn = 2.0 * std::numbers::pi * 110.0 * std::exp2 (note / 12.0) * i / rate;
                double x = 0.0;
                // The 19 harmonics of the highest note used, 13 semitones up or about 233 Hz, end
                // near 4430 Hz, so nothing folds back at 48000 Hz.
                for (int harmonic = 1; harmonic < 20; ++harmonic)
                    x += std::sin (harmonic * turn) / harmonic;
                sound.push_back ((float) (0.3 * x * std::exp (-4.0 * i / rate)));
            }
    return sound;
}

TEST_F (ToneMatching, LearnsTheToneAndNotTheNotes)
{
    const double rate = 48000.0;
    juce::CriticalSection audioLock;
    for (const auto place : { EngineMatching::Place::instrument, EngineMatching::Place::preset })
    {
        // The same instrument in two songs, so there is nothing to correct.
        EngineMatching matching (place, audioLock);
        // Six notes of half a second, four times over, make 12 seconds, enough for the ten that
        // record asks for. The second song lies a semitone higher and shares no note with the
        // first.
        matching.getMatcher().setRecordedProfile (record (playNotes (rate, { 0, 3, 5, 7, 10, 12 }), rate));
        matching.getMatcher().setLoadedProfile (record (playNotes (rate, { 1, 4, 6, 8, 11, 13 }), rate));
        matching.computeMatch (rate);
        const auto& curve = matching.getMatcher().getMatchingFilter()->getCurve();
        double squares = 0.0;
        for (int note = 0; note < 36; ++note)
        {
            // The curve covers half of the transform, hence twice its length as the size. The 36
            // semitones reach from 110 Hz to about 830 Hz, where the notes of both songs leave
            // their peaks.
            const int bin = spectrumtools::findBin (110.0 * std::exp2 (note / 12.0), 2 * curve.length(), rate);
            squares += std::pow (decibels::fromGain (curve[bin]), 2.0);
        }
        // A perfect result would be 0 dB at each note. The root of the mean square lets single
        // notes stray further, but not many of them.
        EXPECT_LT (std::sqrt (squares / 36.0), 3.0) << "dB";
    }
}

TEST_F (ToneMatching, AnInstrumentMatchedToItselfIsAsLoudAsBefore)
{
    const auto sound = makeNoise (48000.0, 10.0, dark, 1);
    const auto measureLevel = [&]
    {
        const auto heard = correct (matcher, sound);
        // Compares energies, so 10 and not 20 times the logarithm. The starting value 0.0 makes
        // the sums double; a float would lose precision over 480000 samples.
        return 10.0 * std::log10 (std::inner_product (heard.begin(), heard.end(), heard.begin(), 0.0) /
                                  std::inner_product (sound.begin(), sound.end(), sound.begin(), 0.0));
    };
    matcher.setRecordedProfile (record (sound, 48000.0));
    matcher.setLoadedProfile (record (sound, 48000.0));
    matcher.computeMatch (1.0, 0.0, 48000.0, nullptr, false);
    matcher.setEnabled (true, nullptr);
    EXPECT_NEAR (measureLevel(), 0.0, 0.1);

    // Rigs of old are balanced with half the level.
    const auto filter = matcher.getMatchingFilter();
    // Half the level is 20 * log10 (0.5), or -6.02 dB. The flag alone makes the difference, as the
    // impulse is the same in both cases.
    for (const auto& [isFullLevel, dB] : { std::pair (true, 0.0), { false, -6.02 } })
    {
        matcher.installMatchingFilter (std::make_shared<matchingfilter> (48000.0, filter->getStoredImpulse(), 1.0,
                                                                         isFullLevel, "", "input_options"),
                                       nullptr);
        EXPECT_NEAR (measureLevel(), dB, 0.1);
        matcher.resampleMatchingFilter (96000.0, nullptr);
        // The same samples now count as sound at 96000 Hz, so their frequencies double. A flat
        // correction should hardly care, but the limit is wider than before.
        EXPECT_NEAR (measureLevel(), dB, 0.5);
    }
}

TEST_F (ToneMatching, DoesntMakeUpForWhatARecordingLacks)
{
    // Converters leave next to nothing above 18 kHz.
    const double rate = 48000.0;
    auto dull = makeNoise (rate, 10.0, dark, 1);
    monoEllipticLowPassFilter converter;
    converter.setup (12, rate, 18000.0, 0.05, 0.0);
    converter.processChannel ((int) dull.size(), dull.data());

    matcher.setRecordedProfile (record (dull, rate));
    matcher.setLoadedProfile (record (makeNoise (rate, 10.0, bright, 2), rate));
    matcher.computeMatch (1.0, 0.0, rate, nullptr, false);
    matcher.setEnabled (true, nullptr);

    const auto target = measureBands (makeNoise (rate, 30.0, bright, 4), rate);
    // Plays the instrument with its treble intact, not the dull recording, so any boost made up
    // for the missing range would be heard here.
    EXPECT_LT (compare (measureBands (correct (matcher, makeNoise (rate, 30.0, dark, 3)), rate), target), 1.0);
    const auto& curve = matcher.getMatchingFilter()->getCurve();
    // These are bin numbers and not frequencies: they fit this rate and the present length of the
    // curve, and have to move with either.
    EXPECT_LE (curve.findMax (6000), curve.findMax (900, 2700)) << "the treble of an instrument";
}

TEST_F (ToneMatching, AWholeSongMakesAGuitarNeitherBoomyNorFullOfHum)
{
    // A cabinet lets hardly anything pass below 80 Hz or above 5 kHz, and the song has it all.
    const std::initializer_list<const char*> rig{ "t=hp f=90 q=0.7", "t=hp f=90 q=0.7", "t=hp f=90 q=0.7",
                                                  "t=lp f=4500 q=1", "t=lp f=4500 q=1", "t=lp f=4500 q=1",
                                                  "t=lp f=4500 q=1" },
        song{ "t=ls f=150 q=0.5 db=10" };
    juce::CriticalSection audioLock;
    for (const double rate : { 44100.0, 48000.0, 96000.0 })
    {
        EngineMatching matching (EngineMatching::Place::preset, audioLock);
        auto& rigMatcher = matching.getMatcher();
        rigMatcher.setRecordedProfile (record (makeNoise (rate, 10.0, rig, 1), rate));
        rigMatcher.setLoadedProfile (record (makeNoise (rate, 10.0, song, 2), rate));
        matching.computeMatch (rate);
        matching.setEnabled (true);

        const auto getGuitar = [rate] (const Sound& sound)
        {
            const auto bands = measureBands (sound, rate);
            // Band 4 lies at about 101 Hz and band 20 at about 4064 Hz. Below and above, the match
            // is meant to miss the song, so those bands are left out.
            return std::vector<double> (bands.begin() + 4, bands.begin() + 21); // 100 Hz to 4 kHz
        };
        const auto heard = correct (rigMatcher, makeNoise (rate, 30.0, rig, 3));
        EXPECT_LT (compare (getGuitar (heard), getGuitar (makeNoise (rate, 30.0, song, 4))), 1.5) << rate;

        const auto& curve = rigMatcher.getMatchingFilter()->getCurve();
        const auto findBin = [&] (double hz) { return spectrumtools::findBin (hz, 2 * curve.length(), rate); };
        // At 50 Hz the rig is far quieter than the song, and a plain match would lift it greatly.
        // The gain may exceed the highest one between 80 and 240 Hz by no more than 1.6 dB.
        EXPECT_LE (curve[findBin (50.0)], 1.2 * curve.findMax (findBin (80.0), findBin (240.0))) << rate;
    }
}

TEST_F (ToneMatching, LearnsFromAQuietRecordingButNotFromSilence)
{
    const double rate = 48000.0;
    const auto load = [&] (float level)
    {
        auto sound = makeNoise (rate, 3.0, bright, 1);
        sound.insert (sound.end(), 48000, 0.0f);
        const auto file = folder.getChildFile ("target.wav");
        // An output stream on an existing file writes at its end, so the file of the previous call
        // has to go first.
        file.deleteFile();
        juce::WavAudioFormat format;
        // 24 bits matter for the quiet version: noise of 0.5 times 0.001 still spans some 4000
        // steps each way before it is coloured, where 16 bits would leave about 16.
        const std::unique_ptr<juce::AudioFormatWriter> writer (
            format.createWriterFor (new juce::FileOutputStream (file), rate, 1, 24, {}, 0));
        for (float& x : sound)
            x *= level;
        const float* const channel = sound.data();
        writer->writeFromFloatArrays (&channel, 1, (int) sound.size());
        // The writer stays open until the lambda returns, yet the profile reads the file before
        // that. Flushing brings the file into a readable state.
        writer->flush();

        const auto profile = std::make_shared<frequencyprofile> ("input_options", rate, "target.wav");
        profile->loadFromFile (1.0, true);
        return profile;
    };
    const auto loud = load (0.5f), quiet = load (0.001f);
    ASSERT_TRUE (quiet->isComplete());
    // 0.001 / 0.5 is 0.002, and a spectrum grows in proportion to its sound. A threshold that took
    // more from the quiet file than from the loud one would upset this ratio.
    for (const int bin : { 50, 500, 1500, 4000 })
        EXPECT_NEAR (quiet->getSpectrum()[bin] / loud->getSpectrum()[bin], 0.002, 0.0002) << bin;

    EXPECT_FALSE (load (0.0f)->isComplete());
    EXPECT_TRUE (wasTold ("target.wav is silent"));
}

TEST_F (ToneMatching, CorrectsNothingWithoutSpectra)
{
    const auto play = [this]
    {
        // A change of state may fade in, so silence is played first. After that the pulse has to
        // come through exactly, without delay or tail.
        for (int i = 0; i < 1000; ++i) // until nothing fades any more
            matcher.processSample (0.0f, 0);
        return correct (matcher, { 0.5f, 0.0f, 0.0f });
    };
    matcher.setEnabled (true, nullptr);
    EXPECT_EQ (play(), (Sound{ 0.5f, 0.0f, 0.0f })) << "no profiles";

    matcher.beginRecordedProfile (44100.0, 10.0, -36.0);
    matcher.beginLoadedProfile (44100.0, "profiles/input/missing.opus");
    // Here both profiles exist but hold nothing: no sample was added to one, and the file of the
    // other is missing.
    matcher.computeMatch (1.0, 0.0, 44100.0, nullptr, true);
    EXPECT_EQ (play(), (Sound{ 0.5f, 0.0f, 0.0f })) << "nothing recorded";
    EXPECT_TRUE (wasTold ("Could not load file profiles/input/missing.opus"));

    matcher.discardLoadedProfile();
    matcher.computeMatch (1.0, 0.0, 44100.0, nullptr, true);
    // With one profile gone altogether, computing leaves no filter behind.
    EXPECT_EQ (matcher.getMatchingFilter(), nullptr);
}

TEST_F (ToneMatching, ChangesWithoutAClick)
{
    matcher.setRecordedProfile (record (makeNoise (48000.0, 3.0, dark, 1), 48000.0));
    matcher.setLoadedProfile (record (makeNoise (48000.0, 3.0, bright, 2), 48000.0));

    float last = 0.0f, largestStep = 0.0f;
    for (int i = 0; i < 48000; ++i)
    {
        // New filters come at 2400, 7200 and so on, switches at 4800, 14400 and so on, on and off
        // in turn. The two never meet on one sample, and the last switch, at 43200, leaves the
        // matcher on for the second loop.
        if (i % 4800 == 2400)
            matcher.computeMatch (i / 48000.0, 0.0, 48000.0, nullptr, false);
        if (i % 9600 == 4800)
            matcher.setEnabled (i % 19200 == 4800, nullptr);
        const float x = matcher.processSample (0.5f * (float) std::sin (i * 0.0288), 0); // 220 Hz
        largestStep = std::max (largestStep, std::abs (x - last));
        last = x;
    }
    EXPECT_LT (largestStep, 0.03f) << "the sine alone climbs by 0.0144";

    // A knob is turned faster than the sound fades. Crackling shows where the sine itself has next to nothing.
    double bend = 0.0, past[3] = {};
    for (int i = 0; i < 96000; ++i)
    {
        // Turns the amount every 4 ms, through its whole range from 0 to 1.
        if (i % 192 == 0)
            matcher.setAmount (0.5 + 0.5 * std::sin (i * 0.0001), nullptr);
        const double x = matcher.processSample (0.5f * (float) std::sin (i * 0.0288), 0);
        // This third difference nearly cancels a smooth curve: the sine alone gives about 0.00001.
        // A sudden step shows at up to twice its height, so 0.003 catches steps of 0.0015. The
        // first second is skipped because the history starts at zero and the knob jumps to its
        // starting place.
        if (i > 48000)
            bend = std::max (bend, std::abs (x - 3.0 * past[0] + 3.0 * past[1] - past[2]));
        past[2] = past[1];
        past[1] = past[0];
        past[0] = x;
    }
    EXPECT_LT (bend, 0.003);
}

TEST_F (ToneMatching, CountsOnlyLoudChunks)
{
    frequencyprofile profile ("input_options", 48000.0, 1.0, -36.0);
    // Alternating signs make peak and effective level the same, so the level given is the level
    // heard by either measure.
    const auto play = [&profile] (double seconds, float level)
    {
        for (int i = 0; i < (int) (seconds * 48000.0); ++i)
            profile.addSample (i % 2 == 0 ? level : -level);
    };
    // -36 dB is a level of about 0.01585, so 0.015 falls just short and 0.016 further down just
    // passes.
    play (0.5, 0.015f);
    EXPECT_TRUE (profile.isTooQuiet());
    EXPECT_LT (profile.getProgress(), 0.5);
    profile.loadFromFile (0.25, false);
    EXPECT_FALSE (profile.isComplete());
    // An unfinished profile gets the given level in place of a spectrum.
    EXPECT_EQ (profile.getSpectrum()[100], 0.25);

    // Recording goes on in the same profile after the failed attempt. The extra 0.2 seconds leave
    // room for a chunk that is only partly filled.
    play (1.2, 0.016f);
    EXPECT_FALSE (profile.isTooQuiet());
    EXPECT_GE (profile.getProgress(), 1.0);
    profile.loadFromFile (0.25, false);
    EXPECT_TRUE (profile.isComplete());
}

TEST_F (ToneMatching, ProfilesKeepTheirFrequenciesAtOtherRatesAndLengths)
{
    alignedbuffer<double> spectrum (1024);
    spectrum.fill (0.5);
    spectrum[100] = 8.0; // 2400 Hz
    const frequencyprofile profile (49152.0, spectrum);

    // The 1024 values stand 24 Hz apart. The copies have steps of 6, 48 and 6 Hz, so the peak
    // belongs exactly at bins 400, 50 and 400; a neighbouring bin would already miss by more than
    // 1 Hz.
    for (const auto& [rate, size] : { std::pair (49152.0, 8192), { 98304.0, 2048 }, { 24576.0, 4096 } })
    {
        const auto copy = profile.resampledCopy (rate, size)->getSpectrum();
        ASSERT_EQ (copy.length(), size / 2);
        const auto peak = std::max_element (copy.begin(), copy.end()) - copy.begin();
        EXPECT_NEAR ((double) peak * rate / size, 2400.0, 1.0) << rate << " " << size;
        EXPECT_GE (*std::min_element (copy.begin(), copy.end()), 0.49);
        // At 98304 Hz this bin lies far above the 24576 Hz where the source ends, so the last
        // level has to be carried on.
        EXPECT_NEAR (copy[copy.length() - 1], 0.5, 1e-6);
    }
}

TEST_F (ToneMatching, SavesProfilesAndAsksBeforeReplacingOne)
{
    const auto recorded = record (makeNoise (48000.0, 2.0, dark, 1), 48000.0);
    bool wasSaved = false;
    // The result is checked right after each call, so the callback must come before saving
    // returns. It must also come on refusal, or the true of an earlier save would remain.
    const auto save = [&] (const juce::String& name, const frequencymatcher::Profile& profile)
    { matcher.saveProfileToFile (profile, name, {}, [&] (bool saved) { wasSaved = saved; }); };

    save ("Old bass", recorded);
    EXPECT_TRUE (wasSaved);
    const auto loaded = matcher.loadProfileByName ("Old bass", true);
    ASSERT_NE (loaded, nullptr);
    EXPECT_EQ (loaded->getSampleRate(), 48000.0);
    // Compared as floats, since the file keeps 4 bytes for each value.
    EXPECT_FLOAT_EQ ((float) loaded->getSpectrum()[500], (float) recorded->getSpectrum()[500]);
    EXPECT_TRUE (frequencymatcher::profileExists ("profiles/input_options/Old bass.opus"));

    const auto another = record (makeNoise (48000.0, 2.0, bright, 1), 48000.0);
    // 1 declines the question about replacing the profile, and 0 further down agrees to it.
    answer = 1;
    save ("Old bass", another);
    EXPECT_FALSE (wasSaved);
    EXPECT_TRUE (wasTold ("The ACT profile \"Old bass\" already exists."));
    answer = 0;
    save ("Old bass", std::make_shared<frequencyprofile> ("input_options", 48000.0, 10.0, -36.0));
    EXPECT_FALSE (wasSaved) << "nothing was recorded";
    // The flag was already false, so this is the real check: even with consent, an empty profile
    // must not destroy the saved one.
    EXPECT_EQ (matcher.loadProfileByName ("Old bass", true)->getSpectrum()[500], loaded->getSpectrum()[500]);
    save ("Old bass", another);
    EXPECT_TRUE (wasSaved);

    save ("../../escape", recorded);
    EXPECT_FALSE (wasSaved);
    // The path would lead back to the very profile that exists, yet a name with a way out of the
    // folder is refused. The plain name works right after.
    EXPECT_FALSE (matcher.deleteProfile ("../input_options/Old bass"));
    EXPECT_TRUE (matcher.deleteProfile ("Old bass"));
    EXPECT_EQ (matcher.loadProfileByName ("Old bass", true), nullptr);
    EXPECT_TRUE (wasTold ("The ACT profile \"Old bass\" does not exist."));
}

TEST_F (ToneMatching, RefusesDamagedProfiles)
{
    const auto file = folder.getChildFile ("saved.actprofile");
    const auto write = [&file] (double rate, int length, double value = 1.0)
    {
        alignedbuffer<double> spectrum (length);
        spectrum.fill (value);
        // A failed assertion in here leaves only the lambda, and the test goes on.
        ASSERT_TRUE (writeActProfile (file, rate, spectrum).wasOk());
    };
    const auto isReadable = [&file]
    {
        // There is no such sound file; what is read is the profile of the same name beside it.
        frequencyprofile profile ("input_options", 48000.0, "saved.wav");
        profile.loadFromFile (1.0, true);
        return profile.isComplete();
    };

    write (48000.0, 64);
    EXPECT_TRUE (isReadable());
    juce::MemoryBlock whole;
    file.loadFileAsData (whole);

    // Cuts the file off at 0, 7, 14 bytes and so on, always short of the whole, so breaks fall
    // into the header, the tree and the spectrum.
    for (size_t size = 0; size < whole.getSize(); size += 7)
    {
        file.replaceWithData (whole.getData(), size);
        EXPECT_FALSE (isReadable()) << size;
    }
    for (const size_t length : { size_t (4), whole.getSize() - 64 * 4 - 4 }) // of the tree, and of the spectrum
        for (const juce::uint8 highest : { 0x7f, 0xff })
        {
            auto damaged = whole;
            // The lengths are 4 bytes with the highest one last. 0x7f there claims about two
            // billion, and 0xff makes a signed length negative.
            damaged[length + 3] = (char) highest;
            file.replaceWithData (damaged.getData(), damaged.getSize());
            EXPECT_FALSE (isReadable()) << length;
        }
    // These files are whole and written without complaint, so refusing them is up to the reader.
    // Each differs from the readable one in a single value: rate, length or content.
    for (const auto& [rate, length, value] :
         { std::tuple (0.0, 64, 1.0), { 48000.0, 32, 1.0 }, { 48000.0, 100, 1.0 }, { 48000.0, 64, std::nan ("") } })
    {
        write (rate, length, value);
        EXPECT_FALSE (isReadable()) << rate << " " << length << " " << value;
    }
    EXPECT_TRUE (wasTold ("Error while loading target profile. File may be corrupt."));

    // An empty file exists but can't be read, which calls for another notice than a profile that
    // isn't there.
    getSharedFile ("profiles/" + matcher.getName() + "/Bass.actprofile").create();
    EXPECT_EQ (matcher.loadProfileByName ("Bass", true), nullptr);
    EXPECT_TRUE (wasTold ("The ACT profile \"Bass\" could not be read."));
}
