// The starter data as a player hears it.

#include "content/levelsongs.h"
#include "content/listener.h"
#include "engine/core/audioprocessor.h"
#include "engine/jcengine/jcengine.h"
#include "engine/modules/modulecatalogue.h"
#include "engine/modules/offlinehost.h"
#include "spice/componentcodes.h"
#include "storage/jpresetmanager.h"

#include <future>
#include <numeric>

/** How loud presets are, song by song. */
struct LoudnessRange
{
    // Both start far beyond any loudness expected here, so that the first measurement replaces
    // them both.
    double softest = 100, loudest = -100;
    juce::String all;

    // Before anything is measured this is -200, which would pass any upper limit. A test has to
    // make sure that there are presets before it relies on this.
    double get() const { return loudest - softest; }
};
using LoudnessRanges = std::array<LoudnessRange, 2>;

/** What a pickup near a lamp gives while nobody plays: mains hum with its overtones, 42 dB below a hard chord. */
static std::vector<float> playHum (double sampleRate)
{
    // Just as long as what playSine() returns for 3 s at this rate, so the index below stays
    // inside.
    std::vector<float> hum ((size_t) (3 * sampleRate));
    // The five peaks of 0.0004 add up to 0.002 at most. Against the 0.25 that a finished take
    // peaks at, that is 1/125, or 42 dB less.
    for (const double hz : { 50.0, 150.0, 250.0, 350.0, 450.0 })
        for (size_t i = 0; const auto sample : playSine (hz, 3, sampleRate, 0.0004))
            hum[i++] += sample;
    return hum;
}

// Adds its measurements to the ranges it is given instead of starting new ones, so a caller can
// compare the presets of several banks by passing the same ranges again. The hum and both songs go
// through one player per preset, one after the other, as on a rig that stays switched on.
static void listenTo (const std::vector<Preset>& presets, bool onBass, double sampleRate, LoudnessRanges& ranges)
{
    setSharedFolder (dataFolder); // which has the clip
    // The order matters: the generated song comes first and the clip second, and their places in
    // this list are also their places in the ranges.
    const auto songs = playLevelSongs (onBass, sampleRate);
    for (const auto& preset : presets)
    {
        SCOPED_TRACE (preset.name);
        Player player (RenderOptions::Source::preset, preset.file, sampleRate, {}, true);
        // Both sides get the same hum. The result holds 3 s of the left side and then 3 s of the
        // right, six seconds in all.
        const auto rest = player.play (playHum (sampleRate), 1);
        // A sixth of the output is one second, the last one of the right side. By then gates have
        // had two seconds to close, while feedback that builds up has had time to grow.
        EXPECT_LT (measureLoudness (std::span (rest).last (rest.size() / 6), sampleRate), -45) << "it hums or howls";
        for (size_t i = 0; i < songs.size(); ++i)
        {
            const auto out = player.play (songs[i], 1);
            // One NaN or infinity would spoil the sums and levels measured below, so this tells
            // such a failure apart from a preset that is merely too loud.
            EXPECT_TRUE (std::all_of (out.begin(), out.end(), [] (float sample) { return std::isfinite (sample); }));
            // 0.75 is 2.5 dB below full scale. The text is what a failure means, not what is hoped
            // for: a preset should stay below the level where limiting begins.
            EXPECT_LT (measurePeak (out), 0.75) << "the limiter works";
            // The mean over a minute and more of music, in which the notes themselves cancel out
            // and an offset remains.
            EXPECT_LT (std::abs (std::accumulate (out.begin(), out.end(), 0.0)) / (double) out.size(), 0.001)
                << "a steady voltage";

            // Both sides are measured as one long signal, the right after the left, so a preset is
            // judged by the two together.
            const double loudness = measureLoudness (out, sampleRate);
            // Bound by reference, so the assignments below reach the ranges of the caller.
            auto& [softest, loudest, all] = ranges[i];
            softest = std::min (softest, loudness);
            loudest = std::max (loudest, loudness);
            // Collected for every preset, as a range that is too wide does not tell by itself
            // which of them stands out.
            all << preset.name << " " << juce::String (loudness, 1) << " dB\n";
        }
    }
}

/** Whoever steps from one preset to the next on stage must not become louder than the singer, whatever he plays on. */
static void expectEquallyLoud (const LoudnessRanges& ranges)
{
    // Taken apart in the order in which listenTo() plays: the generated song, then the clip. The
    // clip may spread by one dB more, and the lower limit at the end holds for the song alone.
    const auto& [song, clip] = ranges;
    EXPECT_LT (song.get(), 2) << song.all;
    EXPECT_LT (clip.get(), 3) << clip.all;
    EXPECT_GT (song.softest, -26.5);
}

// Has no state of its own; it just carries the sample rate, for which the whole starter bank is
// played again.
class StarterPresets : public testing::TestWithParam<double>
{
};

TEST_P (StarterPresets, SoundAndAreEquallyLoud)
{
    // Stops the test at once, since the ranges of an empty list would pass the limits on the
    // spread. Program numbers count from 0, so eight presets are needed to reach 7.
    ASSERT_GE (getPresets().size(), 8u) << "program changes from 0 to 7 choose them";
    // New for each rate, so presets are compared with one another at the same rate and not across
    // rates.
    LoudnessRanges ranges;
    listenTo (getPresets(), false, GetParam(), ranges);
    expectEquallyLoud (ranges);
}

// Names the runs 44100, 48000 and 96000. The cast to int is needed because a double would be
// written with a decimal point, which GoogleTest does not allow in a test name.
INSTANTIATE_TEST_SUITE_P (Rates, StarterPresets, testing::Values (44100.0, 48000.0, 96000.0),
                          [] (const auto& test) { return std::to_string ((int) test.param); });

