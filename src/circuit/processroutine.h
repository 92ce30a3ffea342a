#pragma once

#include "circuit/blockwires.h"

/** One sample of work: a plain function and the object that it works on. A circuit in a feedback loop is called for
    every sample, which costs one indirect jump and nothing else; any other works through a whole block in one call. */
struct processRoutine
{
    using Function = void (*) (void* object);
    using BlockFunction = void (*) (const processRoutine&, const BlockWires&, int sampleCount);

    Function function = [] (void*) {};
    void* object = nullptr;
    BlockFunction blockFunction = [] (const processRoutine& routine, const BlockWires& wires, int sampleCount)
    { wires.forEachSample (sampleCount, routine); };

    void operator()() const { function (object); }
    void runBlock (const BlockWires& wires, int sampleCount) const { blockFunction (*this, wires, sampleCount); }

    /** True for a circuit that has nothing to do: its outputs stay as they are. */
    bool isIdle() const { return object == nullptr; }

    using Binder = processRoutine (*) (void* object);

    /** The routine that runs a function that is known when compiling: its loop over a block needs no jumps. */
    template <Function known>
    static processRoutine calling (void* object)
    {
        return { known, object, loopOver<known> };
    }

    /** The same for a member function: processRoutine::of<&Fuzz::processMono> (this). */
    template <auto Method, class Object>
    static processRoutine of (Object* object)
    {
        return calling<callMember<Method, Object>> (object);
    }

private:
    template <Function known>
    [[gnu::flatten]] static void loopOver (const processRoutine& routine, const BlockWires& wires, int sampleCount)
    {
        wires.forEachSample (sampleCount, [object = routine.object] { known (object); });
    }

    template <auto Method, class Object>
    static void callMember (void* object)
    {
        (static_cast<Object*> (object)->*Method)();
    }
};
