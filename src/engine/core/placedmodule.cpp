#include "engine/core/placedmodule.h"

// The module must not be null, as prepare() asks it for its sample rate at once.
PlacedModule::PlacedModule (std::unique_ptr<jcModule> moduleToPlay) : module (std::move (moduleToPlay)) { prepare(); }

void PlacedModule::prepare()
{
    sampleRate = module->getSampleRate();
    fade.prepare (sampleRate);
    // Jumping takes on the module's present state without a fade.
    fade.jumpTo (module->isEnabled());
    exchange.prepare (sampleRate);
    exchange.jumpTo (false);
    seam.prepare (sampleRate);
    ringing = lastChannels = 0;
    isStopped = false;
    if (module->mergesBranches())
        for (auto& branch : branches)
            branch.prepare (sampleRate);
}

void PlacedModule::alignBranches (std::array<stereobuffer, branchCount>& sound, int count)
{
    // finishBlock passes the flag on, so one whole block without this call is enough to restart
    // the delays.
    if (!wasSplitPlayed) // what the branches hold is long gone
        for (auto& branch : branches)
            branch.restart();
    isSplitPlayed = true;
    for (size_t i = 0; i < branchCount; ++i)
        branches[i].process (sound[i], count);
}

bool PlacedModule::play (bool isOn, stereobuffer& block, const SideBuffers& sides, int count, int channels,
                         Workroom& room)
{
    seam.followSound (block.getChannels().data(), count); // also while it is off, for what comes behind it
    // A stopped module stays off even when it is switched on, until renew() clears the flag.
    fade.set (isOn && !isStopped, module->getDelaySamples());
    if (fade.isOff())
        return true;

    wasPlayed = true;
    ringing = 0;
    const int before = std::exchange (lastChannels, channels);
    block.setChannels (channels, count);
    // Asked once, so that begin and end are called as a pair.
    const bool isFading = fade.isFading();
    if (isFading)
        fade.begin (block, room.dry, count);
    run (block, sides, count, channels, room);
    if (isFading)
        fade.end (block, room.dry, count);
    // With 1 channel before and 2 now this is false; the first block after prepare() finds 0 and
    // passes as continuous.
    return before == 0 || before == channels;
}

void PlacedModule::run (stereobuffer& block, const SideBuffers& sides, int count, int channels, Workroom& room)
{
    const auto process = [&] (jcModule& m, stereobuffer& b)
    { m.processBlock (b, sides[0], sides[1], sides[2], sides[3], count, channels, false); };

    exchange.set (standInPlays);
    if (exchange.isFading())
    {
        // The copy comes before any processing, as both modules work in place and need the same
        // input. It can't go into room.dry, where play() may be keeping the unprocessed sound for
        // its own fade.
        room.other.copyFrom (block, count);
        process (*module, block);
        process (*standIn, room.other);
        exchange.end (room.other, block, count);
        // The mix ends up in room.other, but the caller reads the block.
        block.copyFrom (room.other, count);
    }
    else
    {
        // Set only when no fade runs, so a thread that waits on isExchanged() knows the other
        // module is no longer heard.
        exchanged = true;
        process (exchange.isOff() ? *module : *standIn, block);
    }
}

void PlacedModule::fillAnew()
{
    // Starting from off makes the next play() fade in anew; without a delay there is nothing to
    // fill.
    if (module->getDelaySamples() > 0)
        fade.jumpTo (false);
}

void PlacedModule::cut()
{
    if (seam.hasBegun())
        seam.cut();
    else // it comes in while a note rings
        seam.fadeIn();
}

bool PlacedModule::finishBlock (int count, Workroom& room)
{
    wasSplitPlayed = std::exchange (isSplitPlayed, false);
    if (std::exchange (wasPlayed, false))
        return false;

    exchange.jumpTo (standInPlays); // nobody hears it
    // Without this, whoever waits for the exchange would wait on while the module is switched off.
    exchanged = true;
    auto& playing = exchange.isOff() ? *module : *standIn;
    if (isStopped || playing.isSilent())
        return false;
    // At 48000 Hz the limit is 480000 samples. Blocks of 480 reach 480480 after 1001 calls, so the
    // 1002nd stops the module. True is returned just then, as later calls leave at the check
    // above.
    if (ringing > (int) (longestRingSeconds * sampleRate))
        return isStopped = true;

    ringing += count;
    room.dry.silence (count);
    // Fed with silence, the module plays out its tail into room.dry, which goes nowhere.
    playing.processBlock (room.dry, nullptr, nullptr, nullptr, nullptr, count, playing.getChannelsInUse(), false);
    return false;
}

void PlacedModule::renew()
{
    if (!isStopped)
        return;
    // The restart comes first, because clearing the flag lets the audio thread play the module
    // again.
    module->restart();
    isStopped = false;
}

void PlacedModule::setStandIn (std::unique_ptr<jcModule> other)
{
    standIn = std::move (other);
    exchanged = false;
    standInPlays = true;
}

void PlacedModule::endStandIn()
{
    exchanged = false;
    standInPlays = false;
}

std::unique_ptr<jcModule> PlacedModule::takeStandIn()
{
    exchange.jumpTo (false);
    return std::move (standIn);
}
