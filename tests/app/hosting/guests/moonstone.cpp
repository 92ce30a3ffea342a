// A plug-in as other makers build it: one knob, and no window of its own.

#include <juce_audio_processors/juce_audio_processors.h>

namespace
{
// Multiplies its input by the knob and stores that one number as its state, so a test can tell
// from a single sample where the knob stands and whether it was restored.
class Moonstone : public juce::AudioProcessor
{
public:
    Moonstone()
        : AudioProcessor (BusesProperties()
                              .withInput ("Input", juce::AudioChannelSet::stereo())
                              .withInput ("Side chain", juce::AudioChannelSet::stereo())
                              .withOutput ("Output", juce::AudioChannelSet::stereo()))
    {
        // The processor takes ownership of the parameter. It starts at 1, where sound passes
        // unchanged.
        addParameter (level = new juce::AudioParameterFloat ({ "level", 1 }, "Level", 0.0f, 1.0f, 1.0f));
    }

    const juce::String getName() const override { return "Moonstone"; }
    void prepareToPlay (double, int) override {}
    void releaseResources() override {}
    void processBlock (juce::AudioBuffer<float>& buffer, juce::MidiBuffer&) override { buffer.applyGain (*level); }
    using juce::AudioProcessor::processBlock;

    void getStateInformation (juce::MemoryBlock& destination) override
    {
        // The false makes the stream replace what the block holds instead of adding to it. The
        // block gets its final size when the temporary stream is destroyed at the end of the
        // statement.
        juce::MemoryOutputStream (destination, false).writeFloat (*level);
    }
    // Reads the one float that getStateInformation() writes, straight from the caller's memory.
    void setStateInformation (const void* data, int size) override
    {
        *level = juce::MemoryInputStream (data, (size_t) size, false).readFloat();
    }

    double getTailLengthSeconds() const override { return 0.0; }
    bool acceptsMidi() const override { return false; }
    bool producesMidi() const override { return false; }
    juce::AudioProcessorEditor* createEditor() override { return nullptr; }
    bool hasEditor() const override { return false; }
    int getNumPrograms() override { return 1; }
    int getCurrentProgram() override { return 0; }
    void setCurrentProgram (int) override {}
    const juce::String getProgramName (int) override { return {}; }
    void changeProgramName (int, const juce::String&) override {}

private:
    // Owned by the base class, which deletes it.
    juce::AudioParameterFloat* level;
};
} // namespace

// JUCE's plug-in wrapper calls this for each instance and owns the result.
juce::AudioProcessor* JUCE_CALLTYPE createPluginFilter() { return new Moonstone(); }
