#pragma once

#include "engine/core/placedmodule.h"
#include "engine/modules/enginelocks.h"
#include "storage/presetblocks.h"

/** The modules of a rig: two parallel chains, A and B, each of stomps, amps and effects. It owns them in the order in
    which they play, and keeps the place of those that aren't installed here.

    Whoever changes something holds the engine (see EngineOperation); questions may come from any thread but the audio
    thread, which has its own. */
class ModuleChains
{
public:
    static constexpr int chainCount = 2;    ///< A, B
    static constexpr int subChainCount = 3; ///< stomps, amps, effects
    using SubChain = std::vector<std::unique_ptr<PlacedModule>>;

    explicit ModuleChains (EngineLocks& engineLocks) : locks (engineLocks) {}

    static bool isPlace (int chain, int subChain);
    /** As settings and panels call it: "StompsA" to "EffectsB". */
    static juce::String getSubChainName (int chain, int subChain);

    // Changes
    /** An index of -1 appends. With `replace` the module that is there goes, and is returned. */
    std::unique_ptr<jcModule> place (std::unique_ptr<jcModule> module, int chain, int subChain, int index,
                                     bool replace);
    /** Takes a module out. The marker of a split takes the other markers of its split with it. */
    std::vector<std::unique_ptr<jcModule>> take (const jcModule* module);
    std::vector<std::unique_ptr<jcModule>> takeAll();
    /** The module lands before the one that was at the target. */
    void move (int chain, int subChain, int from, int to);
    /** Numbers the splits and tells every module its place in them. A split may reach over sub-chains, even into the
        other chain: the walk just goes on. */
    void assignSplitBranches();
    /** False when it was so already. */
    bool setSubChainEnabled (int chain, int subChain, bool shouldBeEnabled);

    // Questions. Modules stay alive while the caller holds the analysis lock.
    jcModule* getModule (int chain, int subChain, int index) const; ///< null outside
    int getModuleCount (int chain, int subChain) const;
    /** False and -1 in all three when the module is in no chain. */
    bool findModule (const jcModule* module, int& chain, int& subChain, int& index) const;
    bool containsModule (const jcModule* module) const;
    bool hasSpeakerModule (int chain, int subChain) const;
    bool isSplitBranchStart (int chain, int subChain, int index) const;
    bool isSubChainEnabled (int chain, int subChain) const;
    bool areBothChainsUsed() const;
    /** In the order in which they play. Behind them come those of the sub-chains that are switched off. */
    std::vector<jcModule*> getModules() const;
    PlacedModule* findPlace (const jcModule* module) const; ///< null when it is in no chain
    /** Lets every module play its next block, however quiet it is. */
    void wakeAll();
    /** Pairs of neighbours in a sub-chain; the last of a list has none behind it. With a module only the pair that ends
        with it, else all but those of the effects. */
    std::vector<std::pair<jcModule*, jcModule*>> getNeighbours (const jcModule* later) const;
    template <typename Action>
    void forEachModule (Action&& action) const
    {
        for (const auto& chain : subChains)
            for (const auto& list : chain)
                for (const auto& placed : list)
                    action (placed->get());
    }

    // Presets
    /** Every module as a preset keeps it, with those that aren't installed in their places. */
    std::vector<PresetBlock> describe() const;
    /** They play no part, but whoever saves must not lose them. */
    void keepAbsentModule (const PresetBlock& record);
    bool hasAbsentModules() const { return !absentModules.empty(); }

    // Playing
    /** After the sample rate has changed. */
    void prepare();
    /** By how many samples plug-ins of other makers hold the sound of a chain back. The faster branches of its splits
        then wait for the slower ones. */
    int alignBranches (int chain) const;
    /** Wakes up modules that never fell silent after they were switched off. */
    void renewStoppedModules();

    // The audio thread, and whoever holds the audio lock
    const SubChain& getSubChain (int chain, int subChain) const { return subChains[(size_t) chain][(size_t) subChain]; }
    bool isSwitchedOn (int chain, int subChain) const { return enabled[(size_t) chain][(size_t) subChain]; }
    /** By how many samples plug-ins of other makers hold the sound back here, unless a split is cut. */
    int findDelay (int chain, int subChain) const;
    /** True when a split begins or ends here that doesn't do both here. */
    bool isSplitCut (int chain, int subChain) const { return cutSplits[(size_t) chain][(size_t) subChain]; }
    /** True when a sub-chain that is switched on holds a module. */
    bool isChainUsed (int chain) const;
    bool takesAnyChainInput() const { return anyModuleTakesChainInput; }
    template <typename Action>
    void forEachPlace (Action&& action) const
    {
        for (const auto& chain : subChains)
            for (const auto& list : chain)
                for (const auto& placed : list)
                    action (*placed);
    }

private:
    /** A module of the preset that isn't installed here, with its place in its sub-chain. */
    struct AbsentModule
    {
        PresetBlock record;
        int index;
    };

    SubChain& getList (int chain, int subChain) { return subChains[(size_t) chain][(size_t) subChain]; }
    void changed();

    EngineLocks& locks;
    std::array<std::array<SubChain, subChainCount>, chainCount> subChains;
    std::array<std::array<bool, subChainCount>, chainCount> enabled{}, cutSplits{};
    bool anyModuleTakesChainInput = false;
    std::vector<AbsentModule> absentModules;
};