TEST (StyleBanks, AllPresetsAreEquallyLoud)
{
    const auto banks =
        dataFolder.getChildFile ("presets_packed").findChildFiles (juce::File::findFiles, false, "Styles*");
    EXPECT_FALSE (banks.isEmpty());
    // One pair of ranges for all banks, so a preset for bass has to be as loud as one for guitar,
    // each played with its own instrument.
    LoudnessRanges ranges;
    for (const auto& bank : banks)
    {
        // A folder for each bank, since a preset holds no data but the path of a file in it.
        const juce::TemporaryFile folder;
        const auto presets = unpackBank (bank, folder.getFile());
        EXPECT_FALSE (presets.empty()) << bank.getFileName();
        // Next to the file of the preset, in the folder that the bank has for it.
        for (const auto& preset : presets)
            EXPECT_TRUE (juce::File (preset.file).getSiblingFile ("screenshot.jpg").existsAsFile()) << preset.name;
        // The name of the bank decides on the instrument: with "Bass" in it, both songs are played
        // on the bass.
        listenTo (presets, bank.getFileName().contains ("Bass"), rate, ranges);
    }
    expectEquallyLoud (ranges);
}

/** Guitars hum. Where a pedal makes it as loud as the notes, a gate has to close between them. */
TEST (StarterBank, GatesCloseBetweenTheNotes)
{
    auto guitar = playPhrase (rate);
    // Kept before the resize, as it marks where the notes end: at 2.5 s, or 120000 samples. The
    // resize adds as much silence.
    const auto phrase = guitar.size();
    guitar.resize (2 * phrase);
    // The hum lies under the notes as well as the silence, so a gate meets it all the time and has
    // to tell the two apart. Its overtones get weaker as they rise: 0.001 at 50 Hz, 0.0005 at 100
    // Hz, about 0.0001 at 450 Hz.
    for (size_t i = 0; i < guitar.size(); ++i)
        for (const int harmonic : { 1, 2, 3, 5, 9 })
            guitar[i] += (float) (0.001 / harmonic *
                                  std::sin (juce::MathConstants<double>::twoPi * 50 * harmonic * (double) i / rate));

    for (const auto& preset : getPresets())
        if (preset.name == "Rust" || preset.name == "Full Burn")
        {
            const auto out = Player (RenderOptions::Source::preset, preset.file, rate).play (guitar);
            const std::span heard (out);
            // Compares the 2.5 s with the notes to the last 1.25 s. The 1.25 s in between belong
            // to neither, so that strings may fade and the gate may take its time to close.
            EXPECT_GT (measureLoudness (heard.first (phrase), rate) - measureLoudness (heard.last (phrase / 2), rate),
                       30)
                << preset.name;
        }
}

/** A project of many tracks costs nothing where nobody plays. */
TEST (StarterBank, RigsRestInSilence)
{
    auto guitar = playPhrase (rate);
    // 20 s of silence after the phrase, in which echoes and reverbs have to die away.
    guitar.resize (guitar.size() + (size_t) (20 * rate));
    for (const auto& preset : getPresets())
    {
        const auto out = Player (RenderOptions::Source::preset, preset.file, rate).play (guitar);
        // Exactly zero is asked for, not merely something inaudible. A tail that goes on fading
        // below any audible level would fail, so a rig has to come to a real stop within 19 s of
        // the last note.
        EXPECT_EQ (measurePeak (std::span (out).last ((size_t) rate)), 0) << preset.name;
    }
}

TEST (StarterBank, HostsMoveTheKnobsOfTheAmplifier)
{
    setSharedFolder (dataFolder);
    for (const auto& preset : getPresets())
    {
        juce::MemoryBlock state;
        ASSERT_TRUE (juce::File (preset.file).loadFileAsData (state));
        // A new processor for each preset, so a value left by the one before can't pass for one
        // that was loaded.
        jAudioProcessor processor;
        processor.setStateInformation (state.getData(), (int) state.getSize());

        // The place of the gain among the parameters shown to a host. JUCE gives their values from
        // 0 to 1, so the check asks for a knob that isn't at its lowest end.
        constexpr int ampGain = 0;
        EXPECT_GT (processor.getParameters()[ampGain]->getValue(), 0.0f) << preset.name;
    }
}

TEST (StarterBank, SavingAgainChangesNothing)
{
    setSharedFolder (dataFolder);
    // Loads a state into a new processor, prepares it and saves again. Preparing is part of the
    // round, so a value that it alters shows up in what is saved.
    const auto savedFrom = [] (const juce::MemoryBlock& state)
    {
        jAudioProcessor processor;
        processor.setStateInformation (state.getData(), (int) state.getSize());
        processor.prepareToPlay (48000.0, 64);
        juce::MemoryBlock saved;
        processor.getStateInformation (saved);
        return saved;
    };
    for (const auto& preset : getPresets())
    {
        juce::MemoryBlock state;
        ASSERT_TRUE (juce::File (preset.file).loadFileAsData (state));
        // The second round starts from the result of the first. The two saves are compared with
        // each other and not with the file, which may be written differently; what counts is that
        // saving settles after one round.
        const auto first = savedFrom (state), second = savedFrom (first);
        EXPECT_TRUE (first == second) << preset.name;
    }
}

