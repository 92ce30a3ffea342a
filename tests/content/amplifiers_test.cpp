// Amplifiers as they answer to the hand: each knob, hard chords, and feedback.

#include "act/testtone.h"
#include "content/listener.h"
#include "engine/modules/modulecatalogue.h"
#include "engine/modules/offlinehost.h"
#include "engine/modules/stereobuffer.h"

#include <future>
#include <map>

/** Tries out all amplifiers, several at a time. */
static void expectOfEachAmplifier (void (*expectation) (const juce::File& archive))
{
    // Futures from std::async wait in their destructor, so the function doesn't return before each
    // expectation has run.
    std::vector<std::future<void>> modules;
    for (const auto& file : dataFolder.getChildFile ("modules").findChildFiles (juce::File::findFiles, false, "*.sa"))
    {
        const jSimpleArchive archive (file.getFullPathName());
        // A module that plays clones waits for one.
        const auto isClone = archive.loadFileAsString ("circuitnetwork.xml").contains ("act_profiler");
        if (archive.loadXml ("meta.xml")->getStringAttribute ("categories") == "Amps" && !isClone)
            modules.push_back (std::async (std::launch::async, expectation, file));
    }
    // Without this, a missing or empty folder would pass unnoticed.
    EXPECT_GE (modules.size(), 12u);
}

/** Each knob and switch of an amplifier is heard in at least one of its channels. */
static void expectLivingKnobs (const juce::File& archive)
{
    const auto face = jSimpleArchive (archive.getFullPathName()).loadXml ("gui_rack.xml");
    std::map<juce::String, double> ends; // where each control goes
    Player::Controls middle;             // and where it comes from
    int lastChannel = 0;
    for (const auto* part : face->getChildIterator())
    {
        // CHANNEL gets no entry in ends, because the rounds below go through the channels. A
        // control with an fMax is a knob and has a middle; one with only an iMax is a switch,
        // apart from NOTE, which is treated like a knob.
        const auto name = part->getStringAttribute ("MapName");
        if (name.startsWithChar ('i') && juce::CharacterFunctions::isUpperCase (name[1]))
            continue; // it makes a measurement, and no sound
        if (name == "CHANNEL")
            lastChannel = part->getIntAttribute ("iMax");
        else if (part->hasAttribute ("fMax"))
        {
            ends[name] = findValue (*part, 0.1);
            middle.emplace_back (name, findValue (*part, 0.7));
        }
        else if (const int last = part->getIntAttribute ("iMax"); name == "NOTE")
        {
            // Integer division gives a whole position: with a last one of 7, NOTE goes from 7 to
            // 3.
            ends[name] = last / 2;
            middle.emplace_back (name, last);
        }
        else if (last > 0 && name != "MODULE_ENABLE")
            ends[name] = last;
    }

    Player player (RenderOptions::Source::module, archive.getFileNameWithoutExtension(), rate, middle);
    const auto note = pluckString (196, 0.25, rate, 0.3f);
    const auto play = [&]
    {
        player.play (note); // whatever was switched has faded, and the supply has settled
        return player.play (note);
    };
    const auto switchTo = [&] (double position) // all that have no middle
    {
        for (const auto& [name, end] : ends)
            if (std::none_of (middle.begin(), middle.end(), [&] (const auto& c) { return c.first == name; }))
                player.set ({ { name, position } });
    };

    // Holds the controls that nobody has heard yet. A single audible change in any round takes a
    // name out, and what remains at the end is reported.
    std::set<juce::String> dead;
    for (const auto& control : ends)
        dead.insert (control.first);
    // Each channel gets three rounds: switches off, switches on, and switches on with SYNC off.
    // With two channels there are six, and round 4 plays channel 1 with the switches on. The loop
    // ends early once every control was heard.
    for (int round = 0; round < 3 * (lastChannel + 1) && !dead.empty(); ++round)
    {
        const int switches = round % 3 > 0;
        if (lastChannel > 0)
            player.set ({ { "CHANNEL", round / 3 } });
        switchTo (switches);
        if (round % 3 == 2 && ends.contains ("SYNC")) // which takes the speed from its knob
            player.set ({ { "SYNC", 0 } });
        play();
        // Goes through a copy, because names are erased from dead inside the loop.
        for (const auto& name : std::set (dead))
        {
            const auto before = play();
            const auto start =
                std::find_if (middle.begin(), middle.end(), [&] (const auto& c) { return c.first == name; });
            // A control without a middle is a switch. It moves to 0 if this round has it on, and
            // otherwise to its last position; a knob moves to its end in either case.
            const auto isSwitch = start == middle.end();
            player.set ({ { name, isSwitch && switches > 0 ? 0 : ends[name] } });
            const auto after = play();
            // Puts the control back and plays once more, so that the next comparison starts from
            // the same state.
            player.set ({ { name, isSwitch ? switches : start->second } });
            play();

            // No two notes are the same: the mains hum in the supply, and a vibrato sways.
            const auto again = play();
            // Sums of squares: what the control changed, what differs between two notes with equal
            // settings, and the note itself for scale.
            double change = 0, hum = 0, all = 0;
            for (size_t i = 0; i < before.size(); ++i)
            {
                change += std::pow (before[i] - after[i], 2);
                hum += std::pow (before[i] - again[i], 2);
                all += std::pow (before[i], 2);
            }
            // More than a thousandth of the energy, or -30 dB, between two equal notes means that
            // the sound moves by itself.
            const auto sways = hum > 0.001 * all;
            // 0.0004 of the energy is 2 percent of the amplitude. In a steady sound the change
            // must also have more than four times the energy of the hum, which is twice its
            // amplitude. Where the sound sways, that comparison would hide real changes and is
            // left out.
            if (change > 0.0004 * all && (sways || change > 4 * hum))
                dead.erase (name);
        }
    }
    for (const auto& name : dead)
        ADD_FAILURE() << archive.getFileName() << ": nobody hears " << name;
}

