// What a host exports follows its hands as the playing did, however fast the export is.

#include "content/listener.h"
#include "engine/core/audioprocessor.h"
#include "engine/jcengine/jcengine.h"
#include "engine/modules/modulecatalogue.h"

namespace
{
// Works in place on its own copy of the samples, in blocks of 96. A rest shorter than a block is
// not played and comes back as it went in: of 100 samples the last 4 stay untouched.
std::vector<float> playThrough (jAudioProcessor& processor, std::vector<float> samples, juce::MidiBuffer& midi)
{
    for (size_t start = 0; start + 96 <= samples.size(); start += 96)
    {
        juce::AudioBuffer<float> block (2, 96);
        for (const int channel : { 0, 1 })
            block.copyFrom (channel, 0, samples.data() + start, 96);
        processor.processBlock (block, midi);
        // The events belong to the first block. Without clearing them they would be played again
        // in each later one.
        midi.clear();
        std::copy_n (block.getReadPointer (0), 96, samples.begin() + (std::ptrdiff_t) start);
    }
    return samples;
}

/** An export through one module. */
class Export
{
public:
    /** The controls that notes press, from middle C on, and controllers from 20 on. */
    explicit Export (const juce::String& name, const juce::StringArray& pressed = {})
    {
        // The order matters: the folder is set and the circuit types are registered before the
        // scan, and the name can be looked up only in a scanned catalogue.
        setSharedFolder (dataFolder);
        registerEveryCircuitType();
        scanModuleCatalogue();
        uuid = moduleCatalogue::getInstance().getUuidByName (name);
        // Inserted a first time just to get a state tree, which then receives the switches and
        // goes back in through `insert`.
        auto state = processor.getEngine().insertModule (uuid, 0, 0)->getStateTree ({});
        juce::ValueTree switches ("midimap");
        // Each control gets two entries, one for a note and one for a controller: the first
        // listens to note 60 and controller 20, the second to note 61 and controller 21.
        for (int i = 0; i < pressed.size(); ++i)
            for (const auto& [kind, first] : { std::pair ("bIsNote", 60), { "bIsCC", 20 } })
                switches.appendChild ({ "one",
                                        { { kind, true },
                                          { "iWhichNoteOrCC", first + i },
                                          { "param_map", pressed[i] },
                                          { "iTargetType", 2 } } },
                                      nullptr);
        state.appendChild (switches, nullptr);
        insert (state);
        processor.setNonRealtime (true);
        processor.prepareToPlay (rate, 96);
    }

    /** Plays the same module, as it is described. */
    jcModule* insert (const juce::ValueTree& state)
    {
        // `module` moves on to the new instance, so a pointer taken before this call is not the
        // module that plays now.
        return module = processor.getEngine().insertModule (uuid, 0, 0, 0, true, state);
    }

    // Plays what was queued in `midi` from the first block on and leaves the queue empty for the
    // next call.
    std::vector<float> play (std::vector<float> samples)
    {
        return playThrough (processor, std::move (samples), midi);
    }

    juce::MidiBuffer midi;
    jcModule* module;

private:
    jAudioProcessor processor;
    juce::String uuid;
};
} // namespace

TEST (Exports, SoundAsWhatWasPlayedLive)
{
    setSharedFolder (dataFolder);
    registerEveryCircuitType();
    scanModuleCatalogue();
    const auto guitar = pluckString (110, 0.3, rate, 0.3f);
    for (const auto& bank :
         dataFolder.getChildFile ("presets_packed").findChildFiles (juce::File::findFiles, false, "*.sa"))
    {
        const juce::TemporaryFile folder;
        for (const auto& preset : unpackBank (bank, folder.getFile()))
        {
            juce::MemoryBlock state;
            ASSERT_TRUE (juce::File (preset.file).loadFileAsData (state));
            // Both runs start with a new processor, so nothing rings over from one to the other
            // and the export flag is the only difference. The comparison below is exact, sample by
            // sample.
            const auto play = [&] (bool isExport)
            {
                jAudioProcessor processor;
                processor.setNonRealtime (isExport);
                processor.getEngine().setPresetToEngine (state);
                processor.prepareToPlay (rate, 96);
                juce::MidiBuffer midi;
                return playThrough (processor, guitar, midi);
            };
            EXPECT_TRUE (play (true) == play (false)) << preset.name;
        }
    }
}

