// Whatever a player switches while a note rings: nothing clicks.

#include "content/signals.h"
#include "engine/core/audioprocessorgig.h"
#include "engine/jcengine/jcengine.h"
#include "engine/modules/modulecatalogue.h"
#include "folders.h"
#include "storage/jpresetmanager.h"
#include "storage/sharedfolder.h"

#include <gtest/gtest.h>
#include <span>
#include <thread>

namespace
{
// Plays a tone through the processor in real time, makes a change from a second thread meanwhile,
// and judges the recorded output by its steps, its peak and its gaps. Stage owns the processor and
// the loop that feeds it; Switching adds functions that build an Action but do not run it, so a
// table of changes can be written down first and played row by row. The processor, the position in
// the tone and the pending program number live on through a whole test. Each row therefore starts
// from what the row before it left behind, and the order of the rows matters.
constexpr double rate = 48000;
constexpr int blockSize = 64;

/** The standalone program's processor with a steady tone at its input, played as fast as a sound card would. */
class Stage
{
public:
    Stage()
    {
        processor.setPlayConfigDetails (2, 2, rate, blockSize);
        processor.prepareToPlay (rate, blockSize);
    }

    jcEngine& engine() { return processor.getEngine(); }

    juce::String getBank() { return jPresetManager::getInstance().getBanks().front().getId(); }
    juce::String getPreset (int index) { return jPresetManager::getInstance().getPresetIdAt (getBank(), index); }

    /** The module whose name begins so. */
    jcModule& find (const juce::String& name)
    {
        // Searches chain 0 before chain 1 and takes the first match, so a name that occurs in both
        // chains means the module in chain 0.
        for (int chain = 0; chain < 2; ++chain)
            for (int sub = 0; sub < 3; ++sub)
                for (int i = 0; i < engine().getModuleCount (chain, sub); ++i)
                    if (auto* module = engine().getModule (chain, sub, i); module->getDisplayText().startsWith (name))
                        return *module;
        throw std::out_of_range (name.toStdString());
    }

    /** Plays on while `action` runs on another thread, and `seconds` longer. */
    std::vector<float> play (double seconds, double level = 0.2, const std::function<void()>& action = {})
    {
        // Without an action this starts as true, so the countdown below begins at the first block.
        // With one, the other thread sets it once the action has returned.
        std::atomic<bool> isDone{ action == nullptr };
        std::thread player;
        if (!isDone)
            player = std::thread ([&] { action(), isDone = true; });

        std::vector<float> heard;
        // Deadlines are absolute and advance by one block, about 1.33 ms, so a block that took too
        // long does not push back all later ones.
        auto next = std::chrono::steady_clock::now();
        // Subtracting a bool counts a block only after the action is done, so a slow action
        // lengthens the recording instead of using up its time. For 0.25 seconds, 0.25 * 48000 /
        // 64 = 187.5 gives 187 blocks after the action, on top of those played while it ran.
        for (int blocksLeft = (int) (seconds * rate / blockSize); blocksLeft > 0; blocksLeft -= isDone)
        {
            playBlock (level, heard);
            next += std::chrono::nanoseconds ((juce::int64) (1e9 * blockSize / rate));
            std::this_thread::sleep_until (next);
        }
        if (player.joinable())
            player.join();
        return heard;
    }

    void playBlock (double level, std::vector<float>& heard)
    {
        // The position runs on from block to block and from one call of play to the next, so the
        // tone itself has no jump that could pass for a click.
        juce::AudioBuffer<float> block (2, blockSize);
        for (int i = 0; i < blockSize; ++i, ++position)
            for (int channel : { 0, 1 })
                block.setSample (
                    channel, i,
                    (float) (level * std::sin (juce::MathConstants<double>::twoPi * 220 * (double) position / rate)));
        juce::MidiBuffer midi;
        // Taking the number out and putting -1 back is one atomic step, so a program change is
        // sent in one block and not repeated in the next.
        if (const int number = program.exchange (-1); number >= 0)
            midi.addEvent (juce::MidiMessage::programChange (1, number), 0);

        // The block is processed under the callback lock, so code on the action's thread that
        // takes this lock waits for the block to end.
        const juce::ScopedLock sl (processor.getCallbackLock());
        processor.processBlock (block, midi);
        heard.insert (heard.end(), block.getReadPointer (0), block.getReadPointer (0) + blockSize);
    }

    // Has to stay above the processor: members are initialised in the order of declaration, and
    // the shared folder must be set before the processor is constructed. The comma operator only
    // serves to run that call here.
    const bool hasData = (setSharedFolder (getBuildFolder().getChildFile ("content")), true);
    std::atomic<int> program{ -1 };
    jAudioProcessorGigEnabled processor;
    juce::int64 position = 0;
};

/** The longest time that is next to silent, in ms. */
double findSilence (std::span<const float> samples)
{
    // Counts neighbouring samples below 1e-4 and starts again at a louder one. A run of 240
    // samples gives 240 * 1000 / 48000 = 5 ms. The tone's own zero crossings are far too short to
    // matter.
    int longest = 0, length = 0;
    for (const auto sample : samples)
        longest = std::max (longest, length = std::abs (sample) < 1e-4f ? length + 1 : 0);
    return longest * 1000 / rate;
}
} // namespace

