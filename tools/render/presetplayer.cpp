/*
 * Plays a whole preset by loading its file into the engine of an audio processor and sending each
 * block through that processor. The constructor does the loading, so a bad file is reported before
 * prepare() is called. Changes go to the engine's modules directly, addressed as MODULE/NAME.
 */
#include "engine/core/audioprocessor.h"
#include "engine/jcengine/jcengine.h"
#include "render/player.h"

namespace
{
/** A whole rig, as the standalone program plays it. */
class PresetPlayer : public RenderPlayer
{
public:
    explicit PresetPlayer (const RenderOptions& o) : options (o)
    {
        juce::MemoryBlock preset;
        // A relative name counts from the folder in which the program was called; an absolute path
        // is used as it is.
        if (!juce::File::getCurrentWorkingDirectory().getChildFile (options.name).loadFileAsData (preset))
            throw RenderError ("Can't read " + options.name);
        if (!getEngine().setPresetToEngine (preset))
            throw RenderError (options.name + " is no whole preset");
    }

    void prepare() override
    {
        processor.setPlayConfigDetails (2, 2, options.rate, options.block);
        processor.setNonRealtime (true); // so that the sound waits for every change
        processor.prepareToPlay (options.rate, options.block);
    }

    void change (const juce::String& name, const juce::String& value) override
    {
        // Split at the first slash: "Amp/Tone/Low" looks for the module "Amp" and its parameter
        // "Tone/Low".
        auto& module = findModule (name.upToFirstOccurrenceOf ("/", false, false));
        const auto parameter = name.fromFirstOccurrenceOf ("/", false, false);
        // Read for two reasons: a void value means there is no such parameter, and any other shows
        // which type the new value must have.
        const auto current = module.getParameter (parameter);
        if (current.isVoid())
            throw RenderError (module.getDisplayText() + " has no control " + parameter);

        module.handleParameter (parameter, readValueLike (current, value), false);
    }

    void play (float* const* channels, int count) override
    {
        // The buffer only refers to the caller's samples, so the result lands in the same memory
        // without copying back.
        juce::AudioBuffer<float> block (channels, options.getChannelCount(), count);
        juce::MidiBuffer noMidi;
        processor.processBlock (block, noMidi);
    }

private:
    jcEngine& getEngine() const { return processor.getEngine(); }

    // Ignores case and returns the first match by chain, subchain and position, so a later module
    // with the same name can't be reached.
    jcModule& findModule (const juce::String& name) const
    {
        for (int chain = 0; chain < jcEngine::chainCount; ++chain)
            for (int subChain = 0; subChain < jcEngine::subChainCount; ++subChain)
                for (int i = 0; i < getEngine().getModuleCount (chain, subChain); ++i)
                    if (auto* module = getEngine().getModule (chain, subChain, i);
                        module->getDisplayText().equalsIgnoreCase (name))
                        return *module;
        throw RenderError ("The preset has no module " + name + ": write MODULE/NAME");
    }

    // A copy, so the player doesn't depend on how long the caller keeps its options.
    const RenderOptions options;
    jAudioProcessor processor;
};
} // namespace

std::unique_ptr<RenderPlayer> createPresetPlayer (const RenderOptions& options)
{
    return std::make_unique<PresetPlayer> (options);
}
