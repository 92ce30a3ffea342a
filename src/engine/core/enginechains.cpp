/*
 * Keeps the modules in ordered lists that own them, one list per sub-chain, and derives from these
 * the run lists of plain pointers, one per chain. An insertion creates the module completely
 * before placeModule starts an engineoperation, and a deletion frees modules only after its
 * operation has ended, so the slow work stays out of it. A change to a list or to a sub-chain's
 * switch has to be followed by rebuildRunLists before anything is freed, or the run lists would
 * point to dead modules. Inserting, deleting and moving then end in chainsChanged, which marks the
 * preset and brings neighbours and view up to date.
 */
#include "engine/core/engine.h"
#include "engine/modules/modulecatalogue.h"

// Guards the array indexing below. A -1, which stands here for an unknown place, fails the test
// like an index that is too large.
bool jcEngine::isPlace (int chain, int subChain)
{
    return chain >= 0 && chain < chainCount && subChain >= 0 && subChain < subChainCount;
}

juce::String jcEngine::getSubChainName (int chain, int subChain)
{
    static const char* const kinds[] = { "Stomps", "Amps", "Effects" };
    // Chain 1 with sub-chain 0 gives "StompsB". Nothing is checked here, so the caller must pass a
    // place that isPlace accepts.
    return juce::String (kinds[subChain]) + "AB"[chain];
}

// Returns null and leaves the chains as they were when no module can be created. A negative chain
// or sub-chain is looked up in the module's state, and a negative index appends.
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
    // The analysis lock has been given back by now; chainsChanged takes it again for a moment of
    // its own.
    if (inserted != nullptr)
        chainsChanged();
    return inserted;
}

/** Ready to play. The sound goes on meanwhile. */
jcEngine::newmodule jcEngine::createModule (const juce::String& uuid, int chain, int subChain,
                                            const juce::ValueTree& state, const juce::MemoryBlock& circuitStates,
                                            std::unique_ptr<jSimpleArchive> archive)
{
    // An invalid state is allowed and asks for the module's default preset, but a valid one must
    // be a "module" tree, in upper or lower case.
    if (uuid.isEmpty() || (state.isValid() && !state.getType().toString().equalsIgnoreCase ("module")))
        return {};

    const auto& catalogue = moduleCatalogue::getInstance();
    if (archive == nullptr)
        archive = catalogue.openModuleArchive (uuid, &skinArchive);
    if (archive == nullptr)
        return {};

    // A ValueTree shares its data between copies of the handle, so without createCopy the module
    // would write into the caller's tree.
    auto tree = state.isValid() ? state.createCopy() : archive->loadValueTree ("default_preset.vt");
    if (!tree.isValid())
        tree = { "module", { { "UUID", uuid } } };
    // A tree without the property yields -1 again, which isPlace then refuses.
    if (chain < 0)
        chain = tree.getProperty ("iChain", -1);
    if (subChain < 0)
        subChain = tree.getProperty ("iSubChain", -1);
    if (!isPlace (chain, subChain))
        return {};

    // The catalogue may not know a module whose archive the caller brought along; it then gets 0
    // and false.
    const auto* const entry = catalogue.findByUuid (uuid);
    auto module = std::make_unique<jcModule> (*this, std::move (archive), tree, circuitStates, uuid,
                                              entry != nullptr ? entry->resamplePreference : 0, subChain,
                                              entry != nullptr && entry->disableWhenOutputAct);
    if (!state.isValid() && subChain == 2)
        module->setChannelsInUse (2);
    // Preparing comes before the module is in a list, so no run list can hold it half prepared.
    if (isAudioStreaming())
        module->reprepare();
    else
        module->prepare (false, false);
    // Hands back the place as it was resolved, since the arguments may have been negative.
    return { std::move (module), chain, subChain };
}

