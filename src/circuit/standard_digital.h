#pragma once

#include "circuit/circuit.h"

/** The base of every hand-written circuit, that is, of all that aren't netlists. A derived class supplies processMono
    and processStereo; the registry binds them, so that the module calls them without a virtual jump. */
template <typename T>
class standard_digital : public jcCircuit<T>
{
public:
    using jcCircuit<T>::jcCircuit;

    /** One sample. The mono form reads the left side of its inputs and writes both sides of its outputs. */
    virtual void processMono() { this->processBypass(); }
    virtual void processStereo() { this->processBypass(); }

    processRoutine getProcessRoutine (bool mono) override { return mono ? bindMono (this) : bindStereo (this); }

    void prepareStage3() override {}
    void applyParameters() override {}
    bool isDigital() const override { return true; }

    /** A digital circuit has no impedance of its own: "outz" is the one of whatever feeds it. */
    juce::var getOutputProperty (int outputIndex, const juce::String& property) override;
    /** The input whose source this circuit reports as its own "outz". */
    virtual int getImpedanceInput() { return 0; }

    /** Passes the news that an impedance changed on to the circuits behind. */
    bool parameterChanged (const juce::String& name, const juce::var& value) override;

    template <class Circuit>
    void bindRoutines()
    {
        bindMono = processRoutine::calling<runMono<Circuit>>;
        bindStereo = processRoutine::calling<runStereo<Circuit>>;
    }

private:
    template <class Circuit>
    static void runMono (void* o)
    {
        static_cast<Circuit*> (static_cast<standard_digital*> (o))->Circuit::processMono();
    }

    template <class Circuit>
    static void runStereo (void* o)
    {
        static_cast<Circuit*> (static_cast<standard_digital*> (o))->Circuit::processStereo();
    }

    static void callMono (void* o) { static_cast<standard_digital*> (o)->processMono(); }
    static void callStereo (void* o) { static_cast<standard_digital*> (o)->processStereo(); }

    processRoutine::Binder bindMono = processRoutine::calling<callMono>;
    processRoutine::Binder bindStereo = processRoutine::calling<callStereo>;
};

extern template class standard_digital<float>;
extern template class standard_digital<double>;
