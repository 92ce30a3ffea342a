/*
 * Keeps the modules in the sub-chains of each chain and derives delays, split branches and preset
 * records from their order. A change of the layout takes the audio lock, then that of the chains,
 * and ends in changed(), which renews the flags for the blocks; lookups such as findModule() take
 * the chains lock alone. Splits aren't stored as a tree: marker modules in the row open a split,
 * open a branch or merge, and a pass from front to back keeps track of where it stands.
 */
#include "engine/core/modulechains.h"

#include "engine/modules/modulecatalogue.h"

namespace
{
/** By how many samples the sound is held back on its way through the modules and their splits. */
struct DelayOnTheWay
{
    // Wants the modules in the order in which they play. If a split begins at 10 samples, one
    // branch adds 64 and another nothing, the branches stand at 74 and 10, and behind the merge
    // the sound goes on at 74.
    void pass (const jcModule& module)
    {
        // Noted before the markers are looked at, because a marker that merges or opens the next
        // branch replaces `delay`.
        if (branch >= 0)
            branches[(size_t) branch] = delay;
        if (module.opensSplit() || (module.getSplitRole() != 0 && branch < 0)) // as they play, a split begins here
            branches.fill (atSplit = delay);
        if (module.mergesBranches())
        {
            delay = getSlowest();
            branch = -1;
        }
        else if (module.opensBranch())
        {
            branch = (int) module.getBranch();
            delay = atSplit;
        }
        // Added last, so a marker's own delay belongs to the branch that it opens, or to the sound
        // behind the merge.
        delay += module.getDelaySamples();
    }

    int getSlowest() const { return *std::max_element (branches.begin(), branches.end()); }
    int get() const { return branch < 0 ? delay : atSplit; } // branches that nothing merges aren't heard

    int delay = 0, atSplit = 0, branch = -1;
    std::array<int, PlacedModule::branchCount> branches{};
};
} // namespace

bool ModuleChains::isPlace (int chain, int subChain)
{
    return chain >= 0 && chain < chainCount && subChain >= 0 && subChain < subChainCount;
}

juce::String ModuleChains::getSubChainName (int chain, int subChain)
{
    static const char* const kinds[] = { "Stomps", "Amps", "Effects" };
    return juce::String (kinds[subChain]) + "AB"[chain];
}

// Changes

std::unique_ptr<jcModule> ModuleChains::place (std::unique_ptr<jcModule> module, int chain, int subChain, int index,
                                               bool replace)
{
    // Made before the locks are taken, so that the sound doesn't wait for it.
    auto placed = std::make_unique<PlacedModule> (std::move (module));
    const juce::ScopedLock audio (locks.audio), chainsLock (locks.chains);
    auto& list = getList (chain, subChain);
    // A negative index, or one past the end, appends; with nothing at that position, even
    // `replace` only adds.
    const auto position = index < 0 ? list.size() : std::min ((size_t) index, list.size());
    const bool isReplaced = replace && position < list.size();
    if (isReplaced)
        list[position].swap (placed);
    else
        list.insert (list.begin() + (std::ptrdiff_t) position, std::move (placed));
    changed();
    // After the swap `placed` holds the old module, which now belongs to the caller. After an
    // insertion it is empty and must not be touched.
    return isReplaced ? placed->release() : nullptr;
}

// A split marker takes the other markers of its group in the same sub-chain along, since they make
// no sense without each other; the ordinary modules between them stay.
std::vector<std::unique_ptr<jcModule>> ModuleChains::take (const jcModule* module)
{
    std::vector<std::unique_ptr<jcModule>> taken;
    const juce::ScopedLock audio (locks.audio), chainsLock (locks.chains);
    int chain, subChain, index;
    if (!findModule (module, chain, subChain, index))
        return taken;

    // Group numbers date from the last pass and may no longer fit the present order.
    assignSplitBranches();
    const int group = module->getSplitRole() != 0 ? module->splitPlace.group : -1;
    auto& list = getList (chain, subChain);
    // Backwards, so that erasing doesn't shift the entries still to be looked at. The modules
    // therefore come out last first.
    for (size_t i = list.size(); i-- > 0;)
    {
        const auto& other = list[i]->get();
        const bool isMarkerOfGroup = group >= 0 && other.getSplitRole() != 0 && other.splitPlace.group == group;
        if (&other == module || isMarkerOfGroup)
        {
            taken.push_back (list[i]->release());
            list.erase (list.begin() + (std::ptrdiff_t) i);
        }
    }
    changed();
    return taken;
}

