/*
 * Puts modules into the two chains, moves them and takes them out while the sound goes on. A
 * module is built and prepared first, outside the chains, and only the exchange itself runs under
 * a short EngineOperation. What comes out is then passed to forgetModule, which cuts its ties to
 * threads and views, and is freed after that. Changes to the line-up mostly end in chainsChanged,
 * which brings delays, neighbours, automation and the editor up to date.
 */
#include "engine/core/engineeditor.h"
#include "engine/core/signalpath.h"
#include "engine/hosting/jcmodule3rdparty.h"
#include "engine/jcengine/jcengine.h"
#include "engine/modules/modulecatalogue.h"

jcModule* jcEngine::insertModule (const juce::String& uuid, int chain, int subChain, int index, bool replace,
                                  const juce::ValueTree& state, const juce::MemoryBlock& circuitStates,
                                  std::unique_ptr<jSimpleArchive> archive)
{
    jcModule* inserted;
    {
        const juce::ScopedLock analysis (locks.analysis); // what the module posts waits until it has its place
        inserted = placeModule (createModule (uuid, chain, subChain, state, circuitStates, std::move (archive)), index,
                                replace);
    }
    if (inserted != nullptr)
        chainsChanged();
    return inserted;
}

bool jcEngine::insertModules (const std::vector<Insertion>& wanted, int chain, int subChain)
{
    std::vector<std::unique_ptr<jcModule>> replaced; // freed when the sound goes on
    {
        const juce::ScopedLock analysis (locks.analysis); // what the modules post waits until they have their places
        std::vector<std::pair<const Insertion*, NewModule>> created;
        for (const auto& item : wanted)
        {
            auto made = createModule (item.uuid, chain, subChain, {}, {});
            // Only a failure before anything was created gives up, with the chains untouched.
            // Later ones are skipped: if the second of three fails, the first and third are still
            // placed.
            if (made.module == nullptr && created.empty())
                return false;
            if (made.module == nullptr)
                continue;
            // Runs while the module is still outside the chains, so no block plays it half set up.
            if (item.setUp)
                item.setUp (*made.module);
            created.emplace_back (&item, std::move (made));
        }

        const EngineOperation operation (locks, EngineOperation::Extent::chains, EngineOperation::Duration::moment);
        for (auto& [item, made] : created)
            if (auto old = chains.place (std::move (made.module), chain, subChain, item->index, item->replace))
                replaced.push_back (std::move (old));
    }
    // The operation has ended by now, so closing views and freeing modules doesn't hold up the
    // sound.
    for (const auto& module : replaced)
        forgetModule (*module);
    replaced.clear();
    chainsChanged();
    return true;
}

/** Ready to play. The sound goes on meanwhile. */
jcEngine::NewModule jcEngine::createModule (const juce::String& uuid, int chain, int subChain,
                                            const juce::ValueTree& state, const juce::MemoryBlock& circuitStates,
                                            std::unique_ptr<jSimpleArchive> archive, std::optional<float> itsTempo)
{
    // An empty NewModule stands for failure throughout, so callers have to test its module for
    // null.
    if (uuid.isEmpty() || (state.isValid() && !state.getType().toString().equalsIgnoreCase ("module")))
        return {};

    const auto& catalogue = moduleCatalogue::getInstance();
    if (archive == nullptr)
        archive = catalogue.openModuleArchive (uuid, &skinArchive);
    if (archive == nullptr)
        return {};

    // A given state is copied, as ValueTrees share their data and the caller's must not change
    // with the module. Without one the archive's default preset is used, and failing that a bare
    // tree with only the UUID.
    auto tree = state.isValid() ? state.createCopy() : archive->loadValueTree ("default_preset.vt");
    if (!tree.isValid())
        tree = { "module", { { "UUID", uuid } } };
    // A negative place means that the tree decides: chain -1 with an iChain of 1 becomes 1.
    // Without that property it stays -1 and is left to isPlace.
    if (chain < 0)
        chain = tree.getProperty ("iChain", -1);
    if (subChain < 0)
        subChain = tree.getProperty ("iSubChain", -1);
    if (!ModuleChains::isPlace (chain, subChain))
        return {};

    const auto* const entry = catalogue.findByUuid (uuid);
    const auto make = [&]<typename Module> (std::in_place_type_t<Module>) -> std::unique_ptr<jcModule>
    {
        // Moves the archive away, so make can be called just once. A module that the catalogue
        // doesn't list gets a resample preference of 0.
        return std::make_unique<Module> (*this, std::move (archive), tree, circuitStates, uuid,
                                         entry != nullptr ? entry->resamplePreference : 0, subChain,
                                         entry != nullptr && entry->disableWhenOutputAct);
    };
    const bool isPlugin = uuid.equalsIgnoreCase (jcModule3rdParty::uuid);
    // For a plug-in the caller must hold locks.analysis, since this releases it until the method
    // returns. Other threads can change the chains meanwhile, so nothing learned about them before
    // the call is sure to hold after it.
    std::optional<juce::ScopedUnlock> noLock;
    if (isPlugin) // which may take its time, or ask the player something before it plays
        noLock.emplace (locks.analysis);
    auto module = isPlugin ? make (std::in_place_type<jcModule3rdParty>) : make (std::in_place_type<jcModule>);
    if (!state.isValid() && subChain == 2)
        module->setChannelsInUse (2);
    module->setTempo (itsTempo.value_or (tempo));
    if (isAudioStreaming())
        module->reprepare();
    else
        module->prepare (false, false);
    if (isPlugin)
        runOnMessageThread ([] {}); // which loads it now, if it hasn't yet
    return { std::move (module), chain, subChain };
}