TEST (StarterBank, ProgramChangesChooseThePreset)
{
    setSharedFolder (dataFolder);
    jAudioProcessor processor;
    auto& engine = processor.getEngine();
    // The list is taken here once; the expected id comes from its first bank, which must have at
    // least four presets.
    const auto banks = jPresetManager::getInstance().getBanks();
    ASSERT_FALSE (banks.empty());
    processor.prepareToPlay (48000.0, 64);

    juce::MidiBuffer midi;
    // The channel counts from 1 but the program from 0, so program 3 is the fourth preset,
    // presets[3].
    midi.addEvent (juce::MidiMessage::programChange (1, 3), 0);
    juce::AudioBuffer<float> block (2, 64);
    processor.processBlock (block, midi);
    // The preset need not be there when processBlock() returns, so messages are dispatched in
    // steps of 10 ms until its id appears. After 500 steps, about 5 s, the loop gives up and the
    // check below fails.
    for (int i = 0; i < 500 && engine.getCurrentPresetIds().preset != banks.front().presets[3].id; ++i)
        juce::MessageManager::getInstance()->runDispatchLoopUntil (10);
    EXPECT_EQ (engine.getCurrentPresetIds().preset, banks.front().presets[3].id);
}

TEST (StarterModules, AllPassAGuitarOn)
{
    // One string for a second, at a peak of 0.3. The modules are played with the settings they
    // come with, as no controls are passed.
    const auto guitar = pluckString (196, 1, rate, 0.3f);
    for (const auto& file : dataFolder.getChildFile ("modules").findChildFiles (juce::File::findFiles, false, "*.sa"))
    {
        SCOPED_TRACE (file.getFileName());
        Player player (RenderOptions::Source::module, file.getFileNameWithoutExtension(), rate);
        const double loudness = measureLoudness (player.play (guitar), rate);
        // Wide limits on purpose: they find a module that is silent or runs away, not one that is
        // a little too loud.
        EXPECT_GT (loudness, -60);
        EXPECT_LT (loudness, 6);
    }
}

TEST (StarterModules, ASplitChainMixesItsTwoWays)
{
    setSharedFolder (dataFolder);
    jAudioProcessor processor;
    // The test hands over whole seconds at once and as fast as it can, which is rendering and not
    // live playing.
    processor.setNonRealtime (true);
    processor.prepareToPlay (48000.0, 64);
    // Returns the new module, so that its controls can be set. All go into the same chain, and the
    // order of the calls below builds the split.
    const auto add = [&] (const char* name)
    {
        return processor.getEngine().insertModule (moduleCatalogue::getInstance().getUuidByName (name), 0, 0);
    };
    add ("Splitter Two Ways [1]");
    // With its pedal at 0 this silences the first way, while nothing stands in the second. So the
    // two can be told apart by level alone: 0 from the first, 0.1 from the second.
    add ("Heel and Toe")->setParameter ("PEDAL", 0.0);
    add ("Splitter Two Ways [2]");
    auto* const mixer = add ("Splitter Two Ways");

    const auto listen = [&]
    {
        // A second of sound in a single block, on both channels. The sine has a step of 0.05 per
        // sample, which is about 382 Hz at 48 kHz, and a peak of 0.1.
        juce::AudioBuffer<float> block (2, 48000);
        juce::MidiBuffer midi;
        for (int i = 0; i < block.getNumSamples(); ++i)
            for (const int channel : { 0, 1 })
                block.setSample (channel, i, 0.1f * (float) std::sin (0.05 * i));
        processor.processBlock (block, midi);
        // Judges the second half of the block, when the change made before the call has had half a
        // second to settle.
        return block.getMagnitude (24000, 24000);
    };
    // The balance runs from -100, the first way alone, to 100, the second alone. In the middle
    // each gives half: 0.5 * 0 + 0.5 * 0.1 = 0.05.
    for (const auto& [balance, level] : { std::pair (-100.0, 0.0f), { 0.0, 0.05f }, { 100.0, 0.1f } })
    {
        mixer->setParameter ("BALANCE", balance);
        EXPECT_NEAR (listen(), level, 0.001f) << balance;
    }
    mixer->setEnabled (false);
    EXPECT_NEAR (listen(), 0.0f, 0.001f) << "switched off it leaves the first way";

    // Has to be on again before saving. The balance is still at 100 from the last round above, so
    // the loaded chain must give 0.1; a split that came back broken or with its balance in the
    // middle would not.
    mixer->setEnabled (true);
    juce::MemoryBlock saved;
    processor.getStateInformation (saved);
    // Emptied first, so that what is heard next comes from the saved state. From here on modules
    // are looked up in the engine again and the old pointers are left alone.
    processor.getEngine().clearChains();
    processor.setStateInformation (saved.getData(), (int) saved.getSize());
    EXPECT_NEAR (listen(), 0.1f, 0.001f) << "loaded";
    // The parts count from 0, so 2 is the second marker of the split. Taking it away must take the
    // first marker and the mixer with it, which leaves one of four: the pedal.
    processor.getEngine().deleteModule (processor.getEngine().getModule (0, 0, 2));
    EXPECT_EQ (processor.getEngine().getModuleCount (0, 0), 1) << "no part stays without the others";
}