TEST (StarterAmplifiers, EveryKnobDoesSomething) { expectOfEachAmplifier (expectLivingKnobs); }

/** How loud an amplifier comes, in each of its channels, behind the cabinet that it brings along. */
static std::vector<double> measureChannels (const juce::File& file, const std::vector<float>& played)
{
    const jSimpleArchive archive (file.getFullPathName());
    const auto meta = archive.loadXml ("meta.xml");
    Player amplifier (RenderOptions::Source::module, file.getFileNameWithoutExtension(), rate);
    Player cabinet (RenderOptions::Source::module, "Cabinet", rate);
    // The amplifier's own archive names the cabinet and the microphone, so each one is measured
    // through the pair meant for it.
    cabinet.choose ("CABINET", meta->getStringAttribute ("rir2cab"));
    cabinet.choose ("MICROPHONE", meta->getStringAttribute ("rir2mike"));

    std::vector<double> channels;
    const auto face = archive.loadXml ("gui_rack.xml");
    const auto* choice = face->getChildByAttribute ("MapName", "CHANNEL");
    // An amplifier without a CHANNEL control is measured once, as channel 0.
    for (int channel = 0; channel <= (choice != nullptr ? choice->getIntAttribute ("iMax") : 0); ++channel)
    {
        if (choice != nullptr)
            amplifier.set ({ { "CHANNEL", channel } });
        // Half a second of silence goes through both, so that the last channel's tail and the
        // switching don't enter the measurement.
        cabinet.play (amplifier.play (std::vector<float> ((size_t) (rate / 2))));
        channels.push_back (measureLoudness (cabinet.play (amplifier.play (played)), rate));
    }
    return channels;
}

static std::vector<float> playDemo (bool onBass, float peak)
{
    const auto demo = testtone::loadDemo (onBass, rate);
    // Takes the first six seconds, so the demo must be at least that long. peak is a factor on its
    // samples.
    std::vector<float> played (demo.begin(), demo.begin() + (int) (6 * rate));
    for (auto& sample : played)
        sample *= peak;
    return played;
}