jcModule* jcEngine::placeModule (newmodule created, int index, bool replace)
{
    // Taken now because the unique_ptr is moved from below, while the caller still needs the
    // address.
    auto* const module = created.module.get();
    if (module == nullptr)
        return nullptr;

    std::unique_ptr<jcModule> replaced; // freed when the sound goes on
    // Locals are destroyed in reverse order: this operation ends first, and only then does the
    // replaced module get freed. Swapping the two declarations would free it inside the operation.
    const engineoperation operation (locks);
    auto& list = subChains[(size_t) created.chain][(size_t) created.subChain];
    // With three modules, index 1 stays 1, while -1 and 7 both become 3, the end. There is nothing
    // to replace at the end, so such a call inserts even when replace is set.
    const auto place = index < 0 ? list.size() : std::min ((size_t) index, list.size());
    if (replace && place < list.size())
    {
        replaced = std::exchange (list[place], std::move (created.module));
        forgetModule (replaced.get());
    }
    else
        list.insert (list.begin() + (std::ptrdiff_t) place, std::move (created.module));
    // Until this runs, the run lists still hold the pointer to a replaced module.
    rebuildRunLists();
    return module;
}

// Deleting a marker of a split also takes the markers of the same group in its list; the plain
// modules between them stay.
void jcEngine::deleteModule (jcModule* module, bool refreshEditor)
{
    std::vector<std::unique_ptr<jcModule>> removed;
    {
        const engineoperation operation (locks);
        int chain, subChain, index;
        // The search only compares addresses, so the pointer isn't followed before it is known to
        // be in a list.
        if (!findModule (module, chain, subChain, index))
            return;

        // Group numbers count the splits from the front, so earlier insertions and moves may have
        // left old ones in the modules.
        assignSplitBranches();
        // A plain module gets -1, and so does a marker with no opening marker before it; either is
        // then removed alone.
        const int group = module->getSplitRole() != 0 ? module->splitPlace.group : -1;
        auto& list = subChains[(size_t) chain][(size_t) subChain];
        // Runs backwards so that erasing an element doesn't shift those still to be visited.
        for (size_t i = list.size(); i-- > 0;)
        {
            const bool isMarkerOfGroup =
                group >= 0 && list[i]->getSplitRole() != 0 && list[i]->splitPlace.group == group;
            if (list[i].get() == module || isMarkerOfGroup)
            {
                forgetModule (list[i].get());
                // Moved out instead of destroyed, as the run lists point to it until they are
                // rebuilt.
                removed.push_back (std::move (list[i]));
                list.erase (list.begin() + (std::ptrdiff_t) i);
            }
        }
        rebuildRunLists();
    }
    removed.clear(); // the sound goes on meanwhile
    chainsChanged (refreshEditor);
}

/** Nothing reaches the module after this. */
void jcEngine::forgetModule (jcModule* module)
{
    // The run lists still name the module at this point; the callers rebuild them within the same
    // operation.
    module->deleteGUI();
    paramThread.forgetModule (module);
    samplePump.remove (module);
    // A bare pointer, which would dangle once the caller frees the module.
    if (soloModule == module)
        soloModule = nullptr;
}

// The target is a gap counted before the module is taken out. From A B C D, moving 0 to 3 gives B
// C A D, and moving 3 to 1 gives A D B C. A target of from or from + 1 changes nothing.
bool jcEngine::moveModuleWithinSubChain (int chain, int subChain, int from, int to)
{
    {
        const engineoperation operation (locks);
        auto& list = subChains[(size_t) chain][(size_t) subChain];
        // The inner max keeps the upper bound at 0 for an empty list, because std::clamp is
        // undefined when its bounds are crossed.
        from = std::clamp (from, 0, std::max ((int) list.size() - 1, 0));
        to = std::clamp (to, 0, (int) list.size());
        const auto first = list.begin();
        // The module lands before the one that was at the target.
        if (to > from)
            std::rotate (first + from, first + from + 1, first + to);
        else
            std::rotate (first + to, first + from, first + std::min (from + 1, (int) list.size()));
        rebuildRunLists();
    }
    chainsChanged();
    return true;
}

