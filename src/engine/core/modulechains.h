#pragma once

#include "engine/matching/presetblocks.h"
#include "engine/modules/enginelocks.h"
#include "engine/modules/jcmodule.h"

/** The modules of a rig: two parallel chains, A and B, each of stomps, amps and effects. It owns them, knows the order
    in which they play, and keeps the place of those that aren't installed here.

    Whoever changes something holds the engine (see engineoperation); questions may come from any thread but the audio
    thread, which reads only the run lists. */
class modulechains
{
public:
    static constexpr int chainCount = 2;    ///< A, B
    static constexpr int subChainCount = 3; ///< stomps, amps, effects

    explicit modulechains (enginelocks& engineLocks) : locks (engineLocks) {}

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
    /** Those of both run lists. */
    std::vector<jcModule*> getPlayingModules() const;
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
                for (const auto& module : list)
                    action (*module);
    }

    // Presets
    /** Every module as a preset keeps it, with those that aren't installed in their places. */
    std::vector<presetblock> describe() const;
    /** They play no part, but whoever saves must not lose them. */
    void keepAbsentModule (const presetblock& record);
    bool hasAbsentModules() const { return !absentModules.empty(); }

    // The audio thread
    /** The modules of the enabled sub-chains of a chain, in order. Under the audio lock. */
    const std::vector<jcModule*>& getRunList (int chain) const { return runLists[(size_t) chain]; }
    bool takesAnyChainInput() const { return anyModuleTakesChainInput; }

private:
    using subchain = std::vector<std::unique_ptr<jcModule>>;

    /** A module of the preset that isn't installed here, with its place in its sub-chain. */
    struct absentmodule
    {
        presetblock record;
        int index;
    };

    subchain& getList (int chain, int subChain) { return subChains[(size_t) chain][(size_t) subChain]; }
    const subchain& getList (int chain, int subChain) const { return subChains[(size_t) chain][(size_t) subChain]; }
    void rebuildRunLists();

    enginelocks& locks;
    std::array<std::array<subchain, subChainCount>, chainCount> subChains;
    std::array<std::array<bool, subChainCount>, chainCount> enabled{};
    std::array<std::vector<jcModule*>, chainCount> runLists;
    bool anyModuleTakesChainInput = false;
    std::vector<absentmodule> absentModules;
};
