#pragma once

#include "engine/core/alignmentdelay.h"
#include "engine/core/gapsmoother.h"
#include "engine/modules/jcmodule.h"
#include "engine/modules/stagefade.h"

/** A module in its place in a chain, where it can be switched. What is switched off rings out unheard until it is
   silent, then it costs nothing. What never falls silent is stopped, and starts from silence before it plays again. */
class PlacedModule
{
public:
    static constexpr size_t branchCount = 5; ///< of a split

    explicit PlacedModule (std::unique_ptr<jcModule> moduleToPlay);

    jcModule& get() const { return *module; }
    std::unique_ptr<jcModule> release() { return std::move (module); }
    /** For the module's sample rate. Nothing fades any more. */
    void prepare();

    /** Any thread. For a module that merges branches: one of them waits for the others. */
    void holdBranch (size_t branch, int samples) { branches[branch].hold (samples); }

    // The audio thread
    void alignBranches (std::array<stereobuffer, branchCount>& sound, int count);
    /** The other inputs of a module that merges branches or listens to the chain's input. */
    using SideBuffers = std::array<stereobuffer*, 4>;
    /** Room for a block, for whoever fades. */
    struct Workroom
    {
        stereobuffer dry, other;
    };

    /** In place. Switched off, the block passes as it is. False when what comes out doesn't continue what came before:
       a module may turn from mono to stereo. */
    bool play (bool isOn, stereobuffer& block, const SideBuffers& sides, int count, int channels, Workroom& room);
    /** Once at the end of each block, so that a module rings out whatever kept it from playing. True when it was
       stopped and has to be renewed. */
    bool finishBlock (int count, Workroom& room);
    /** What the module hears next doesn't continue what it heard last. */
    void cut();
    /** The sound passes a look-ahead until it has something to play. */
    void fillAnew();

    // The parameter thread
    /** Wakes up a module that was stopped. */
    void renew();

    // Another thread than the audio thread, in this order: the other module plays in the place of this one, which then
    // may be worked on, and comes back.
    void setStandIn (std::unique_ptr<jcModule> other); ///< under the audio lock
    /** True once the one that shall play is heard alone. */
    bool isExchanged() const { return exchanged; }
    void endStandIn();                       ///< under the audio lock
    std::unique_ptr<jcModule> takeStandIn(); ///< under the audio lock

private:
    void run (stereobuffer& block, const SideBuffers& sides, int count, int channels, Workroom& room);

    static constexpr double longestRingSeconds = 10.0;

    std::unique_ptr<jcModule> module, standIn;
    float sampleRate = 0.0f;
    StageFade fade;
    GapSmoother seam;
    bool wasPlayed = false;
    int lastChannels = 0; ///< 0 before the first block
    int ringing = 0;      ///< samples since it was switched off
    std::atomic<bool> isStopped{ false };
    std::array<AlignmentDelay, branchCount> branches;
    bool isSplitPlayed = false, wasSplitPlayed = false; ///< in this block, and in the one before

    StageFade exchange; ///< on: the stand-in
    std::atomic<bool> standInPlays{ false }, exchanged{ false };
};
