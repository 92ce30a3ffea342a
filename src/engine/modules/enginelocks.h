#pragma once

#include <atomic>
#include <juce_core/juce_core.h>
#include <optional>

/** The locks of one engine, declared in the order in which every thread takes them, outermost first. All of them may be
    taken again by the thread that holds them.

    The audio thread plays. The message thread draws, and does what the player asks for. The parameter thread
    (jParamThread) does what would hold up both: it hands MIDI and moved knobs to the modules, which analyse their
    circuits anew. What a module measures without a guitar is played by jFreeRunningSamplePumpThread.

    A tone matcher's lock comes after `audio`. The locks of a module, of a worker's queue and of the circuit simulator
    come last of all: whoever holds one of them takes none of these. No lock is held while a question, menu or file
    chooser is open, or while waiting for another thread to end. */
struct EngineLocks
{
    /** Held while a module is prepared, takes a parameter from the parameter thread, or is deleted: no two threads
        rebuild or free the same circuits. The audio thread never takes it. */
    juce::CriticalSection analysis;

    /** Guards `silenced` and `interrupted`. The audio thread holds it for each block, an operation only at its ends. */
    juce::CriticalSection busy;

    /** Held while the chains play, and by whoever changes what they read. Never for long, unless an operation has
        silenced the engine first. */
    juce::CriticalSection audio;

    /** Guards the lists of modules. The audio thread never takes it. */
    juce::CriticalSection chains;

    /** An operation is running: the output is silent and no module plays. */
    std::atomic<bool> silenced{ false };

    /** An operation has begun or ended since the last block, also one that no block has noticed: what plays next may
       not continue what played last. Guarded by `busy`, or by `audio` where nothing is silenced. */
    bool interrupted = false;

    /** Operations within each other. They hold the analysis lock, so all of them are the same thread's. */
    int operations = 0;
};

/** Silences an engine and holds its locks, in their order, for as long as it lives: the scope of every change to the
    chains, the preset or the preparation. Scopes nest, and the outermost one decides whether there is silence. */
class EngineOperation
{
public:
    enum class Extent
    {
        settings,
        chains
    };
    enum class Duration
    {
        any,
        moment ///< so short that the audio thread rather waits: a whole block of silence would be heard
    };

    explicit EngineOperation (EngineLocks& l, Extent reach = Extent::chains, Duration time = Duration::any)
        : locks (l), analysis (l.analysis), silences (locks.operations++ == 0 && time == Duration::any)
    {
        if (silences)
            setSilenced (true);
        audio.emplace (locks.audio);
        if (reach == Extent::chains)
            chains.emplace (locks.chains);
    }

    ~EngineOperation()
    {
        --locks.operations;
        chains.reset();
        if (!silences)
            locks.interrupted = true;
        audio.reset();
        if (silences)
            setSilenced (false);
    }

    EngineOperation (const EngineOperation&) = delete;
    EngineOperation& operator= (const EngineOperation&) = delete;

private:
    void setSilenced (bool isSilenced)
    {
        const juce::ScopedLock sl (locks.busy);
        locks.silenced = isSilenced;
        locks.interrupted = true;
    }

    EngineLocks& locks;
    const juce::ScopedLock analysis;
    const bool silences;
    std::optional<juce::ScopedLock> audio, chains;
};
