#pragma once

#include "engine/modules/jcmodule.h"

/** Leads the sound through the modules of a chain, and through the branches of its splits. */
class chainplayer
{
public:
    explicit chainplayer (int longestBlock);

    struct rules
    {
        const jcModule* solo = nullptr;     ///< plays alone, whether it is switched on or not
        bool isMatched = false;             ///< some modules step aside for a tone matching behind the chains
        stereobuffer* chainInput = nullptr; ///< for modules that want it
    };

    /** In place. `channels` is the width of the rig, 1 or 2. */
    void play (const std::vector<jcModule*>& modules, stereobuffer& block, int count, int channels, const rules& r);

private:
    void openSplit (const stereobuffer& source, int count);
    void mergeBranches (jcModule& merge, bool plays, int count, int channels);

    stereobuffer splitSource;
    std::array<stereobuffer, 5> branches;
};
