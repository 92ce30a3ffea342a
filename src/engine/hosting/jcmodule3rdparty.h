#pragma once

#include "engine/hosting/pluginholder.h"
#include "engine/modules/jcmodule.h"

/** A module that plays a plug-in of another maker instead of circuits. Without one the sound passes unchanged. */
class jcModule3rdParty : public jcModule
{
public:
    /** The identifier of the module in presets and in the catalogue. */
    static constexpr const char* uuid = "ac200f500ebdd7b5987b2c9f7b2047ef";

    /** Loads the plug-in that the state names, with the settings that saveCircuitStates() wrote. On another thread than
        the message thread it comes as soon as that one has time. Under no lock of the engine. */
    jcModule3rdParty (ModuleHost& engine, std::unique_ptr<jSimpleArchive> moduleArchive, juce::ValueTree moduleState,
                      const juce::MemoryBlock& pluginState, const juce::String& moduleUuid,
                      int defaultResamplePreference, int subChain, bool disableWhenOutputAct);
    ~jcModule3rdParty() override;

    void processBlock (stereobuffer& block, stereobuffer* side1, stereobuffer* side2, stereobuffer* side3,
                       stereobuffer* side4, int sampleCount, int channelCount, bool keepRunning) override;
    void prepare (bool rebuildAtRate, bool initialise) override;
    void restart() override { pluginHolder->restart(); }
    void release() override;
    bool isSilent() const override { return pluginHolder->isSilent(); }
    double getTailSeconds() const override { return isEnabled() ? pluginHolder->getTailSeconds() : 0.0; }
    int getDelaySamples() const override { return isEnabled() ? pluginHolder->getDelaySamples() : 0; }

    juce::var getParameter (const juce::String& name) override;
    /** "LOAD" takes a plug-in's identifier, or an empty text for none; "INPUTDB" and "OUTPUTDB" are the gains. */
    bool handleParameter (const juce::String& name, const juce::var& value, bool refreshView) override;
    bool setParameterOnAllCircuits (const juce::String& name, const juce::var& value, bool refreshView) override;
    /** The plug-in's settings. One that isn't installed here keeps those that it had. */
    void saveCircuitStates (juce::MemoryBlock& destination) override { destination = pluginHolder->getSettings(); }

    bool hostsPlugin() const override { return true; }
    juce::Component* createPluginEditor() override { return pluginHolder->createEditor(); }
    juce::String getPluginName() const override { return pluginHolder->getName(); }
    /** Plays a plug-in that somebody else has made. Message thread only. */
    void replacePlugin (std::unique_ptr<juce::AudioPluginInstance> plugin)
    {
        pluginHolder->replace (std::move (plugin));
    }

protected:
    void placeParameter (const juce::String& name, const juce::var& value) override;
    void writeParameter (juce::ValueTree& copy, const juce::String& name, const juce::var& value) const override;

private:
    bool setGain (const juce::String& name, const juce::var& dB, float engineRate);
    void paramToCoreInternal (const juce::String& name, const juce::var& value);

    const std::shared_ptr<PluginHolder> pluginHolder;
};