std::vector<std::unique_ptr<jcModule>> ModuleChains::takeAll()
{
    std::vector<std::unique_ptr<jcModule>> taken;
    const juce::ScopedLock audio (locks.audio), chainsLock (locks.chains);
    for (auto& chain : subChains)
        for (auto& list : chain)
            for (; !list.empty(); list.pop_back())
                taken.push_back (list.back()->release());
    // The records of absent modules go too, or describe() would write them into the next preset.
    absentModules.clear();
    changed();
    return taken;
}

void ModuleChains::move (int chain, int subChain, int from, int to)
{
    const juce::ScopedLock audio (locks.audio), chainsLock (locks.chains);
    auto& list = getList (chain, subChain);
    from = std::clamp (from, 0, std::max ((int) list.size() - 1, 0));
    // `to` is a gap in the list as it stands before the move: in A B C, moving 0 to 2 gives B A C,
    // and moving 2 to 0 gives C A B. That is why it may equal the size.
    to = std::clamp (to, 0, (int) list.size());
    const auto first = list.begin();
    if (to > from)
        std::rotate (first + from, first + from + 1, first + to);
    else
        std::rotate (first + to, first + from, first + std::min (from + 1, (int) list.size()));
    changed();
}

bool ModuleChains::setSubChainEnabled (int chain, int subChain, bool shouldBeEnabled)
{
    const juce::ScopedLock audio (locks.audio), chainsLock (locks.chains);
    if (std::exchange (enabled[(size_t) chain][(size_t) subChain], shouldBeEnabled) == shouldBeEnabled)
        return false;
    changed();
    return true;
}

/** Works out what blocks want to know. */
void ModuleChains::changed()
{
    anyModuleTakesChainInput = false;
    for (size_t chain = 0; chain < chainCount; ++chain)
    {
        bool isSplit = false;
        for (size_t sub = 0; sub < subChainCount; ++sub)
        {
            // A sub-chain is marked when a split reaches across either of its edges. If a split
            // opens in the first and merges in the second, both are marked and the third isn't.
            const bool beginsSplit = isSplit;
            for (const auto& placed : subChains[chain][sub])
            {
                const auto& module = placed->get();
                isSplit = module.opensBranch() || (isSplit && !module.mergesBranches());
                anyModuleTakesChainInput |= module.takesChainInput();
            }
            cutSplits[chain][sub] = beginsSplit || isSplit;
        }
    }
}

void ModuleChains::assignSplitBranches()
{
    const juce::ScopedLock chainsLock (locks.chains);
    int context = 0, group = -1;
    forEachModule (
        [&] (jcModule& module)
        {
            if (const int role = module.getSplitRole(); role != 0)
                context = role;
            if (module.opensSplit())
                ++group;
            // Written before a merge resets the context, so the merging marker still belongs to
            // its group. Modules outside a split get group -1.
            module.splitPlace = { context, context != 0 ? group : -1 };
            if (module.mergesBranches())
                context = 0;
        });
}

// Questions

jcModule* ModuleChains::getModule (int chain, int subChain, int index) const
{
    const juce::ScopedLock chainsLock (locks.chains);
    // A place that doesn't exist counts 0 modules, so the list is looked up only for a valid one.
    // The pointer is only lent and lasts as long as the module does.
    return index >= 0 && index < getModuleCount (chain, subChain)
               ? &getSubChain (chain, subChain)[(size_t) index]->get()
               : nullptr;
}

int ModuleChains::getModuleCount (int chain, int subChain) const
{
    const juce::ScopedLock chainsLock (locks.chains);
    return isPlace (chain, subChain) ? (int) getSubChain (chain, subChain).size() : 0;
}

bool ModuleChains::findModule (const jcModule* module, int& chain, int& subChain, int& index) const
{
    const juce::ScopedLock chainsLock (locks.chains);
    // The results serve as loop counters and simply stop at the hit. The calls inside take the
    // chains lock again, which a JUCE critical section allows to the same thread.
    for (chain = 0; chain < chainCount; ++chain)
        for (subChain = 0; subChain < subChainCount; ++subChain)
            for (index = 0; index < getModuleCount (chain, subChain); ++index)
                if (getModule (chain, subChain, index) == module)
                    return true;
    chain = subChain = index = -1;
    return false;
}