/** These got a gain stage when there were rigs already. */
TEST (StarterModules, OlderRigsStayAsLoud)
{
    setSharedFolder (dataFolder);
    registerEveryCircuitType();
    // The folder and the circuit types are set up before the scan, and the scan comes before the
    // look-ups by name below.
    scanModuleCatalogue();
    const auto& catalogue = moduleCatalogue::getInstance();
    for (const auto* name :
         { "Weathervane", "Bedrock", "Springheel", "Flyover", "Lamplight", "Swingboat", "River Stone", "Millstone" })
    {
        OfflineHost host;
        const auto* entry = catalogue.findByName (name);
        auto archive = catalogue.openModuleArchive (entry->uuid, nullptr);
        auto state = archive->loadValueTree ("default_preset.vt");
        const auto level = state.getChildWithProperty ("circuitname", "simplegainDb");
        // Makes sure that there is something to lose: the default has to differ from 0 dB by at
        // least 3, or the last check would prove little. If the circuit isn't found, the value
        // reads as 0 and this fails, too.
        EXPECT_GE (std::abs ((double) level["m_fGainDb"]), 3) << name;
        // Without this child the state looks like one saved before the gain stage was there.
        state.removeChild (level, nullptr);
        const jcModule module (host, std::move (archive), state, {}, entry->uuid, 0, 0, false);
        // 0 dB leaves the level of such a rig as it was. The value of the default preset must not
        // step in for the missing one, as the rig would then change by 3 dB or more.
        EXPECT_EQ ((double) module.getCircuitParameter ("m_fGainDb"), 0) << name;
    }
}

/** These parts got other values when there were rigs already, which don't name them. */
TEST (StarterModules, OlderRigsKeepTheirParts)
{
    setSharedFolder (dataFolder);
    registerEveryCircuitType();
    scanModuleCatalogue();
    const auto& catalogue = moduleCatalogue::getInstance();
    // The resistances that a module has to fall back on when a rig says nothing about the part.
    const struct
    {
        const char *module, *part;
        double ohms;
    } parts[] = { { "tq47", "R18", 39e3 },
                  { "tq47", "RPOT_PRESENCE", 10e3 },
                  { "Halcyon II", "RPOT_PRESENCE", 10e3 },
                  { "Angel", "R26", 330e3 } };
    for (const auto& [name, part, ohms] : parts)
    {
        OfflineHost host;
        const auto* entry = catalogue.findByName (name);
        auto archive = catalogue.openModuleArchive (entry->uuid, nullptr);
        auto state = archive->loadValueTree ("default_preset.vt");
        // A ValueTree is a handle to shared data, so removing the property from this copy also
        // removes it from the state. The part is taken out of each circuit, wherever it is named.
        for (auto circuit : state)
            circuit.removeProperty (part, nullptr);
        const jcModule module (host, std::move (archive), state, {}, entry->uuid, 0, 0, false);
        const auto code = toE24ComponentCode (module.getCircuitParameter (part));
        // One percent allows for rounding but not for a neighbour in the E24 series: 39 kOhm may
        // be off by 390 Ohm, while the next values are 36 and 43 kOhm.
        EXPECT_NEAR (ohmsOf (code), ohms, 0.01 * ohms) << name << " " << part;
        EXPECT_LE (taperOf (code), 1) << name << " " << part;
    }
}

/** Those that are simulated as a whole have no knob for their level. */
TEST (StarterModules, SimulatedAmplifiersAreEquallyLoudOnEveryChannel)
{
    const auto guitar = playPhrase (rate), bass = playBassLine (rate);
    for (const auto& file : dataFolder.getChildFile ("modules").findChildFiles (juce::File::findFiles, false, "*.sa"))
    {
        const jSimpleArchive archive (file.getFullPathName());
        const auto network = archive.loadXml ("circuitnetwork.xml", true);
        // Looks for a circuit by its stock name among the direct children of the network.
        const auto isHere = [&] (const char* type)
        { return network->getChildByAttribute ("stockname", type) != nullptr; };
        // Goes on with those modules that hold one of three simulations: one found by its name
        // anywhere in the text of the network, the other two by their stock names.
        if (!network->toString().contains ("vexmoor_model") && !isHere ("gk400rb_circuit") &&
            !isHere ("jc120h_circuit"))
            continue;
        const auto name = file.getFileNameWithoutExtension();
        Player player (RenderOptions::Source::module, name, rate);
        const auto& played = archive.loadXml ("meta.xml")->getStringAttribute ("kind") == "Bass" ? bass : guitar;
        // First as the module arrives, with the instrument of its kind and no control touched.
        EXPECT_NEAR (measureLoudness (player.play (played), rate), -12, 2) << name;
        const auto face = archive.loadXml ("gui_rack.xml");
        // Modules without a channel switch are done by now. The last channel is iMax itself, so
        // the loop includes it; the same player goes on from channel to channel.
        if (const auto* channels = face->getChildByAttribute ("MapName", "CHANNEL"))
            for (int channel = 1; channel <= channels->getIntAttribute ("iMax"); ++channel)
            {
                player.set ({ { "CHANNEL", channel } });
                EXPECT_NEAR (measureLoudness (player.play (guitar), rate), -12, 2) << name << ", channel " << channel;
            }
    }
}

/** The knobs and switches on a module's face, each at another share of its way in every round. */
static Player::Controls turnKnobs (const jSimpleArchive& archive, int round, double further)
{
    // Also counts the controls taken so far, which spreads their positions. Parts that are skipped
    // don't count, and what is skipped doesn't depend on the round or on how much further the
    // knobs are, so two lists for one face match index by index.
    Player::Controls controls;
    const auto face = archive.loadXml ("gui_pedal.xml");
    for (const auto* part : face->getChildIterator())
    {
        const auto name = part->getStringAttribute ("MapName");
        // Steps of 0.618, wrapped at 1, keep neighbouring knobs apart. In round 0 the first stands
        // at 0.2 and the second at 0.818; with 0.5 further they come to 0.7 and 0.318, half the
        // way off in either case.
        const double share =
            std::fmod (0.618 * (double) controls.size() * (round + 1) + 0.2 + 0.3 * round + further, 1);
        // Parts with fMax turn continuously. The others are told apart by iMax: 1 is a switch,
        // more is a list whose share is rounded to an entry, so 0.818 of 3 gives 2. Switches at
        // even places change with each round, those at odd places after two, so four rounds meet
        // all pairs of their settings.
        if (part->hasAttribute ("fMax"))
        {
            const double from = part->getDoubleAttribute ("fMin"), to = part->getDoubleAttribute ("fMax");
            // Ranges above zero are divided by ratio: half the way from 20 to 2000 is 200, not
            // 1010. Where an end is zero or negative no ratio exists, so the way is divided
            // evenly.
            controls.emplace_back (name, from > 0 && to > 0 ? from * std::pow (to / from, share)
                                                            : from + share * (to - from));
        }
        else if (name == "MODULE_ENABLE" || part->getStringAttribute ("bToggle") == "0")
            continue;                                                        // a push button acts when it is pressed
        else if (const int last = part->getIntAttribute ("iMax"); last == 1) // two rounds on, two off
            controls.emplace_back (name, (round >> (controls.size() % 2) & 1) != (further > 0 ? 1 : 0));
        else if (last > 1)
            controls.emplace_back (name, std::round (share * last));
    }
    return controls;
}

