#pragma once

#include "engine/core/modulechains.h"

/** Leads the sound through the modules of the chains, and through the branches of their splits. Whatever is switched
    there fades. */
class ChainPlayer
{
public:
    ChainPlayer (const ModuleChains& modulesToPlay, int longestBlock);

    void prepare (double sampleRate);

    struct Rules
    {
        const jcModule* solo = nullptr;     ///< plays alone, whether it is switched on or not
        bool isMatched = false;             ///< some modules step aside for a tone matching behind the chains
        stereobuffer* chainInput = nullptr; ///< for modules that want it
    };

    /** In place. `channels` is the width of the rig, 1 or 2. */
    void play (int chain, stereobuffer& block, int count, int channels, const Rules& r);
    /** Once at the end of each block, also when no chain was played. Modules that nobody hears ring out. True when one
       of them was stopped and has to be renewed. */
    bool finishBlock (int count);

    /** What plays next doesn't continue what played last. */
    void cut();
    /** True once after the way of the sound has changed where nothing could fade. */
    bool takeCut() { return std::exchange (isCut, false); }

private:
    struct Way
    {
        stereobuffer* current;
        bool isSplit;
    };

    void playSubChain (const ModuleChains::SubChain& modules, Way& w, stereobuffer& block, int count, int channels,
                       const Rules& r);
    void playModule (PlacedModule& placed, bool plays, stereobuffer& block, const PlacedModule::SideBuffers& sides,
                     int count, int channels);
    void openSplit (const stereobuffer& source, int count);

    const ModuleChains& chains;
    std::array<std::array<StageFade, ModuleChains::subChainCount>, ModuleChains::chainCount> fades;
    bool isCut = false;
    stereobuffer dry, splitSource;
    std::array<stereobuffer, PlacedModule::branchCount> branches;
    PlacedModule::Workroom room;
};
