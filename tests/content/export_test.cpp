// What a host exports follows its hands as the playing did, however fast the export is.

#include "content/listener.h"
#include "engine/core/audioprocessor.h"
#include "engine/jcengine/jcengine.h"
#include "engine/modules/modulecatalogue.h"

namespace
{
/** An export through one module. */
class Export
{
public:
    /** The controls that notes press, from middle C on. */
    explicit Export (const juce::String& name, const juce::StringArray& pressed = {})
    {
        setSharedFolder (dataFolder);
        registerEveryCircuitType();
        scanModuleCatalogue();
        const auto uuid = moduleCatalogue::getInstance().getUuidByName (name);
        auto& engine = processor.getEngine();
        auto state = engine.insertModule (uuid, 0, 0)->getStateTree ({});
        juce::ValueTree notes ("midimap");
        for (int i = 0; i < pressed.size(); ++i)
            notes.appendChild ({ "one",
                                 { { "bIsNote", true },
                                   { "iWhichNoteOrCC", 60 + i },
                                   { "param_map", pressed[i] },
                                   { "iTargetType", 2 } } },
                               nullptr);
        state.appendChild (notes, nullptr);
        module = engine.insertModule (uuid, 0, 0, 0, true, state);
        processor.setNonRealtime (true);
        processor.prepareToPlay (rate, 96);
    }

    std::vector<float> play (std::vector<float> samples)
    {
        for (size_t start = 0; start + 96 <= samples.size(); start += 96)
        {
            juce::AudioBuffer<float> block (2, 96);
            for (const int channel : { 0, 1 })
                block.copyFrom (channel, 0, samples.data() + start, 96);
            processor.processBlock (block, midi);
            midi.clear();
            std::copy_n (block.getReadPointer (0), 96, samples.begin() + (std::ptrdiff_t) start);
        }
        return samples;
    }

    juce::MidiBuffer midi;
    jcModule* module;

private:
    jAudioProcessor processor;
};
} // namespace

TEST (Exports, AWahFollowsThePedalWithoutSteps)
{
    // Once a second from heel to toe and back, while a tone sounds.
    Export song ("Tarvik Wah");
    const auto tone = playSine (1000, 0.01, rate, 0.05);
    std::vector<double> levels;
    for (int i = 0; i < 300; ++i)
    {
        song.module->setParameter ("WAH", 0.5 - 0.5 * std::cos (juce::MathConstants<double>::twoPi * 0.01 * i));
        levels.push_back (toDb (measureTone (song.play (tone), 1000, rate)));
    }
    for (size_t i = 1; i + 1 < levels.size(); ++i)
        EXPECT_LT (std::abs (levels[i + 1] - 2 * levels[i] + levels[i - 1]), 5)
            << "around the peak, " << i << " hundredths of a second from the start";
    EXPECT_GT (*std::max_element (levels.begin(), levels.begin() + 50), levels[0] + 20) << "it passes the tone";
}

TEST (Exports, TapsCountTheTimeOfTheSong)
{
    Export song ("Saltmarsh", { "TAP" });
    song.play (std::vector<float> (96));
    for (int beat = 0; beat < 4; ++beat)
    {
        song.midi.addEvent (juce::MidiMessage::noteOn (1, 60, 1.0f), 0);
        song.play (std::vector<float> (19200));
    }
    EXPECT_NEAR ((double) song.module->getParameter ("DELAY"), 0.4 / 0.99, 0.001) << "of the line of a second";
}