TEST (StarterPedals, EveryKnobDoesSomething)
{
    // A note, what hums and hisses after it, and a soft note.
    auto guitar = pluckString (220, 1.4, rate, 0.4f);
    // First the hum, 60 Hz at 0.0006, for what gates and noise do; then a note at 0.05, for what
    // treats soft playing differently from hard.
    for (const auto& [peak, hz] : { std::pair (0.0006f, 60.0), { 0.05f, 330.0 } })
    {
        const auto next = pluckString (hz, 0.5, rate, peak);
        guitar.insert (guitar.end(), next.begin(), next.end());
    }

    for (const auto& file : dataFolder.getChildFile ("modules").findChildFiles (juce::File::findFiles, false, "*.sa"))
    {
        const jSimpleArchive archive (file.getFullPathName());
        if (!archive.fileExists ("gui_pedal.xml") || archive.loadXml ("circuitnetwork.xml")->getNumChildElements() == 0)
            continue; // an amplifier, or the place for a plug-in, which is empty
        if (file.getFileName().startsWith ("Tone Match") || file.getFileName().startsWith ("Magpie"))
            continue; // the one first has to learn, the other wants a foot that moves
        // A new player for each set of controls, so that nothing but the controls can make a
        // difference. The results are compared sample by sample, which relies on equal settings
        // giving exactly equal output.
        const auto play = [&] (const Player::Controls& controls)
        {
            const auto name = file.getFileNameWithoutExtension();
            return Player (RenderOptions::Source::module, name, rate, controls, true).play (guitar);
        };

        // Some matter only while others are up or down.
        juce::StringArray dead;
        // Starts with all controls under suspicion; a name is struck off as soon as turning it
        // changes the sound. The positions don't matter here, just the names.
        for (const auto& control : turnKnobs (archive, 0, 0))
            dead.add (control.first);
        // Four rounds at most, each with the other knobs elsewhere, and fewer if all have been
        // heard before.
        for (int round = 0; round < 4 && !dead.isEmpty(); ++round)
        {
            const auto knobs = turnKnobs (archive, round, 0), turned = turnKnobs (archive, round, 0.5);
            // The sound with nothing turned, once per round, against which each single change is
            // held.
            const auto expected = play (knobs);
            for (size_t i = 0; i < knobs.size(); ++i)
            {
                auto controls = knobs;
                controls[i] = turned[i];
                // The name is looked up first, since && then spares the rendering for a knob that
                // has already been heard.
                if (dead.contains (knobs[i].first) && play (controls) != expected)
                    dead.removeString (knobs[i].first);
            }
        }
        EXPECT_TRUE (dead.isEmpty()) << file.getFileName() << ": " << dead.joinIntoString (", ");
    }
}

TEST (StarterModules, GainAddsOvertones)
{
    const struct
    {
        const char *module, *control;
        int channel; // -1 for a module without channels
        // The peak of the sine, chosen for each knob, as the modules differ in how soon they
        // distort.
        double peak;
    } knobs[] = {
        { "tq47", "GAIN_PRIMARY", 1, 0.01 },
        { "tq47", "GAIN_SECONDARY", 0, 0.01 },
        { "Meridian 30", "GAIN_PRIMARY", 1, 0.02 },
        { "Meridian 30", "GAIN_SECONDARY", 0, 0.1 },
        { "Tarvik K20", "GAIN_PRIMARY", 1, 0.05 },
        { "Tarvik K20", "GAIN_SECONDARY", 0, 0.1 },
        { "Jackdaw 15", "GAIN_PRIMARY", -1, 0.1 },
        { "Rivureda Viru", "GAIN_PRIMARY", 1, 0.02 },
        { "Rivureda Viru", "GAIN_SECONDARY", 0, 0.02 },
        { "Dadov", "GAIN_PRIMARY", 2, 0.05 },
        { "Angel", "GAIN_PRIMARY", 3, 0.02 },
        { "Angel", "GAIN_SECONDARY", 1, 0.02 },
        { "ACM 900", "DRIVE", -1, 0.02 },
        { "Tundra 100", "GAIN_PRIMARY", -1, 0.25 },
        { "Dustline", "GAIN_PRIMARY", -1, 0.02 },
        { "Vav EV30", "GAIN_PRIMARY", -1, 0.05 },
        { "Halcyon II", "GAIN_PRIMARY", 1, 0.02 },
        { "KMQ II", "GAIN_PRIMARY", 2, 0.02 },
        { "rz28", "GAIN_SECONDARY", 1, 0.05 },
        { "MP 50", "GAIN_PRIMARY", 1, 0.1 },
        { "Lumen 20", "GAIN_PRIMARY", -1, 0.02 },
        { "Tarvik HG18", "GAIN_PRIMARY", 1, 0.05 },
        { "tq47+", "GAIN_PRIMARY", 1, 0.005 },
        { "Magnolia 22", "GAIN_PRIMARY", -1, 0.1 },
        { "Verdell", "DRIVE", -1, 0.02 },
        { "Warden", "DRIVE", -1, 0.02 },
        { "Nettle", "DRIVE", -1, 0.02 },
        { "Coal Hole", "DRIVE", -1, 0.02 },
        { "Ridgeford", "DRIVE", -1, 0.02 },
    };
    for (const auto& knob : knobs)
    {
        SCOPED_TRACE (juce::String (knob.module) + " " + knob.control);
        // Starts nearly closed. The channel joins the same list, so both are set before the player
        // is prepared.
        Player::Controls controls{ { knob.control, 0.1 } };
        if (knob.channel >= 0)
            controls.emplace_back ("CHANNEL", knob.channel);
        Player player (RenderOptions::Source::module, knob.module, rate, controls);

        // The share of overtones is relative to the tone itself, from 400 to 2400 Hz here, so more
        // volume alone does not raise it.
        const auto [softTone, softOvertones] = measure (player, 200, knob.peak);
        player.set ({ { knob.control, 0.9 } });
        const auto [hardTone, hardOvertones] = measure (player, 200, knob.peak);
        EXPECT_GT (hardTone, softTone);
        EXPECT_GT (hardOvertones, 2 * softOvertones);
        // Twice next to nothing is still nothing: a share that goes from 0.00001 to 0.00003 would
        // pass the line above, so at least one percent is asked for as well.
        EXPECT_GT (hardOvertones, 0.01);
    }
}

