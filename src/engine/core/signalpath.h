#pragma once

#include "dsp/optocompressor.h"
#include "engine/core/chainmixer.h"
#include "engine/core/chainplayer.h"
#include "engine/core/engineaudition.h"
#include "engine/core/enginelimiter.h"
#include "engine/core/enginenoisegate.h"
#include "engine/core/engineoutputfilter.h"
#include "engine/core/enginesettings.h"
#include "engine/core/enginetuner.h"
#include "engine/core/gapsmoother.h"
#include "engine/core/leveltrim.h"
#include "engine/core/modulechains.h"
#include "engine/matching/enginematching.h"

/** The way of the sound through a rig: input trim, tuner, gate, the two chains and their mix, equaliser, compressor,
    output trim and limiter. It needs no thread and no processor: whoever has the audio lock plays a block. */
class SignalPath
{
public:
    enum Routing
    {
        normal = 0,
        clean = 1, ///< past the chains
        mute = 2,
        pickupProfiling = 3
    };

    /** The chains outlive the path. */
    SignalPath (const ModuleChains& rig, juce::CriticalSection& audioLock);

    /** Starts from silence. The settings of the parts follow, then settle(). */
    void prepare (double newSampleRate, const OptoSettings& compression);
    /** Ends whatever glides or fades. */
    void settle();
    /** What plays next doesn't continue what played last. */
    void cut();

    /** Each array has two pointers, null for a channel that isn't there; input and output may be the same. */
    void process (const float* const* inputs, float* const* outputs, int count);
    /** Another path plays. The tuner and the recording of the player's instrument are here all the same. */
    void listen (const float* const* inputs, int count);
    /** What is heard while the engine is silenced. It needs no lock, and touches nothing that the operation may change.
     */
    void processGap (float* const* outputs, int count);

    /** True once after something happened that has to be looked after on another thread: a trim that learned its
        position, or a filter that ran into infinity. */
    bool takeNews() { return std::exchange (hasNews, false); }
    /** True once after a module was stopped because it never fell silent. */
    bool takeStoppedModules() { return areModulesStopped.exchange (false); }

    /** Longer blocks have to be played in pieces. */
    static constexpr int longestBlock = 4096;

    // The parts. Their settings change under the audio lock; what they show may be read from any thread.
    std::atomic<int> routingMode{ normal };
    /** Plays alone, past everything that colours the sound: a measurement. */
    std::atomic<const jcModule*> soloModule{ nullptr };

    std::atomic<int> delay{ 0 }; ///< by how many samples the chains hold the sound back

    std::atomic<bool> monoize{ true };
    /** Brings the player's pickup to the level that the modules are made for. */
    struct PickupLevel
    {
        std::atomic<bool> enabled{ false };
        std::atomic<double> rms{ standardPickupRms };
    } pickup;
    LevelTrim inputTrim{ 0.0 }, outputTrim{ 3.0 };
    EngineTuner tuner;
    EngineNoiseGate noiseGate;
    EngineMatching instrumentMatching, presetMatching;
    ChainMixer mixer{ longestBlock };
    EngineOutputFilter outputFilter;
    simpleOptoCompressor compressor;
    std::atomic<bool> isCompressorOn{ false };
    std::atomic<double> compressionDb{ 0.0 };
    EngineLimiter limiter;
    EngineAudition audition;

    struct Levels
    {
        std::atomic<float> rawInput{ 0.0f }, input{ 0.0f }, lastInput{ 0.0f }, output{ 0.0f };
    } meters;
    /** What played was no sound any more. It stays silent until everything starts anew. */
    std::atomic<bool> isBroken{ false };

private:
    /** A gain for the whole sound that is reached within a moment. */
    struct SmoothGain
    {
        void process (float target, float* left, float* right, int count, int fadeLength);
        glide<float> gain{ 1.0f };
    };

    float getPickupGain() const;
    int takeInput (const float* const* inputs, int count);
    void processChains (int count, int channels);
    void adjustInput (float* left, float* right, int count);
    void runInputStages (int mode, int count);
    void playChains (int count, int channels);
    void runOutputStages (bool isHeard, bool isSolo, int count, int channels);
    void adjustOutput (float* left, float* right, int count);
    void renewOutput();
    void finishOutput (float* left, float* right, int count);

    const ModuleChains& chains;
    std::atomic<double> sampleRate{ 0.0 };
    int fadeLength = 1;
    bool hasNews = false, isInGap = false;
    std::atomic<bool> areModulesStopped{ false }, isOutputNew{ false };

    ChainPlayer player;
    StageFade rigFade;
    StageSwitch gateSwitch, instrumentSwitch, presetSwitch, filterSwitch, compressorSwitch;
    glide<float> monoShare{ 1.0f };
    SmoothGain pickupGain, profilingGain, outputGain;
    GapSmoother gaps;
    stereobuffer input, main, chainB, chainInput, rigDry, stageDry;
};