TEST (Exports, AWahFollowsThePedalWithoutSteps)
{
    // Once a second from heel to toe and back, while a tone sounds.
    Export song ("Tarvik Wah");
    const auto tone = playSine (1000, 0.01, rate, 0.05);
    std::vector<double> levels;
    for (int i = 0; i < 300; ++i)
    {
        // The pedal is at 0 for i = 0, at 1 for i = 50 and back at 0 for i = 100.
        song.module->setParameter ("WAH", 0.5 - 0.5 * std::cos (juce::MathConstants<double>::twoPi * 0.01 * i));
        levels.push_back (toDb (measureTone (song.play (tone), 1000, rate)));
    }
    // Measures how much the slope changes, not the slope itself. Levels of 10, 14 and 18 dB give 0
    // and pass, however steep they are; 10, 10 and 16 give 6, a step. The first and last levels
    // lack a neighbour and are left out.
    for (size_t i = 1; i + 1 < levels.size(); ++i)
        EXPECT_LT (std::abs (levels[i + 1] - 2 * levels[i] + levels[i - 1]), 5)
            << "around the peak, " << i << " hundredths of a second from the start";
    // A level that never moved would pass the check above, so the way from heel to toe must also
    // show a peak 20 dB over the start.
    EXPECT_GT (*std::max_element (levels.begin(), levels.begin() + 50), levels[0] + 20) << "it passes the tone";
}

TEST (Exports, TapsCountTheTimeOfTheSong)
{
    using Message = juce::MidiMessage;
    const auto say = [] (int value) { return Message::controllerEvent (1, 20, value); };
    const struct
    {
        const char* board;
        std::vector<Message> down, up; ///< of one beat after the other
    } boards[] = {
        { "notes", { Message::noteOn (1, 60, 1.0f) }, { Message::noteOff (1, 60) } },
        { "says when it is let go", { say (127) }, { say (0) } },
        { "only knows how to press", { say (127) }, {} },
    };
    for (const auto& [board, down, up] : boards)
    {
        Export song ("Saltmarsh", { "TAP" });
        song.play (std::vector<float> (96));
        // A beat is 4800 samples held and 14400 let go, 19200 together, which is 0.4 seconds at
        // 48000 a second. Both lengths are whole numbers of blocks, so `playThrough` drops nothing
        // and the beats stay even.
        for (size_t beat = 0; beat < 4; ++beat)
        {
            song.midi.addEvent (down[beat % down.size()], 0);
            song.play (std::vector<float> (4800));
            // The last board has no message for letting go; its beat keeps the same length without
            // one.
            if (!up.empty())
                song.midi.addEvent (up.front(), 0);
            song.play (std::vector<float> (14400));
        }
        // The expected value is about 0.404. The tolerance is narrow enough that a plain 0.4
        // fails.
        EXPECT_NEAR ((double) song.module->getParameter ("DELAY"), 0.4 / 0.99, 0.001)
            << board << ": of the line of a second";
    }
}

TEST (Exports, APedalAtTheToeStepsOnNoSwitchWhileAPresetLoads)
{
    Export song ("Magpie Wah");
    auto state = song.module->getStateTree ({});
    state.appendChild (
        { "midimap",
          {},
          { { "one", { { "bIsCC", true }, { "iWhichNoteOrCC", 11 }, { "param_map", "PEDAL" }, { "fMax", 1.0 } } } } },
        nullptr);
    // Taken from the second insertion, the one that knows the pedal; `song.module` from before had
    // no such map.
    auto& wah = *song.insert (state);
    const auto tread = [&] (int value)
    {
        wah.handleMidi (juce::MidiMessage::controllerEvent (1, 11, value));
        return (int) wah.getParameter ("WAH_ON");
    };
    // Puts the pedal at the toe as loading does, without a tread: 127 becomes 1.0.
    wah.followPedals ({ juce::MidiMessage::controllerEvent (1, 11, 127) }, false);
    EXPECT_EQ ((double) wah.getParameter ("PEDAL"), 1.0);
    // Small moves at the toe, 126 and 127, must not switch. Going back to 60 doesn't either, but
    // it leaves the toe, so that arriving at 121 counts as a tread and turns the wah off.
    EXPECT_EQ (tread (126), 1);
    EXPECT_EQ (tread (127), 1);
    EXPECT_EQ (tread (60), 1);
    EXPECT_EQ (tread (121), 0) << "the foot has gone there now";
}