// Unlike the single edits it doesn't call chainsChanged, so the modified mark and the view stay as
// they are.
void jcEngine::clearChains()
{
    // Declared before the operation and thus destroyed after it: the modules are freed once the
    // operation has ended.
    std::vector<std::unique_ptr<jcModule>> removed;
    const engineoperation operation (locks);
    for (auto& chain : subChains)
        for (auto& list : chain)
        {
            for (size_t i = list.size(); i-- > 0;)
            {
                forgetModule (list[i].get());
                removed.push_back (std::move (list[i]));
            }
            // The moves left null pointers behind, which rebuildRunLists would follow.
            list.clear();
        }
    absentModules.clear();
    rebuildRunLists();
}

// Puts a newly created module with the same UUID in this one's place. The old module is freed by
// that, so the caller's pointer is dead afterwards; if creation fails, the old one stays.
void jcEngine::resetModule (jcModule* module)
{
    int chain, subChain, index;
    if (findModule (module, chain, subChain, index))
        insertModule (module->getUuid(), chain, subChain, index, true);
}

void jcEngine::chainsChanged (bool refreshEditor)
{
    setPresetModified (true);
    // A changed order gives modules other neighbours, so they have to hear the values of the new
    // ones.
    propagateModuleMeta (nullptr);
    if (refreshEditor)
        refreshChainView();
}

void jcEngine::rebuildRunLists()
{
    // Audio before chains, as in setSubChainEnabled; taking them the other way round elsewhere
    // could deadlock. The locks are re-entrant, so a caller may already hold both.
    const juce::ScopedLock audio (locks.audio);
    const juce::ScopedLock chains (locks.chains);
    anyModuleTakesChainInput = false;
    for (size_t chain = 0; chain < runLists.size(); ++chain)
    {
        runLists[chain].clear();
        // Sub-chains are appended in index order, which makes the order in the run list. Those
        // switched off are skipped, though their modules stay owned, and they don't count for
        // anyModuleTakesChainInput.
        for (size_t subChain = 0; subChain < subChainCount; ++subChain)
            if (subChainEnabled[chain][subChain])
                for (const auto& module : subChains[chain][subChain])
                {
                    runLists[chain].push_back (module.get());
                    anyModuleTakesChainInput |= module->takesChainInput();
                }
    }
    automationStale = true;
    paramThread.notify();
}

void jcEngine::setSubChainEnabled (int chain, int subChain, bool shouldBeEnabled)
{
    {
        const juce::ScopedLock audio (locks.audio);
        const juce::ScopedLock chains (locks.chains);
        auto& enabled = subChainEnabled[(size_t) chain][(size_t) subChain];
        // An unchanged switch leaves early and spares the rebuild as well as the new view.
        if (enabled == shouldBeEnabled)
            return;
        enabled = shouldBeEnabled;
        rebuildRunLists();
    }
    if (!presetApplying)
        refreshChainView (chain, subChain);
}

// Copies the pointers, chain 0 before chain 1, so the caller can walk them without the lock. They
// don't own anything and mustn't be kept beyond a deletion.
std::vector<jcModule*> jcEngine::getPlayingModules() const
{
    const juce::ScopedLock chains (locks.chains);
    auto modules = runLists[0];
    modules.insert (modules.end(), runLists[1].begin(), runLists[1].end());
    return modules;
}

// Finds modules in disabled sub-chains too. The lock ends with the call, so it doesn't keep the
// returned module alive.
jcModule* jcEngine::getModule (int chain, int subChain, int index) const
{
    const juce::ScopedLock chains (locks.chains);
    if (!isPlace (chain, subChain))
        return nullptr;
    const auto& list = subChains[(size_t) chain][(size_t) subChain];
    return index >= 0 && index < (int) list.size() ? list[(size_t) index].get() : nullptr;
}

int jcEngine::getModuleCount (int chain, int subChain) const
{
    const juce::ScopedLock chains (locks.chains);
    return isPlace (chain, subChain) ? (int) subChains[(size_t) chain][(size_t) subChain].size() : 0;
}