jcModule* jcEngine::placeModule (NewModule created, int index, bool replace)
{
    // Taken before the move below, which leaves created.module empty.
    auto* const module = created.module.get();
    if (module == nullptr)
        return nullptr;

    std::unique_ptr<jcModule> replaced;
    {
        const EngineOperation operation (locks, EngineOperation::Extent::chains, EngineOperation::Duration::moment);
        replaced = chains.place (std::move (created.module), created.chain, created.subChain, index, replace);
    }
    if (replaced != nullptr)
        forgetModule (*replaced);
    return module;
}

void jcEngine::deleteModule (jcModule* module, bool refreshEditor)
{
    std::vector<std::unique_ptr<jcModule>> removed;
    {
        const EngineOperation operation (locks, EngineOperation::Extent::chains, EngineOperation::Duration::moment);
        // One call can hand back several modules, or none, and then nothing has changed and nobody
        // is told.
        removed = chains.take (module);
    }
    if (removed.empty())
        return;
    for (const auto& m : removed)
        forgetModule (*m);
    removed.clear();
    chainsChanged (refreshEditor);
}

/** Nothing reaches the module after this. Closing its views takes some milliseconds, so the sound goes on meanwhile. */
void jcEngine::forgetModule (jcModule& module)
{
    const juce::ScopedLock analysis (locks.analysis); // no message is on its way to it
    // This is a bare pointer that owns nothing, so it would outlive the module.
    if (path->soloModule == &module)
        path->soloModule = nullptr;
    samplePump.remove (&module);
    if (auto* const view = getEditor())
        view->moduleIsLeaving (module);
    module.deleteGUI();
    // Queued messages hold the module's address. They are dropped last, so that those posted while
    // the views closed go too.
    paramThread.dropQueuedModuleMessage (&module);
}

bool jcEngine::moveModuleWithinSubChain (int chain, int subChain, int from, int to)
{
    {
        const EngineOperation operation (locks, EngineOperation::Extent::chains, EngineOperation::Duration::moment);
        chains.move (chain, subChain, from, to);
    }
    chainsChanged();
    return true;
}

void jcEngine::clearChains()
{
    // The list lives until the loop ends, so all modules are forgotten before the first one is
    // freed. The preset isn't marked as modified here, unlike in chainsChanged.
    for (const auto& module : removeAllModules())
        forgetModule (*module);
    requestAlignment();
}

/** The caller forgets and frees them, when the sound goes on. */
std::vector<std::unique_ptr<jcModule>> jcEngine::removeAllModules()
{
    const EngineOperation operation (locks, EngineOperation::Extent::chains, EngineOperation::Duration::moment);
    return chains.takeAll();
}