TEST (StarterModules, ToneKnobsMoveTheirBand)
{
    const struct
    {
        const char *module, *control;
        // The band the knob is named after, another one for comparison, and by how much the first
        // has to rise.
        double hz, otherHz, least; // dB
    } knobs[] = { { "tq47", "BASS", 80, 2500, 3 },
                  { "tq47", "MID", 500, 80, 2 },
                  { "tq47", "TREBLE", 3000, 100, 5 },
                  { "tq47", "PRESENCE", 4000, 300, 1.5 },
                  { "tq47", "RESONANCE", 80, 1000, 1 },
                  { "Meridian 30", "BASS", 80, 2500, 3 },
                  { "Meridian 30", "MID", 500, 80, 2 },
                  { "Meridian 30", "TREBLE", 3000, 100, 5 },
                  { "Tarvik K20", "BASS", 80, 2500, 3 },
                  { "Tarvik K20", "MID", 500, 80, 2 },
                  { "Tarvik K20", "TREBLE", 3000, 100, 5 },
                  { "Jackdaw 15", "BASS", 80, 2500, 3 },
                  { "Jackdaw 15", "MID", 500, 80, 2 },
                  { "Jackdaw 15", "TREBLE", 3000, 100, 5 },
                  { "Rivureda Viru", "BASS", 80, 2500, 3 },
                  { "Rivureda Viru", "MID", 500, 80, 2 },
                  { "Rivureda Viru", "TREBLE", 3000, 100, 5 },
                  { "Dadov", "BASS", 80, 2500, 3 },
                  { "Dadov", "MID", 500, 80, 2 },
                  { "Dadov", "TREBLE", 3000, 100, 5 },
                  { "Angel", "BASS", 80, 2500, 3 },
                  { "Angel", "MID", 500, 80, 2 },
                  { "Angel", "TREBLE", 3000, 100, 5 },
                  { "ACM 900", "BASS", 80, 2500, 3 },
                  { "ACM 900", "MID", 500, 80, 2 },
                  { "ACM 900", "TREBLE", 3000, 100, 5 },
                  { "Tundra 100", "BASS", 80, 2500, 3 },
                  { "Tundra 100", "MID", 500, 80, 2 },
                  { "Tundra 100", "TREBLE", 3000, 100, 5 },
                  { "Dustline", "BASS", 80, 2500, 3 },
                  { "Dustline", "MID", 500, 80, 2 },
                  { "Dustline", "TREBLE", 3000, 100, 5 },
                  { "LH1000", "BASS", 80, 2500, 3 },
                  { "LH1000", "MID", 500, 80, 2 },
                  { "LH1000", "TREBLE", 3000, 100, 5 },
                  { "Halcyon II", "BASS", 80, 2500, 3 },
                  { "Halcyon II", "MID", 500, 80, 2 },
                  { "Halcyon II", "TREBLE", 3000, 100, 5 },
                  { "KMQ II", "BASS", 80, 2500, 3 },
                  { "KMQ II", "MID", 500, 80, 2 },
                  { "KMQ II", "TREBLE", 3000, 100, 5 },
                  { "rz28", "BASS", 80, 2500, 3 },
                  { "rz28", "MID", 500, 80, 2 },
                  { "rz28", "TREBLE", 3000, 100, 5 },
                  { "MP 50", "BASS", 80, 2500, 3 },
                  { "MP 50", "MID", 500, 80, 2 },
                  { "MP 50", "TREBLE", 3000, 100, 5 },
                  { "Tarvik HG18", "BASS", 80, 2500, 3 },
                  { "Tarvik HG18", "MID", 500, 80, 2 },
                  { "Tarvik HG18", "TREBLE", 3000, 100, 5 },
                  { "Magnolia 22", "BASS", 80, 2500, 3 },
                  { "Magnolia 22", "MID", 500, 80, 2 },
                  { "Magnolia 22", "TREBLE", 3000, 100, 5 },
                  { "Lumen 20", "BASS", 80, 2500, 3 },
                  { "Lumen 20", "TREBLE", 3000, 100, 5 },
                  { "Vav EV30", "TREBLE", 5000, 100, 5 },
                  { "tq47+", "BASS", 80, 2500, 3 },
                  { "Straight Road", "PRESENCE", 5000, 300, 4 },
                  { "Foxglove", "PRESENCE", 5000, 300, 4 },
                  { "Verdell", "TONE", 2500, 200, 4 },
                  { "Ridgeford", "TONE", 2500, 200, 4 },
                  { "Coal Hole", "TONE", 2500, 200, 4 } };
    for (const auto& knob : knobs)
    {
        SCOPED_TRACE (juce::String (knob.module) + " " + knob.control);
        Player player (RenderOptions::Source::module, knob.module, rate);
        // Gives the level in both bands at one position. The sine is very soft, 74 dB below full
        // scale, so that the knob is judged by its filter and not by distortion. The position is
        // passed on as the value, without the taper of the face.
        const auto measureBoth = [&] (double position)
        {
            player.set ({ { knob.control, position } });
            return std::pair{ toDb (measure (player, knob.hz, 0.0002).first),
                              toDb (measure (player, knob.otherHz, 0.0002).first) };
        };
        const auto low = measureBoth (0.1), high = measureBoth (0.9);
        EXPECT_GT (high.first - low.first, knob.least);
        // Tells a tone knob from a volume knob. 8 dB more at 80 Hz with 2 dB at 2500 Hz passes; 5
        // dB more in both does not. The other band may move either way, hence the absolute value.
        EXPECT_GT (high.first - low.first, std::abs (high.second - low.second)) << "its own band most";
    }
}