bool ModuleChains::containsModule (const jcModule* module) const
{
    int chain, subChain, index;
    return findModule (module, chain, subChain, index);
}

bool ModuleChains::hasSpeakerModule (int chain, int subChain) const
{
    const juce::ScopedLock chainsLock (locks.chains);
    if (!isPlace (chain, subChain))
        return false;
    const auto& list = getSubChain (chain, subChain);
    return std::any_of (list.begin(), list.end(),
                        [] (const auto& placed)
                        { return moduleCatalogue::getInstance().hasCategory (placed->get().getUuid(), "Speakers"); });
}

bool ModuleChains::isSplitBranchStart (int chain, int subChain, int index) const
{
    const juce::ScopedLock chainsLock (locks.chains);
    const auto* const module = getModule (chain, subChain, index);
    // Also true outside a split and where no module stands, such as behind the last one. It relies
    // on what assignSplitBranches() wrote last.
    return module == nullptr || module->splitPlace.context == 0 || module->opensSplit();
}

bool ModuleChains::isSubChainEnabled (int chain, int subChain) const
{
    const juce::ScopedLock chainsLock (locks.chains);
    return enabled[(size_t) chain][(size_t) subChain];
}

bool ModuleChains::areBothChainsUsed() const
{
    const juce::ScopedLock chainsLock (locks.chains);
    return isChainUsed (0) && isChainUsed (1);
}

bool ModuleChains::isChainUsed (int chain) const
{
    // Takes no lock itself. Either of the two keeps the lists still, because a change of the
    // layout needs both.
    for (int sub = 0; sub < subChainCount; ++sub)
        if (isSwitchedOn (chain, sub) && !getSubChain (chain, sub).empty())
            return true;
    return false;
}

int ModuleChains::findDelay (int chain, int subChain) const
{
    // Counts this sub-chain alone, from zero and whether or not it is switched on.
    DelayOnTheWay way;
    for (const auto& placed : getSubChain (chain, subChain))
        way.pass (placed->get());
    return way.get();
}

std::vector<jcModule*> ModuleChains::getModules() const
{
    std::vector<jcModule*> modules;
    const juce::ScopedLock chainsLock (locks.chains);
    // Modules in sub-chains that are switched on come first, so whoever takes the first answer, as
    // HostAutomation does, hears those before the others.
    for (const bool isOn : { true, false })
        for (int chain = 0; chain < chainCount; ++chain)
            for (int sub = 0; sub < subChainCount; ++sub)
                if (isSwitchedOn (chain, sub) == isOn)
                    for (const auto& placed : getSubChain (chain, sub))
                        modules.push_back (&placed->get());
    return modules;
}

PlacedModule* ModuleChains::findPlace (const jcModule* module) const
{
    PlacedModule* found = nullptr;
    const juce::ScopedLock chainsLock (locks.chains);
    forEachPlace ([&] (PlacedModule& placed) { found = &placed.get() == module ? &placed : found; });
    return found;
}

void ModuleChains::wakeAll()
{
    const juce::ScopedLock chainsLock (locks.chains);
    forEachModule ([] (jcModule& module) { module.wake(); });
}

std::vector<std::pair<jcModule*, jcModule*>> ModuleChains::getNeighbours (const jcModule* wanted) const
{
    std::vector<std::pair<jcModule*, jcModule*>> pairs;
    const juce::ScopedLock chainsLock (locks.chains);
    const bool isKnown = wanted != nullptr && containsModule (wanted);
    for (const auto& chain : subChains)
        for (const auto& list : chain)
            for (size_t i = 0; i < list.size(); ++i)
            {
                auto* const later = i + 1 < list.size() ? &list[i + 1]->get() : nullptr;
                // For a module in the chains this gives the pair with the one before it, or
                // nothing if it comes first in its list. Otherwise it gives each module with its
                // follower, null behind the last, leaving out the third sub-chain of each chain.
                if (isKnown ? later == wanted : &list != &chain[2])
                    pairs.emplace_back (&list[i]->get(), later);
            }
    return pairs;
}

// Playing

void ModuleChains::prepare()
{
    // This lock alone is enough to keep the lists still, as they change only under both.
    const juce::ScopedLock audio (locks.audio);
    forEachPlace ([] (PlacedModule& placed) { placed.prepare(); });
}

