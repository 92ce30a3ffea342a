#include "engine/core/signalpath.h"
#include "engine/jcengine/jcengine.h"

namespace
{
/** What a record of a preset describes when it is no module. */
const juce::Uuid engineRecord{ "0f1c7a52c2f84b0e9d53a1be6f2d8e01" };
} // namespace

std::vector<PresetBlock> jcEngine::describePreset()
{
    if (hasPlugins() && !juce::MessageManager::existsAndIsLockedByCurrentThread())
        runOnMessageThread ([this] { askPlugins(); });

    // Modules guard their own state, so the sound goes on while a host saves. What was asked for counts, also while it
    // waits to be heard.
    const juce::ScopedLock analysis (locks.analysis);
    automation.deliver (!hasPlayed);
    paramThread.deliverMidiNow();
    std::vector<PresetBlock> blocks{ { engineRecord, settings.getTree(), {} } };
    blocks.front().tree.setProperty ("tempoChanged", tempo.load(), nullptr);
    for (const auto* matching : { &path->presetMatching, &path->instrumentMatching })
        if (auto block = matching->describe(); block.tree.isValid())
            blocks.push_back (std::move (block));
    auto modules = chains.describe();
    std::move (modules.begin(), modules.end(), std::back_inserter (blocks));
    return blocks;
}

/** They tell their settings on the message thread only. Their modules know them from then on. */
void jcEngine::askPlugins()
{
    const juce::ScopedLock analysis (locks.analysis);
    juce::MemoryBlock settingsOfPlugin;
    chains.forEachModule (
        [&] (jcModule& module)
        {
            if (module.hostsPlugin())
                module.saveCircuitStates (settingsOfPlugin);
        });
}

void jcEngine::getPresetFromEngine (juce::MemoryBlock& destination)
{
    writePresetBlocks (describePreset(), destination);
    ++changeCount;
    presetModified = false;
}

bool jcEngine::setPresetToEngine (const juce::MemoryBlock& preset, const PresetIds& ids)
{
    return setPresetToEngine (preset, ids, ++lastLoad, Knobs::asSaved);
}

bool jcEngine::setPresetToEngine (const juce::MemoryBlock& preset, const PresetIds& ids, int load, Knobs knobs)
{
    std::vector<PresetBlock> blocks;
    switch (readPresetBlocks (preset, blocks))
    {
        case PresetFault::none:
            break;
        case PresetFault::foreign:
            showNotification ("Incorrect preset version.");
            return false;
        default:
            showNotification ("The preset is damaged. What was loaded before goes on playing.");
            return false;
    }

    if (ids.preset.isNotEmpty())
        for (auto& block : blocks)
            if (block.id == engineRecord)
                EngineSettings::writePresetIds (block.tree, ids);
    if (!setPresetToEngineCompose (blocks, load, knobs))
        return true; // what was asked for later plays already

    chainsChanged (false);
    describePresetOrigin();
    setPresetModified (false);
    refreshChainViewIfShown(); // with the new name
    if (ids.preset.isNotEmpty())
        offerInstrumentProfile();

    if (chains.hasAbsentModules())
        showNotification ("This preset contains references to one or more modules not compatible with, or "
                          "installed in, Corvane");
    return true;
}

/** What was measured belongs to the preset that goes. */
static void forgetMeasurements (SignalPath& path)
{
    path.inputTrim.stopLearning();
    path.outputTrim.stopLearning();
    path.presetMatching.reset();
    path.instrumentMatching.reset();
}

/** Puts the preset in the place of what plays, unless another one took it that was asked for later. */
bool jcEngine::setPresetToEngineCompose (const std::vector<PresetBlock>& blocks, int load, Knobs knobs)
{
    const bool isWorker = juce::Thread::getCurrentThread() == &paramThread;
    const juce::ScopedLock analysis (locks.analysis);
    if (load < playingLoad)
        return false;

    // What played before plays on while the new modules are analysed. What waits was meant for the old ones.
    automation.drop();
    if (!isWorker)
        paramThread.dropMidi();
    juce::ValueTree tree ("preset");
    for (const auto& block : blocks)
        if (block.id == engineRecord && block.tree.isValid())
            tree = block.tree.createCopy();
    if (!tree.hasProperty ("pickup_rms"))
        tree.setProperty ("pickup_rms", EngineSettings::getDefaultPickupRms(), nullptr);
    if (const double stored = tree["tempoChanged"]; !(stored >= 1.0 && stored <= 1000.0)) // none, or a damaged one
        tree.setProperty ("tempoChanged", standardTempo, nullptr);
    {
        const juce::ScopedLock sl (textLock);
        missing.clear();
        untoldMissing.clear();
    }
    const float itsTempo = followsHost ? tempo.load() : (float) tree["tempoChanged"];

    std::vector<std::pair<const PresetBlock*, NewModule>> modules;
    std::vector<std::pair<const PresetBlock*, std::shared_ptr<matchingfilter>>> corrections;
    for (const auto& block : blocks)
        if (const auto* const matching = findMatching (block.id))
            corrections.emplace_back (&block, matching->load (block, sampleRate));
        else if (block.id != engineRecord && !closing)
            modules.emplace_back (
                &block, createModule (block.id.toString(), -1, -1, block.tree, block.data, nullptr, itsTempo));
    if (knobs == Knobs::underFoot)
        for (const auto pedals = fetchPedals (0); const auto& [record, created] : modules)
            if (created.module != nullptr)
                created.module->followPedals (pedals, false);

    std::vector<std::unique_ptr<jcModule>> old; // freed when the sound and the views go on
    std::optional<MessageThreadHold> views;
    if (isWorker) // any other thread that loads while views are open is the message thread itself
    {
        const juce::ScopedUnlock noLock (locks.analysis);
        views.emplace();
    }
    if (load < playingLoad || (views && !views->wasGained()))
    {
        for (auto& [record, created] : modules)
            if (created.module != nullptr)
                forgetModule (*created.module);
        return false;
    }
    playingLoad = load;

    {
        const EngineOperation operation (locks, EngineOperation::Extent::settings, EngineOperation::Duration::moment);
        presetApplying = true;
        old = removeAllModules();
        forgetMeasurements (*path);
        settings.setTree (tree);
        applyAllSettings();

        for (auto& [record, loaded] : corrections)
            findMatching (record->id)->restore (*record, std::move (loaded));
        for (auto& [record, created] : modules)
            if (placeModule (std::move (created), -1, false) == nullptr)
                chains.keepAbsentModule (*record);
        alignChains();
        path->settle();
        presetApplying = false;
    }
    for (const auto& module : old)
        forgetModule (*module);
    return true;
}

void jcEngine::resetPresetParameters()
{
    juce::ValueTree tree ("preset", { { "version", 402 } });
    for (const auto& setting : EngineSettings::getDefaults())
        tree.setProperty (setting.name, setting.defaultValue, nullptr);
    tree.setProperty ("pickup_rms", EngineSettings::getDefaultPickupRms(), nullptr);
    {
        const EngineOperation operation (locks, EngineOperation::Extent::settings, EngineOperation::Duration::moment);
        path->audition.stop();
        path->audition.setGainDb (0.0);
        path->limiter.setEnabled (true);
        forgetMeasurements (*path);
        settings.setTree (tree);
        applyAllSettings();
    }
    describePresetOrigin();
    changeCount = 0;
    setPresetModified (false);
}

void jcEngine::clearEverythingRelatedToPreset()
{
    clearChains();
    resetPresetParameters();
    refreshChainViewIfShown();
}