/** What a player hears when he turns a knob to its middle, and on to its end. */
TEST (StarterModules, KnobsWorkOnBothHalvesOfTheirWay)
{
    const struct
    {
        const char *module, *control;
        double hz, peak;
        int channel; // -1 for a module without channels
    } knobs[] = { { "tq47", "MASTER", 440, 0.1, 1 },
                  { "tq47", "MASTER_SECONDARY", 440, 0.1, 0 },
                  { "Halcyon II", "RESONANCE", 80, 0.0002, 0 },
                  { "KMQ II", "RESONANCE", 160, 0.0002, 0 },
                  { "Dadov", "RESONANCE", 240, 0.0002, 0 },
                  { "Angel", "RESONANCE", 80, 0.0002, 0 },
                  { "tq47", "PRESENCE", 4000, 0.0002, 0 },
                  { "Halcyon II", "PRESENCE", 4000, 0.0002, 0 },
                  { "Dadov", "PRESENCE", 4000, 0.0002, 0 },
                  { "Rivureda Viru", "PRESENCE", 4000, 0.0002, 1 },
                  { "MP 50", "PRESENCE", 4000, 0.0002, 0 },
                  { "Teasel", "TREBLE", 6300, 0.0002, -1 },
                  { "Top Gate", "TREBLE", 6300, 0.0002, -1 },
                  { "Lumen 20", "TREBLE", 6300, 0.0002, -1 },
                  { "Four Seasons", "RESONANCE", 80, 0.0002, 0 },
                  { "Lychgate", "BASS", 80, 0.0002, 0 } };
    for (const auto& [module, control, hz, peak, channel] : knobs)
    {
        const auto file = dataFolder.getChildFile ("modules/" + juce::String (module) + ".sa");
        const auto face = jSimpleArchive (file.getFullPathName()).loadXml ("gui_rack.xml");
        // Points into the face, which therefore has to stay alive as long as measureAt() is
        // called.
        const auto* knob = face->getChildByAttribute ("MapName", control);

        Player player (RenderOptions::Source::module, module, rate);
        // Channels are chosen before the first measurement, as all three must be taken on the same
        // one.
        if (channel >= 0)
            player.set ({ { "CHANNEL", channel } });
        const auto measureAt = [&] (double place)
        {
            player.set ({ { control, findValue (*knob, place) } });
            return toDb (measure (player, hz, peak).first);
        };
        const auto low = measureAt (0.1), middle = measureAt (0.5), high = measureAt (1);
        // Each half needs more than 15 percent of the whole change in dB. From -40 to -20 dB that
        // is 3 dB: a middle at -36 passes, one at -38 doesn't. A knob that falls on either half
        // fails as well.
        EXPECT_GT (std::min (middle - low, high - middle), 0.15 * (high - low)) << module << " " << control;
    }
}

