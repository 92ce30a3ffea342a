#include "engine/core/chainplayer.h"

chainplayer::chainplayer (int longestBlock)
{
    splitSource.allocate (longestBlock);
    for (auto& branch : branches)
        branch.allocate (longestBlock);
}

void chainplayer::play (const std::vector<jcModule*>& modules, stereobuffer& block, int count, int channels,
                        const rules& r)
{
    stereobuffer* current = &block;
    bool isSplit = false;

    for (auto* module : modules)
    {
        const bool plays = r.solo != nullptr ? module == r.solo : module->isActive (r.isMatched);
        const int role = r.solo != nullptr ? 0 : module->getSplitRole();

        // The markers of a split lead the sound on its way even while they are switched off.
        if (role == 7)
        {
            if (!isSplit)
                openSplit (*current, count);
            mergeBranches (*module, plays, count, channels);
            block.copyFrom (branches[0], count);
            current = &block;
            isSplit = false;
            continue;
        }
        if (role >= 2)
        {
            if (role == 2 || !isSplit)
                openSplit (*current, count);
            isSplit = true;
            current = &branches[(size_t) role - 2];
            current->copyFrom (splitSource, count);
        }
        if (!plays)
            continue;

        const int width = std::min (module->getChannelsInUse(), channels);
        current->setChannels (width, count);
        module->processBlock (*current, module->takesChainInput() ? r.chainInput : nullptr, nullptr, nullptr, nullptr,
                              count, width, false);
    }
}

/** Every branch starts from what plays here. Those that no module opens stay silent, but for the first. */
void chainplayer::openSplit (const stereobuffer& source, int count)
{
    splitSource.copyFrom (source, count);
    branches[0].copyFrom (source, count);
    for (size_t i = 1; i < branches.size(); ++i)
        branches[i].silence (count);
}

void chainplayer::mergeBranches (jcModule& merge, bool plays, int count, int channels)
{
    for (auto& branch : branches)
        branch.setChannels (channels, count);
    if (plays)
        merge.processBlock (branches[0], &branches[1], &branches[2], &branches[3], &branches[4], count, channels,
                            false);
}