TEST (StarterAmplifiers, ArriveEquallyLoud)
{
    // The folder and the circuit types are shared by all players, so they are set up before the
    // first thread starts.
    setSharedFolder (dataFolder);
    registerEveryCircuitType();
    const auto guitar = playDemo (false, 0.25f), bass = playDemo (true, 0.25f);

    // std::async copies its arguments, and std::cref spares each thread a copy of the demo. The
    // futures are declared after guitar and bass and so are destroyed before them, which keeps the
    // references valid while a thread still runs.
    std::map<juce::String, std::future<std::vector<double>>> amplifiers;
    for (const auto& file : dataFolder.getChildFile ("modules").findChildFiles (juce::File::findFiles, false, "*.sa"))
        if (const auto meta = jSimpleArchive (file.getFullPathName()).loadXml ("meta.xml");
            meta->hasAttribute ("rir2cab"))
            amplifiers[file.getFileName()] =
                std::async (std::launch::async, measureChannels, file,
                            std::cref (meta->getStringAttribute ("kind") == "Bass" ? bass : guitar));
    EXPECT_GE (amplifiers.size(), 60u);

    // Sorted by loudness, so the first entry is the softest channel of all and the last one the
    // loudest. Each amplifier enters with its two extremes, and the names serve only for the
    // message.
    std::map<double, juce::String> all;
    for (auto& [name, future] : amplifiers)
    {
        const auto channels = future.get();
        const auto [softest, loudest] = std::minmax_element (channels.begin(), channels.end());
        EXPECT_LT (*loudest - *softest, 4) << name;
        all[*softest] = all[*loudest] = name;
    }
    EXPECT_LT (all.rbegin()->first - all.begin()->first, 6)
        << all.begin()->second << " is softer than " << all.rbegin()->second;
}

/** Their last channel plays a soft hand nearly as loud as a hard one. */
TEST (StarterAmplifiers, ThoseForHighGainSustain)
{
    setSharedFolder (dataFolder);
    registerEveryCircuitType();
    // Half the amplitude is 6 dB less at the input. At the output, less than 3 dB of that may be
    // left.
    const auto hard = playDemo (false, 0.25f), soft = playDemo (false, 0.125f);
    int amplifiers = 0;
    for (const auto& file : dataFolder.getChildFile ("modules").findChildFiles (juce::File::findFiles, false, "*.sa"))
        if (const auto meta = jSimpleArchive (file.getFullPathName()).loadXml ("meta.xml");
            meta->hasAttribute ("rir2cab") && meta->getStringAttribute ("kind") == "High gain")
        {
            ++amplifiers;
            EXPECT_LT (measureChannels (file, hard).back() - measureChannels (file, soft).back(), 3)
                << file.getFileName();
        }
    EXPECT_GE (amplifiers, 8);
}

/** A hard chord takes 1 to 3 dB from itself, and half a second later they are back. */
static void expectSag (Player& player)
{
    const auto strike = [&]
    {
        const auto out = player.play (playSine (220, 0.5, rate, 0.25));
        const auto levelAt = [&] (double seconds) {
            // The window of a 55th of a second holds four whole periods of 220 Hz.
            return toDb (
                measureTone (std::span (out).subspan ((size_t) (seconds * rate), (size_t) (rate / 55)), 220, rate));
        };
        // The attack is taken after 10 ms, and the sustained level after 300 ms, while the tone of
        // half a second still sounds.
        return std::pair{ levelAt (0.01), levelAt (0.3) };
    };
    const auto pause = [&] { player.play (std::vector<float> ((size_t) (rate / 2))); };

    // Lets the player settle first, so that the first strike meets a rested amplifier, like the
    // second one after its own pause.
    pause();
    const auto [attack, sustain] = strike();
    EXPECT_GT (attack - sustain, 1);
    EXPECT_LT (attack - sustain, 3);
    pause();
    EXPECT_NEAR (strike().first, attack, 0.5);
}