struct Switching : testing::Test, Stage
{
    using Action = std::function<void()>;

    // The name is kept as a pointer, which is enough for the string literals used here; a
    // temporary string would be gone before the action runs.
    Action set (const char* name, double value)
    {
        return [=, this] { engine().setValue (name, value, true, true); };
    }
    Action turn (const char* module, const char* name, const juce::var& value)
    {
        // The module is looked up when the action runs, not when it is built, because an earlier
        // row may have loaded another preset or exchanged the module.
        return [=, this] { find (module).setParameter (name, value); };
    }
    // Sends 1 for off as well as for on, so these rows come in pairs: an odd number of them leaves
    // the module switched the other way for the rows that follow.
    Action toggle (const char* module) { return turn (module, "MODULE_ENABLE", 1); }
    Action load (int preset)
    {
        return [=, this] { engine().loadPreset ({ getBank(), getPreset (preset) }); };
    }
    Action add (const juce::StringArray& modules)
    {
        return [=, this]
        {
            std::vector<jcEngine::Insertion> wanted;
            for (const auto& name : modules)
                wanted.push_back ({ moduleCatalogue::getInstance().getUuidByName (name) });
            EXPECT_TRUE (engine().insertModules (wanted, 0, 1));
        };
    }
    Action callSlot (int slot)
    {
        // Gig mode comes first, so that it is on when playBlock turns the number into a program
        // change. The slot is thus called from the audio side, in a block after this point.
        return [=, this]
        {
            processor.setGigMode (true);
            program = slot;
        };
    }
    Action leaveSlots()
    {
        return [this] { processor.setGigMode (false); };
    }
    Action adjustRoom (const char* name, double value)
    {
        return [=, this] { processor.setGigValue (name, value); };
    }
    Action resample (int preference)
    {
        return [=, this] { find ("Meridian").setPreferedResampling (preference); };
    }

    // The second pair of brackets runs each action at once, before a block is played. The
    // equaliser band and the threshold are set beforehand so that switching the equaliser or the
    // compressor on has something to change. Slots 0 and 1 get presets 1 and 2, while preset 0 is
    // the one loaded.
    Switching()
    {
        load (0)();
        set ("outputfilter_2_db", 9.0)();
        set ("compression_threshold", 0.5)();
        for (int slot : { 0, 1 })
            processor.loadGigSlot (slot, { getBank(), getPreset (slot + 1) });
    }
};