/** Each knob and switch jumps to its other end and back while a tone rings. */
static void expectSmoothJumps (const juce::File& archive)
{
    // The lengths used below hold whole periods, 44 in 0.1 s and 132 in 0.3 s. As each sine starts
    // at phase zero, one call follows the other without a jump in the input that could pass for a
    // click.
    const auto play = [] (Player& player, double seconds) { return player.play (playSine (440, seconds, rate, 0.05)); };
    // Where bands are flat and compressors idle, no crack could be heard.
    Player::Controls audible;
    // Used to set just those controls that this module has.
    const auto all = findControls (archive, { "f" });
    for (const auto& [control, value] : Player::Controls{ { "LOW_GAIN", 12 },
                                                          { "LOW_MID_GAIN", 12 },
                                                          { "HIGH_MID_GAIN", 12 },
                                                          { "HIGH_GAIN", 12 },
                                                          { "THRESHOLD", -40 },
                                                          { "RATIO", 10 } })
        if (all.contains (control))
            audible.emplace_back (control, value);

    // These get the tighter limit below, 1.52 or about 3.6 dB, while the rest may reach twice the
    // level, 6 dB.
    const auto stageControls = findStageControls (archive);
    for (const auto& control : findControls (archive, { "POSITION_", "SWITCH_", "i" }))
    {
        // A supply that sags gives way by up to 3.6 dB after a volume was opened; detuned voices beat.
        const float loudest = stageControls.contains (control) ? 1.52f : 2.0f;
        // A player for each control, which starts at 0 with the others as they come, apart from
        // those made audible above.
        auto start = audible;
        start.emplace_back (control, 0);
        Player player (RenderOptions::Source::module, archive.getFileNameWithoutExtension(), rate, start);
        play (player, 0.5); // until its first echo is there, too
        // To the other end and back, as a fade may work in one direction and crack in the other.
        for (const int position : { 1, 0 })
        {
            const auto before = play (player, 0.1);
            player.set ({ { control, position } });
            auto after = play (player, 0.3);
            // Puts the last sample before the jump in front, or a step right where the control
            // moves would go unnoticed.
            after.insert (after.begin(), before.back());

            // The last 0.1 s, when the new position has settled. A switch may well change the
            // level, so the transition is held against the louder of the two steady sounds and not
            // against the old one alone.
            const auto end = std::span (after).last (before.size());
            SCOPED_TRACE (archive.getFileName() + " " + control + " to " + juce::String (position));
            EXPECT_LT (measurePeak (after), loudest * std::max (measurePeak (before), measurePeak (end)));
            // Behind CHARACTER, whole amplifiers change places at once: that is heard, but no crack.
            const float steepest = control == "CHARACTER" ? 3.5f : 2.0f;
            // A crack is a step between neighbouring samples that the tone itself doesn't have.
            // The sine at 0.05 moves by at most 0.0029 per sample, so if it passed unchanged, a
            // step above 0.0058 would fail.
            EXPECT_LT (measureStep (after), steepest * std::max (measureStep (before), measureStep (end)));
        }
    }
}

TEST (StarterModules, KnobsAndSwitchesNeverClick)
{
    // A future from std::async waits in its destructor, so the test does not end before the last
    // module is done.
    std::vector<std::future<void>> modules; // side by side, since who turns a switch waits for its fade
    for (const auto& file : dataFolder.getChildFile ("modules").findChildFiles (juce::File::findFiles, false, "*.sa"))
        modules.push_back (std::async (std::launch::async, expectSmoothJumps, file));
}

TEST (StarterEffects, GateClosesBetweenTheNotes)
{
    Player gate (RenderOptions::Source::module, "Latchkey", rate);
    // The gate is open at 0.1 and lets the tone through unchanged to within 0.5 dB. The soft tone
    // follows on the same player, so the gate has to close within the quarter of a second that
    // measure() leaves out.
    EXPECT_NEAR (toDb (measure (gate, 200, 0.1).first / 0.1), 0, 0.5);
    EXPECT_LT (toDb (measure (gate, 200, 0.0001).first / 0.0001), -12);
}

TEST (StarterEffects, CompanderSqueezesOrPullsApart)
{
    // The two tones lie 20 dB apart, which is what an untouched signal would give. Squeezed they
    // have to come within 8 dB; pulled apart they must exceed 30.
    const auto rangeAt = [] (double ratio)
    {
        Player compander (RenderOptions::Source::module, "Concertina", rate, { { "RATIO", ratio } });
        const auto soft = measure (compander, 200, 0.05).first; // in this order: the follower rises faster
        return toDb (measure (compander, 200, 0.5).first / soft);
    };
    EXPECT_LT (rangeAt (0.75), 8);
    EXPECT_GT (rangeAt (0), 30);
}

TEST (StarterEffects, EchoComesInItsTimeAndAgain)
{
    Player delay (RenderOptions::Source::module, "Footfall", rate,
                  { { "DELAY", 109 }, { "FEEDBACK", 1 }, { "MIX", 1 } });
    // Two seconds of silence with one pulse at 1.25 s, so the delay has settled before it and
    // echoes have room after it.
    std::vector<float> signal (96000);
    signal[60000] = 1;
    signal = delay.play (signal);
    const auto echo = 60000 + int (0.109 * rate) + 1;
    EXPECT_NEAR (signal[60000], 1, 0.01);
    EXPECT_NEAR (signal[size_t (echo)], 1, 0.01);
    // The second echo is as far behind the first as that one is behind the pulse, and one sample
    // more. Even with the feedback at 1 it comes back at 0.9, so the echoes die away.
    EXPECT_NEAR (signal[size_t (2 * echo - 60000 + 1)], 0.9, 0.01);
}

TEST (StarterEffects, WahGoesOffAtTheToe)
{
    Player wah (RenderOptions::Source::module, "Magpie Wah", rate, { { "PEDAL", 0.2 } });
    const double on = measure (wah, 2000, 0.1).first;
    // Reaching the toe switches the effect off, and the sine comes out at the 0.1 it went in with.
    wah.set ({ { "PEDAL", 1 } });
    EXPECT_NEAR (measure (wah, 2000, 0.1).first, 0.1, 0.001) << "the pedal is bypassed";
    // Moving back doesn't switch it on again: the toe toggles, and the position alone does not
    // decide.
    wah.set ({ { "PEDAL", 0.2 } });
    EXPECT_NEAR (measure (wah, 2000, 0.1).first, 0.1, 0.001);
    // Down to the toe and back in a single call, with no sound in between. The list keeps the
    // order and both entries for the same control, so the wah sees the toe again and returns to
    // the level of the start.
    wah.set ({ { "PEDAL", 1 }, { "PEDAL", 0.2 } });
    EXPECT_NEAR (measure (wah, 2000, 0.1).first, on, 0.001);
}