int ModuleChains::alignBranches (int chain) const
{
    DelayOnTheWay way;
    const juce::ScopedLock chainsLock (locks.chains);
    for (int sub = 0; sub < subChainCount; ++sub)
    {
        // What is switched off adds no delay and must not count.
        if (!isSwitchedOn (chain, sub))
            continue;
        for (const auto& placed : getSubChain (chain, sub))
        {
            way.pass (placed->get());
            // The merge leaves the branches' delays in place, so they can still be compared here.
            // With 74 and 10 samples, the first is held back by 0 and the second by 64, and both
            // arrive together.
            if (placed->get().mergesBranches())
                for (size_t i = 0; i < way.branches.size(); ++i)
                    placed->holdBranch (i, way.getSlowest() - way.branches[i]);
        }
    }
    return way.get();
}

void ModuleChains::renewStoppedModules()
{
    const juce::ScopedLock analysis (locks.analysis);
    std::vector<PlacedModule*> places;
    {
        const juce::ScopedLock chainsLock (locks.chains);
        forEachPlace ([&] (PlacedModule& placed) { places.push_back (&placed); });
    }
    // Renewed from a copy of the list, so the chains lock is free again while this runs; that of
    // the analysis is held throughout.
    for (auto* placed : places)
        placed->renew();
}

// Presets

namespace
{
bool isPlaceOf (const PresetBlock& record, int chain, int subChain)
{
    // A property that the record lacks reads as 0.
    return (int) record.tree["iChain"] == chain && (int) record.tree["iSubChain"] == subChain;
}

PresetBlock describeModule (jcModule& module, int chain, int subChain)
{
    PresetBlock block{ juce::Uuid (module.getUuid()), module.getStateTree ({}), {} };
    module.saveCircuitStates (block.data);
    // Set after the module has described itself, so these values win over any of the same name in
    // its tree.
    block.tree.setProperty ("iChain", chain, nullptr);
    block.tree.setProperty ("iSubChain", subChain, nullptr);
    block.tree.setProperty ("bFoldedUp", module.isFoldedUp(), nullptr);
    block.tree.setProperty ("bEnabled", module.isEnabled(), nullptr);
    block.tree.setProperty ("ChannelsInUse", module.getChannelsInUse(), nullptr);
    return block;
}
} // namespace

std::vector<PresetBlock> ModuleChains::describe() const
{
    std::array<std::array<std::vector<jcModule*>, subChainCount>, chainCount> lists;
    {
        const juce::ScopedLock chainsLock (locks.chains);
        for (size_t chain = 0; chain < chainCount; ++chain)
            for (size_t sub = 0; sub < subChainCount; ++sub)
                for (const auto& placed : subChains[chain][sub])
                    lists[chain][sub].push_back (&placed->get());
    }

    // Circuits may need the audio lock to tell their state, which comes before that of the chains.
    std::vector<PresetBlock> blocks;
    // Goes through the places in a fixed order, so the blocks of each list stay together and in
    // the order in which they play.
    for (int chain = 0; chain < chainCount; ++chain)
        for (int sub = 0; sub < subChainCount; ++sub)
        {
            std::vector<PresetBlock> modules;
            for (auto* module : lists[(size_t) chain][(size_t) sub])
                modules.push_back (describeModule (*module, chain, sub));
            // Each goes back to its index, in the order in which they were kept, because a later
            // index already counts the earlier ones. If modules were removed meanwhile, it moves
            // up to the end of the list.
            for (const auto& absent : absentModules)
                if (isPlaceOf (absent.record, chain, sub))
                    modules.insert (modules.begin() + std::min (absent.index, (int) modules.size()), absent.record);
            std::move (modules.begin(), modules.end(), std::back_inserter (blocks));
        }
    return blocks;
}

void ModuleChains::keepAbsentModule (const PresetBlock& record)
{
    // To be called while a preset is loaded in order, as the index is the number of modules and
    // absent records that the place holds so far. For P, absent X, Q, absent Y, X gets 1 and Y
    // gets 3, and describe() restores P X Q Y.
    int index = getModuleCount (record.tree.getProperty ("iChain", -1), record.tree.getProperty ("iSubChain", -1));
    for (const auto& absent : absentModules)
        index += isPlaceOf (absent.record, record.tree["iChain"], record.tree["iSubChain"]);
    absentModules.push_back ({ record, index });
}
