#pragma once

/** One sample of work: a plain function and the object that it works on. A module calls a table of these for every
    sample, so a call costs one indirect jump and nothing else. */
struct processRoutine
{
    using Function = void (*) (void* object);

    Function function = [] (void*) {};
    void* object = nullptr;

    void operator()() const { function (object); }

    /** The routine that runs a member function, known when compiling: processRoutine::of<&Fuzz::processMono> (this). */
    template <auto Method, class Object>
    static processRoutine of (Object* object)
    {
        return { [] (void* o) { (static_cast<Object*> (o)->*Method)(); }, object };
    }
};
