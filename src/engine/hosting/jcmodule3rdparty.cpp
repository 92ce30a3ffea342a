/*
 * Connects a rig's module to a plug-in holder, which does the loading and playing, and keeps the
 * plug-in's identifier and the two gains in the module's state. The constructor sets the gains,
 * prepares the holder and then loads the plug-in that the state names. Later changes come through
 * handleParameter(), which marks the preset as modified, or through placeParameter(), which
 * doesn't. Gains reach the state only after setGain() has accepted them.
 */
#include "engine/hosting/jcmodule3rdparty.h"

#include "common/numbers.h"

namespace
{
bool isGain (const juce::String& name)
{
    return name.equalsIgnoreCase ("INPUTDB") || name.equalsIgnoreCase ("OUTPUTDB");
}
} // namespace

jcModule3rdParty::jcModule3rdParty (ModuleHost& host, std::unique_ptr<jSimpleArchive> archive, juce::ValueTree state,
                                    const juce::MemoryBlock& pluginState, const juce::String& id,
                                    int cataloguePreference, int subChainIndex, bool stepsAsideForOutputAct)
    : jcModule (host, std::move (archive), std::move (state), {}, id, cataloguePreference, subChainIndex,
                stepsAsideForOutputAct, false),
      pluginHolder (PluginHolder::create ({ .replaced = [this] { refreshGUI(); },
                                            .changed = [this] { getEngine().setPresetModified (true); },
                                            .delayed = [this] { getEngine().requestAlignment(); } }))
{
    // The rate is 0 here and in placeParameter(); only a change through paramToCoreInternal()
    // passes the real one.
    for (const char* gain : { "INPUTDB", "OUTPUTDB" })
        setGain (gain, getStateProperty (gain, 0.0), 0.0f);
    prepare (true, true); // a host may ask for the plug-in's delay before it says its rate
    if (const auto identifier = getStateProperty ("identifier").toString(); identifier.isNotEmpty())
        pluginHolder->load (identifier, pluginState);
}

// The holder is shared and may outlive the module, for instance during a load. Its callbacks point
// to this module, so they have to go first.
jcModule3rdParty::~jcModule3rdParty() { pluginHolder->forgetListener(); }

void jcModule3rdParty::processBlock (stereobuffer& block, stereobuffer*, stereobuffer*, stereobuffer*, stereobuffer*,
                                     int sampleCount, int channelCount, bool)
{
    pluginHolder->process (block, sampleCount, channelCount, getEngine().getSong(), getEngine().isExport());
}

void jcModule3rdParty::prepare (bool rebuildAtRate, bool initialise)
{
    const float rate = getSampleRate();
    // Without a rebuild there is nothing to do. A rate that isn't known yet counts as 44100.
    if (rebuildAtRate)
        pluginHolder->prepare ({ rate > 0.0f ? rate : 44100.0f, getEngine().getBlockLength(),
                                 chooseResampleMode (false), getEngine().isExport() },
                               initialise);
}

void jcModule3rdParty::release() { pluginHolder->prepare ({}, true); }

juce::var jcModule3rdParty::getParameter (const juce::String& name)
{
    // The state keeps gains under upper-case names, and its property names are case-sensitive,
    // while callers may write them in any case.
    if (isGain (name))
        return getStateProperty (name.toUpperCase(), 0.0);
    return jcModule::getParameter (name);
}

bool jcModule3rdParty::handleParameter (const juce::String& name, const juce::var& value, bool refreshView)
{
    // Toggles whatever the value is, so sending it twice restores the old state.
    if (name.equalsIgnoreCase ("MODULE_ENABLE"))
        setEnabled (!isEnabled());
    else
        paramToCoreInternal (name, value);
    if (refreshView)
        refreshGUI();
    return true;
}

bool jcModule3rdParty::setParameterOnAllCircuits (const juce::String& name, const juce::var& value, bool refreshView)
{
    // There are no circuits to address one by one, so this is the same as a single change.
    return handleParameter (name, value, refreshView);
}

void jcModule3rdParty::placeParameter (const juce::String& name, const juce::var& value)
{
    // The gain goes to the player first; a refused value leaves the state as it was. Names other
    // than the gains are ignored.
    if (isGain (name) && setGain (name, value, 0.0f))
        keepStateProperty (name.toUpperCase(), value);
}

void jcModule3rdParty::writeParameter (juce::ValueTree& copy, const juce::String& name, const juce::var& value) const
{
    // Changes only the copy: neither the player nor the module's own state notices.
    if (isGain (name) && !becomesNonFinite (value))
        copy.setProperty (name.toUpperCase(), value, nullptr);
}

/** False for what is no number: the last gain stays. */
bool jcModule3rdParty::setGain (const juce::String& name, const juce::var& dB, float engineRate)
{
    if (becomesNonFinite (dB))
        return false;
    auto& player = pluginHolder->getPlayer();
    // Any name but INPUTDB means the output here, so callers must ask isGain() first.
    if (name.equalsIgnoreCase ("INPUTDB"))
        player.setInputDb (dB, engineRate);
    else
        player.setOutputDb (dB, engineRate);
    return true;
}

void jcModule3rdParty::paramToCoreInternal (const juce::String& name, const juce::var& value)
{
    getEngine().setPresetModified (true);
    if (isGain (name))
    {
        if (setGain (name, value, getSampleRate()))
            keepStateProperty (name.toUpperCase(), value);
    }
    else if (name.equalsIgnoreCase ("LOAD") && value.isString()) // a pedal that learned the button sends a number
    {
        const auto identifier = value.toString();
        // Written before the load, so the state names the wanted plug-in even if it can't be
        // loaded. An empty identifier is stored as a void value, which the constructor reads as no
        // plug-in.
        keepStateProperty ("identifier", identifier.isEmpty() ? juce::var() : juce::var (identifier));
        // Whoever works with a plug-in's dialog may remove this module meanwhile.
        const auto holder = pluginHolder;
        holder->load (identifier);
    }
}
