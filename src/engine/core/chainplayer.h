#pragma once

#include "engine/core/modulechains.h"

/** Leads the sound through the modules of the chains, and through the branches of their splits. Whatever is switched
    there fades. */
class chainplayer
{
public:
    chainplayer (const modulechains& modulesToPlay, int longestBlock);

    void prepare (double sampleRate);

    struct rules
    {
        const jcModule* solo = nullptr;     ///< plays alone, whether it is switched on or not
        bool isMatched = false;             ///< some modules step aside for a tone matching behind the chains
        stereobuffer* chainInput = nullptr; ///< for modules that want it
    };

    /** In place. `channels` is the width of the rig, 1 or 2. */
    void play (int chain, stereobuffer& block, int count, int channels, const rules& r);
    /** Once at the end of each block, also when no chain was played. Modules that nobody hears ring out. True when one
       of them was stopped and has to be renewed. */
    bool finishBlock (int count);

    /** What plays next doesn't continue what played last. */
    void cut();
    /** True once after the way of the sound has changed where nothing could fade. */
    bool takeCut() { return std::exchange (isCut, false); }

private:
    struct way
    {
        stereobuffer* current;
        bool isSplit;
    };

    void playSubChain (const modulechains::subchain& modules, way& w, stereobuffer& block, int count, int channels,
                       const rules& r);
    void playModule (placedmodule& placed, bool plays, stereobuffer& block, const placedmodule::sidebuffers& sides,
                     int count, int channels);
    void openSplit (const stereobuffer& source, int count);

    const modulechains& chains;
    std::array<std::array<stagefade, modulechains::subChainCount>, modulechains::chainCount> fades;
    bool isCut = false;
    stereobuffer dry, splitSource;
    std::array<stereobuffer, 5> branches;
    placedmodule::workroom room;
};
