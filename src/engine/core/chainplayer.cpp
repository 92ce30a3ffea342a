/*
 * Runs a block through the sub-chains of one chain in order, each with a fade for switching on and
 * off. The Way records which buffer carries the sound, the block itself or a branch after a split,
 * and is handed from one sub-chain to the next so that a split can span several. A merging module
 * brings the branches back into the block. When the play call of a place returns false, cut
 * reaches every place; finishBlock closes the block for all places.
 */
#include "engine/core/chainplayer.h"

ChainPlayer::ChainPlayer (const ModuleChains& modulesToPlay, int longestBlock) : chains (modulesToPlay)
{
    for (auto* buffer : { &dry, &splitSource, &room.dry, &room.other })
        buffer->allocate (longestBlock);
    for (auto& branch : branches)
        branch.allocate (longestBlock);
}

void ChainPlayer::prepare (double sampleRate)
{
    for (size_t chain = 0; chain < fades.size(); ++chain)
        for (size_t sub = 0; sub < fades[chain].size(); ++sub)
        {
            fades[chain][sub].prepare (sampleRate);
            fades[chain][sub].jumpTo (chains.isSwitchedOn ((int) chain, (int) sub));
        }
}

void ChainPlayer::play (int chain, stereobuffer& block, int count, int channels, const Rules& r)
{
    Way w{ &block, false };
    for (int sub = 0; sub < ModuleChains::subChainCount; ++sub)
    {
        auto& fade = fades[(size_t) chain][(size_t) sub];
        const bool isOn = chains.isSwitchedOn (chain, sub);
        fade.set (isOn, chains.findDelay (chain, sub));
        // The fade blends block as it was before and after, but an open split carries the sound in
        // the branches. Where isSplitCut holds, the switch therefore happens at once and the
        // modules fill anew.
        if (fade.isFading() && chains.isSplitCut (chain, sub))
        {
            fade.jumpTo (isOn);
            isCut = true;
            for (const auto& placed : chains.getSubChain (chain, sub))
                placed->fillAnew();
        }
        if (fade.isOff())
            continue;

        const bool isFading = fade.isFading();
        if (isFading)
            fade.begin (block, dry, count);
        playSubChain (chains.getSubChain (chain, sub), w, block, count, channels, r);
        if (isFading)
            fade.end (block, dry, count);
    }
}

void ChainPlayer::playSubChain (const ModuleChains::SubChain& modules, Way& w, stereobuffer& block, int count,
                                int channels, const Rules& r)
{
    for (const auto& placed : modules)
    {
        auto& module = placed->get();
        // In solo a single module plays, and the markers of splits open nothing, so the sound
        // stays in the buffer it came in.
        const bool isSolo = r.solo != nullptr, plays = isSolo ? &module == r.solo : module.isActive (r.isMatched);
        if (&module == r.solo)
            module.wake(); // it may play something of its own, whatever comes in

        // The markers of a split lead the sound on its way even while they are switched off.
        if (!isSolo && module.mergesBranches())
        {
            // A merge without a split still finds its sound in branch 0; the others are silent.
            if (!w.isSplit)
                openSplit (*w.current, count);
            for (auto& branch : branches)
                branch.setChannels (channels, count);
            placed->alignBranches (branches, count);
            playModule (*placed, plays, branches[0], { &branches[1], &branches[2], &branches[3], &branches[4] }, count,
                        channels);
            block.copyFrom (branches[0], count);
            w = { &block, false };
            continue;
        }
        if (!isSolo && module.opensBranch())
        {
            if (module.opensSplit() || !w.isSplit)
                openSplit (*w.current, count);
            w = { &branches[module.getBranch()], true };
            // Taken from the saved source, as modules of an earlier branch may have changed the
            // sound since the split.
            w.current->copyFrom (splitSource, count);
        }

        playModule (*placed, plays, *w.current, { module.takesChainInput() ? r.chainInput : nullptr }, count,
                    std::min (module.getChannelsInUse(), channels));
    }
}

void ChainPlayer::playModule (PlacedModule& placed, bool plays, stereobuffer& block,
                              const PlacedModule::SideBuffers& sides, int count, int channels)
{
    if (!placed.play (plays, block, sides, count, channels, room))
    {
        cut();
        isCut = true;
    }
}

/** Every branch starts from what plays here. Those that no module opens stay silent, but for the first. */
void ChainPlayer::openSplit (const stereobuffer& source, int count)
{
    // The source may itself be a branch, so it is copied before the loop silences branches 1 and
    // up.
    splitSource.copyFrom (source, count);
    branches[0].copyFrom (source, count);
    for (size_t i = 1; i < branches.size(); ++i)
        branches[i].silence (count);
}

bool ChainPlayer::finishBlock (int count)
{
    bool isAnyStopped = false;
    // With |= each place finishes its block even after one has reported a stop; || would skip the
    // rest.
    chains.forEachPlace ([&] (PlacedModule& placed) { isAnyStopped |= placed.finishBlock (count, room); });
    return isAnyStopped;
}

void ChainPlayer::cut()
{
    chains.forEachPlace ([] (PlacedModule& placed) { placed.cut(); });
}