TEST_F (Switching, HappensOnTimeAndWithoutAClickWhileANoteRings)
{
    // A row that names a module must follow the preset that brings it, since find throws when
    // nothing matches. The rows for the room stand between the slot calls and "no slot", while gig
    // mode is on.
    const struct
    {
        const char* name;
        Action act;
    } changes[] = {
        { "cabinet off", toggle ("Cabinet") },
        { "cabinet on", toggle ("Cabinet") },
        { "amplifier off", toggle ("Meridian") },
        { "amplifier on", toggle ("Meridian") },
        { "all amplifiers off", set ("bEnableAmpsA", 0) },
        { "all amplifiers on", set ("bEnableAmpsA", 1) },
        { "clean", set ("globalclean", 1) },
        { "not clean", set ("globalclean", 0) },
        { "mute", set ("global_streaming_routing", 2) },
        { "not mute", set ("global_streaming_routing", 0) },
        { "equaliser on", set ("outputfilter_enable", 1) },
        { "equaliser turned", set ("outputfilter_2_db", -9) },
        { "equaliser off", set ("outputfilter_enable", 0) },
        { "compressor on", set ("compression_enable", 1) },
        { "compressor off", set ("compression_enable", 0) },
        { "gate on", set ("noisegate", 0.5) },
        { "gate off", set ("noisegate", 0) },
        { "output down", set ("outputadjustdb", -12) },
        { "output up", set ("outputadjustdb", 0) },
        { "pickup level on", set ("pickup_rms_enabled", 1) },
        { "pickup level changed", set ("pickup_rms", 0.3) },
        { "pickup level off", set ("pickup_rms_enabled", 0) },
        { "no resampling", resample (0) },
        { "resampling", resample (1) },
        { "another cabinet", turn ("Cabinet", "CABINET", "Halcyon 4x12 (BL)") },
        { "another microphone", turn ("Cabinet", "MICROPHONE", "R121") },
        { "microphone moved", turn ("Cabinet", "MICROPHONE_PLACE", 0) },
        { "treble down", turn ("Meridian", "TREBLE", 0.0) },
        { "bass up", turn ("Meridian", "BASS", 1.0) },
        { "amplifier boosted", turn ("Meridian", "BOOST", 1) },
        { "amplifier no longer boosted", turn ("Meridian", "BOOST", 0) },
        { "the other channel", turn ("Meridian", "CHANNEL", 1) },
        { "first slot", callSlot (0) },
        { "second slot", callSlot (1) },
        { "first slot again", callSlot (0) },
        { "room's bass up", adjustRoom ("m_ls_db", 12) },
        { "room's bass moved", adjustRoom ("m_ls_freq", 400) },
        { "room's middle down", adjustRoom ("m_eq0_db", -12) },
        { "room's middle narrowed", adjustRoom ("m_eq0_q", 5) },
        { "room's middle moved", adjustRoom ("m_eq0_freq", 100) },
        { "no slot", leaveSlots() },
        { "a preset with two amplifiers", load (3) },
        { "mix", set ("chain_mix", 0.9) },
        { "pan", set ("chain_a_pan", 0.9) },
        { "polarity", set ("chain_b_invert", 0) },
        { "delay", set ("chain_b_delay_ms", 10) },
        { "chain B off", set ("bEnableAmpsB", 0) },
        { "chain B on", set ("bEnableAmpsB", 1) },
        { "chain A off", set ("bEnableAmpsA", 0) },
        { "chain A on", set ("bEnableAmpsA", 1) },
        { "a preset with a pedal", load (4) },
        { "boost on", turn ("Ridgeford", "BOOST", 1) },
        { "boost down", turn ("Ridgeford", "BOOST_LEVEL", 0.0) },
        { "boost off", turn ("Ridgeford", "BOOST", 0) },
        { "pedal off", toggle ("Ridgeford") },
        { "pedal on", toggle ("Ridgeford") },
        { "its amplifier's other channel", turn ("Tarvik", "CHANNEL", 0) },
        { "its amplifier's first channel", turn ("Tarvik", "CHANNEL", 1) },
        { "pedal exchanged", [this] { engine().resetModule (&find ("Ridgeford")); } },
        { "pedal removed", [this] { engine().deleteModule (&find ("Ridgeford")); } },
        { "an amplifier and its cabinet added", add ({ "Meridian 30", "Cabinet" }) },
        { "a preset with a gate in front", load (7) },
        { "that gate turned up", turn ("Noise Gate", "DEPTH", 0.0) },
        { "that gate turned down", turn ("Noise Gate", "DEPTH", 1.0) },
    };

    // 2400 samples hold 11 whole periods of 220 Hz, so the measurement does not depend on where in
    // the wave the tail begins.
    constexpr size_t tail = 2400; // 50 ms of the tone alone
    std::vector<float> heard = play (0.5);
    for (const auto& [name, act] : changes)
    {
        // Copied before heard is replaced, as the state before the change is what the new
        // recording is compared with.
        std::vector<float> last (heard.end() - tail, heard.end());
        heard = play (0.25, 0.2, act);
        const float before = measureStep (last), after = measureStep ({ heard.end() - tail, heard.end() });
        // Joins the two recordings, so that a jump between the last old sample and the first new
        // one counts too.
        heard.insert (heard.begin(), last.back());
        // The louder side sets the limit, since a change may raise or lower the level. With steps
        // of 0.006 before and 0.010 after, anything from 0.020 upwards is a click.
        EXPECT_LT (measureStep (heard), 2 * std::max (before, after)) << name;
        EXPECT_LT (measurePeak (heard), 2 * std::max (measurePeak (last), measurePeak (std::span (heard).last (tail))))
            << name;
        // Mute makes one side exactly zero, and then a long silence is expected rather than a
        // dropout.
        const bool isMuted = before == 0 || after == 0;
        EXPECT_TRUE (isMuted || findSilence (heard) < 5) << name;
    }
}

TEST_F (Switching, NothingOldComesBackInSilence)
{
    // Switched on first, so that the equaliser's row really begins with off and then on.
    set ("outputfilter_enable", 1)();
    const struct
    {
        const char* name;
        Action off, on;
    } switches[] = {
        { "cabinet", toggle ("Cabinet"), toggle ("Cabinet") },
        { "amplifier", toggle ("Meridian"), toggle ("Meridian") },
        { "all amplifiers", set ("bEnableAmpsA", 0), set ("bEnableAmpsA", 1) },
        { "clean mode", set ("globalclean", 1), set ("globalclean", 0) },
        { "equaliser", set ("outputfilter_enable", 0), set ("outputfilter_enable", 1) },
        { "slot", callSlot (0), leaveSlots() },
    };
    // The tone fills the delays and filters, the part is switched off while it still sounds, and
    // three seconds of silence follow. If a part had merely stopped with its old samples inside,
    // they would come out when it is switched on again, with nothing at the input to explain them.
    // The off and on of a row leave the state as it was for the next one.
    for (const auto& [name, off, on] : switches)
    {
        play (0.5);
        play (0.1, 0.2, off);
        play (3.0, 0.0); // rooms and springs have gone
        const auto heard = play (0.3, 0.0, on);
        EXPECT_LT (measurePeak (heard), 1e-3f) << name;
    }
}