TEST (StarterAmplifiers, TheJackdawSagsUnderAHardChordAndRecovers)
{
    Player amplifier (RenderOptions::Source::module, "Jackdaw 15", rate,
                      { { "GAIN_PRIMARY", 0.5 }, { "MASTER", 0.8 } });
    expectSag (amplifier);
    // In a whole rig, the sag has to come through everything else in the preset as well.
    for (const auto& preset : getPresets())
        if (preset.name == "Back Porch")
        {
            Player rig (RenderOptions::Source::preset, preset.file, rate);
            expectSag (rig);
        }
}

static constexpr std::array amplifiersWithFeedback{ "tq47",        "Meridian 30", "Tarvik K20", "Jackdaw 15",
                                                    "ACM 900",     "Angel",       "Dadov",      "Dustline",
                                                    "Halcyon II",  "KMQ II",      "MP 50",      "Rivureda Viru",
                                                    "Tarvik HG18", "Tundra 100",  "rz28",       "tq47+" };

TEST (StarterAmplifiers, FeedbackNeverHowls)
{
    for (const double sampleRate : { 44100.0, 96000.0 })
        for (const auto* module : amplifiersWithFeedback)
        {
            Player player (RenderOptions::Source::module, module, sampleRate);
            const auto controls =
                findStageControls (dataFolder.getChildFile ("modules/" + juce::String (module) + ".sa"));
            for (const double presence : { 0.0, 1.0 })
                for (const double resonance : { 0.0, 1.0 })
                {
                    // A control that the amplifier lacks is tried only at 0, where nothing is set.
                    // Without PRESENCE and RESONANCE a single pass remains instead of four equal
                    // ones.
                    if ((presence > 0 && controls.count ("PRESENCE") == 0) ||
                        (resonance > 0 && controls.count ("RESONANCE") == 0))
                        continue;
                    if (controls.count ("PRESENCE") > 0)
                        player.set ({ { "PRESENCE", presence } });
                    if (controls.count ("RESONANCE") > 0)
                        player.set ({ { "RESONANCE", resonance } });

                    auto signal = pluckString (110, 0.1, sampleRate, 0.5f);
                    signal.resize ((size_t) (0.7 * sampleRate)); // the coupling capacitors take their time
                    const auto out = player.play (signal);
                    float rest = 0;
                    // Looks at the last tenth only, from 0.63 to 0.7 seconds. By then the string
                    // is silent, and whatever is louder than 0.01 feeds itself.
                    for (size_t i = out.size() * 9 / 10; i < out.size(); ++i)
                        rest = std::max (rest, std::abs (out[i]));
                    EXPECT_LT (rest, 0.01) << module << " " << sampleRate << " " << presence << " " << resonance;
                }
        }
}

/** The impedance of a speaker rises to the top, and with it what the feedback has to hold. */
TEST (StarterAmplifiers, FeedbackNeverHowlsBehindASpeaker)
{
    setSharedFolder (dataFolder);
    registerEveryCircuitType();
    scanModuleCatalogue();
    const auto& catalogue = moduleCatalogue::getInstance();
    for (const auto* name : amplifiersWithFeedback)
    {
        OfflineHost host;
        host.sampleRate = 96000; // without resampling, the output shows everything that the power tubes do
        const auto* entry = catalogue.findByName (name);
        jcModule module (host, catalogue.openModuleArchive (entry->uuid, nullptr), juce::ValueTree(),
                         juce::MemoryBlock(), entry->uuid, 0, 0, false);
        module.setChannelsInUse (1);
        // Set before reprepare(), like the number of channels and the master volume, so that the
        // module is prepared with them in place.
        module.setCircuitParameter ("iImpedanceAlgorithm", 0); // the whole speaker behind the tubes: bears least
        module.handleParameter ("MASTER", 1, false);
        module.reprepare();

        stereobuffer block;
        block.allocate (512);
        block.channelsInUse = 1;
        // Three curves with different rises: one in the bass with a gentle one above, a steep one
        // of 20 dB, and two that add up towards the top.
        for (const auto* impedance : { "t=eq f=112 q=1.1 db=9, t=hs f=2000 q=0.5 db=6", "t=hs f=1500 q=0.5 db=20",
                                       "t=hs f=500 q=0.5 db=14, t=eq f=20000 q=1 db=18" })
            for (const int end : { 0, 1 })
            {
                module.handleParameter ("PRESENCE", end, false);
                module.handleParameter ("DAMPING", end, false);
                // Every circuit gets the news, because the test doesn't look for the one that the
                // speaker hangs on.
                for (auto* circuit : module.getCircuits())
                    circuit->parameterChanged ("SpeakerImpedanceGen2", impedance);
                // Ten blocks of a small constant and ten of silence, each half about 53 ms at
                // 96000 Hz. Switching it on and off pushes the loop twice, and then it has to come
                // to rest by itself.
                for (int i = 0; i < 20; ++i)
                {
                    block.left.fill (i < 10 ? 1e-3f : 0.0f, 0, 512);
                    module.processBlock (block, nullptr, nullptr, nullptr, nullptr, 512, 1, true);
                }
                // processBlock() works in place, so the block now holds the last output. A loop
                // that howls would still be swinging there.
                EXPECT_LT (measureStep (std::span (block.left.data(), 512)), 1e-3f)
                    << name << " with presence and damping at " << end << " and " << impedance;
            }
    }
}