// The output arguments serve as loop counters and so already hold the place when a match returns.
// A null pointer is simply not found.
bool jcEngine::findModule (const jcModule* module, int& chain, int& subChain, int& index) const
{
    const juce::ScopedLock chains (locks.chains);
    for (chain = 0; chain < chainCount; ++chain)
        for (subChain = 0; subChain < subChainCount; ++subChain)
        {
            const auto& list = subChains[(size_t) chain][(size_t) subChain];
            for (index = 0; index < (int) list.size(); ++index)
                if (list[(size_t) index].get() == module)
                    return true;
        }
    // The finished loops would leave the counts behind, which could pass for indexes.
    chain = subChain = index = -1;
    return false;
}

bool jcEngine::containsModule (const jcModule* module) const
{
    int chain, subChain, index;
    return findModule (module, chain, subChain, index);
}

bool jcEngine::hasSpeakerModule (int chain, int subChain) const
{
    const juce::ScopedLock chains (locks.chains);
    if (!isPlace (chain, subChain))
        return false;
    const auto& list = subChains[(size_t) chain][(size_t) subChain];
    return std::any_of (list.begin(), list.end(),
                        [] (const auto& module)
                        { return moduleCatalogue::getInstance().hasCategory (module->getUuid(), "Speakers"); });
}

// Goes by the run lists, so modules in disabled sub-chains aren't woken.
void jcEngine::wakeAllModules()
{
    const juce::ScopedLock chains (locks.chains);
    for (const auto& list : runLists)
        for (auto* module : list)
            module->wake();
}

/** A split may reach over sub-chains, even into the other chain: the walk just goes on. */
void jcEngine::assignSplitBranches()
{
    const juce::ScopedLock chains (locks.chains);
    // Role 2 opens a group and role 7 closes it. The roles 2, 0, 7, 0 give the contexts 2, 2, 7, 0
    // and the groups 0, 0, 0, -1; the next role 2 starts group 1.
    int context = 0, group = -1;
    forEachModule (
        [&] (jcModule& module)
        {
            const int role = module.getSplitRole();
            if (role != 0)
                context = role;
            if (role == 2)
                ++group;
            module.splitPlace = { context, context != 0 ? group : -1 };
            // Reset only after the closing marker got its place, so that it still belongs to the
            // split.
            if (context == 7)
                context = 0;
        });
}

bool jcEngine::isSplitBranchStart (int chain, int subChain, int index) const
{
    const juce::ScopedLock chains (locks.chains);
    const auto* const module = getModule (chain, subChain, index);
    // False only for a module within a split that isn't its opening marker. It relies on the
    // places that assignSplitBranches set last.
    return module == nullptr || module->splitPlace.context == 0 || module->getSplitRole() == 2;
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

// Tells modules the values of their right-hand neighbour. A known source updates just the module
// before it; null or an unknown source updates sub-chains 0 and 1 of both chains.
void jcEngine::propagateModuleMeta (const jcModule* source)
{
    struct neighbours
    {
        jcModule *earlier, *later; // the last of a list has none behind it
    };
    std::vector<neighbours> pairs;

    const juce::ScopedLock analysis (locks.analysis);
    {
        // Held only while the pairs are collected; the broadcasts run without it.
        const juce::ScopedLock chains (locks.chains);
        const bool isKnown = source != nullptr && containsModule (source);
        for (const auto& chain : subChains)
            for (const auto& list : chain)
                for (size_t i = 0; i < list.size(); ++i)
                {
                    auto* const later = i + 1 < list.size() ? list[i + 1].get() : nullptr;
                    // In a list M, N the source N selects the pair M, N, whereas the source M
                    // selects none, as nothing precedes it. Without a source the last module is
                    // paired with null and receives empty values.
                    if (isKnown ? later == source : &list != &chain[2])
                        pairs.push_back ({ list[i].get(), later });
                }
    }

    // Circuits follow as they follow a knob: the sound goes on.
    for (const auto& [earlier, later] : pairs)
        for (const auto& name : earlier->getMetaSubscriptions())
            earlier->broadcastToCircuits (name, later != nullptr ? later->getModuleMeta (name) : juce::var());
}