void jcEngine::resetModule (jcModule* module)
{
    int chain, subChain, index;
    // Passes no state, so the new module starts from its default preset in the same place. Once it
    // is replaced, the old pointer is dead.
    if (findModule (module, chain, subChain, index))
        insertModule (module->getUuid(), chain, subChain, index, true);
}

/** Blocks do the fades, so this waits for them, unless none are coming. */
void jcEngine::reprepareAside (jcModule& module)
{
    const juce::ScopedLock analysis (locks.analysis);
    int chain, subChain, index;
    if (module.hostsPlugin())
        return module.prepare (true, false); // it does so without another one
    if (!isAudioStreaming() || !findModule (&module, chain, subChain, index))
        return module.reprepare();

    juce::MemoryBlock circuitStates;
    module.saveCircuitStates (circuitStates);
    auto other = createModule (module.getUuid(), chain, subChain, module.getStateTree ({}), circuitStates);
    if (other.module == nullptr)
        return module.reprepare();

    auto& placed = *chains.findPlace (&module);
    // A restart lets no block play, and itself waits for the lock that is held here.
    const auto waitForFade = [&]
    {
        // Also ends when a restart is wanted, so the return value tells whether the exchange
        // really took place.
        clock.waitUntil ([&] { return placed.isExchanged() || isRestartWanted; });
        return placed.isExchanged();
    };
    {
        // Held for the exchange only. Each block needs this lock to play, so a wait for the fade
        // under it would wait for blocks that can't come.
        const juce::ScopedLock audio (locks.audio);
        placed.setStandIn (std::move (other.module));
    }
    module.putAside (waitForFade());
    module.reprepare();
    module.putAside (false);
    {
        const juce::ScopedLock audio (locks.audio);
        placed.endStandIn();
    }
    waitForFade();
    {
        const juce::ScopedLock audio (locks.audio);
        // Taken back under the lock but freed at the end of the method, when blocks can play
        // again.
        other.module = placed.takeStandIn();
    }
    forgetModule (*other.module);
}

void jcEngine::chainsChanged (bool refreshEditor)
{
    setPresetModified (true);
    // Modules differ in delay, so the chains are lined up anew: with 100 and 64 samples the second
    // is held back by 36.
    alignChains();
    propagateModuleMeta (nullptr);
    automation.refresh();
    if (refreshEditor)
        refreshChainViewIfShown();
}

/** Those of other makers, which do some things on the message thread only. */
bool jcEngine::hasPlugins() const
{
    bool result = false;
    const juce::ScopedLock chainsLock (locks.chains);
    chains.forEachModule ([&] (const jcModule& module) { result |= module.hostsPlugin(); });
    return result;
}

void jcEngine::setSubChainEnabled (int chain, int subChain, bool shouldBeEnabled)
{
    if (!chains.setSubChainEnabled (chain, subChain, shouldBeEnabled))
        return;
    // Only sets a flag for the parameter thread, so a preset that switches many sub-chains doesn't
    // refresh the automation for each one.
    requestAutomationRefresh();
    if (presetApplying)
        return;
    alignChains();
    refreshChainViewIfShown (chain, subChain);
}

juce::Component* jcEngine::getModuleGUI (int chain, int subChain, int index) const
{
    const auto* const module = getModule (chain, subChain, index);
    return module != nullptr ? module->getGUI() : nullptr;
}

juce::Component* jcEngine::createModuleGUI (int chain, int subChain, int index, juce::Component* parent)
{
    auto* const module = getModule (chain, subChain, index);
    return module != nullptr ? module->createGUI (parent, false) : nullptr;
}

void jcEngine::propagateModuleMeta (const jcModule* source)
{
    // Circuits follow as they follow a knob: the sound goes on.
    const juce::ScopedLock analysis (locks.analysis);
    // News travels backwards: the earlier module names what it wants to know and gets it from the
    // one behind it. With none behind it gets an empty var, which replaces what a former neighbour
    // told it.
    for (const auto& [earlier, later] : chains.getNeighbours (source))
        for (const auto& name : earlier->getMetaSubscriptions())
            earlier->broadcastToCircuits (name, later != nullptr ? later->getModuleMeta (name) : juce::var());
}