/** Overtones above half the rate at which an amplifier runs fold back to where they are no overtones. */
static void expectNoFalseTones (const juce::File& archive)
{
    const auto name = archive.getFileNameWithoutExtension();
    Player player (RenderOptions::Source::module, name, rate);
    const auto face = jSimpleArchive (archive.getFullPathName()).loadXml ("gui_rack.xml");
    const auto* choice = face->getChildByAttribute ("MapName", "CHANNEL");
    for (int channel = choice != nullptr ? choice->getIntAttribute ("iMax") : 0; channel >= 0; --channel)
    {
        if (choice != nullptr)
            player.set ({ { "CHANNEL", channel } });
        // The higher the tone, the softer it is played. All three are even numbers of Hz, so half
        // a second holds whole periods of each, for example 507 of 1014 Hz. A round 1000 Hz would
        // be useless at a rate of 48000, because its overtones fold back exactly onto other
        // overtones.
        for (const auto& [hz, peak] :
             { std::pair{ 1014.0, 0.1 }, { 2502.0, 0.05 }, { 5002.0, 0.025 } }) // as in a guitar
        {
            const auto out = player.play (playSine (hz, 1, rate, peak));
            // Only the second half is measured, when the onset is over.
            std::vector<float> heard (out.begin() + (long) out.size() / 2, out.end());
            const double slide = juce::MathConstants<double>::twoPi / (double) heard.size();
            // This window rises from 0 to 2 and averages 1, so a steady tone keeps its level.
            for (size_t i = 0; i < heard.size(); ++i) // a supply that still gives way would smear the tone
                heard[i] *= (float) (1 - std::cos (slide * (double) i));
            double tone = 0, wrong = 0;
            // The remainder tells where an overtone is heard. At a rate of 48000, the 30th of 1014
            // Hz would lie at 30420 and folds back to 17580, between the true overtones at 17238
            // and 18252. What lands at 20000 Hz or above is left out as inaudible.
            for (int i = 1; i <= 200; ++i)
                if (const double heardAt = std::abs (std::remainder (i * hz, rate)); heardAt < 20000)
                {
                    // An overtone below half the rate is a true one and counts for tone; one above
                    // it was folded and counts for wrong. Only the loudest of each kind is kept.
                    auto& loudest = i * hz < rate / 2 ? tone : wrong;
                    loudest = std::max (loudest, measureTone (heard, heardAt, rate));
                }
            // At -50 dB the loudest false tone has about 0.3 percent of the amplitude of the
            // loudest true one.
            EXPECT_LT (toDb (wrong / tone), -50) << name << ", channel " << channel << ", at " << hz << " Hz";
        }
    }
}

TEST (StarterAmplifiers, BringNoFalseTones) { expectOfEachAmplifier (expectNoFalseTones); }
