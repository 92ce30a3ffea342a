/*
 * Scales the tone matcher's output by a level that the same matcher reads from the input. For each
 * sample, listen() hears the input first and its result multiplies what process() returns for each
 * channel. Parameters, read-outs and saved state go to the matcher too, so the circuit itself
 * holds nothing but the matcher.
 */
#pragma once

#include "act/tonematcher.h"
#include "circuit/standard_digital.h"

/** Matches the tone of a whole module to that of something else. */
template <typename T>
class act_profiler_v2 : public standard_digital<T>
{
public:
    explicit act_profiler_v2 (const CircuitSetup& setup) : standard_digital<T> (setup)
    {
        this->nameInputs ({ "In" });
        this->nameOutputs ({ "Out" });
    }

    void declareParameters() override { matcher.declareParameters(); }
    void applyParameters() override { matcher.applyParameters(); }
    void initFromParameters() override { matcher.initFromParameters(); }
    bool parameterChanged (const juce::String& name, const juce::var& value) override
    {
        matcher.parameterChanged (name, value);
        return false;
    }
    juce::var getParameterRaw (const juce::String& name) override
    {
        /* A void read-out means that the matcher has no answer under this name, so the circuit's
           ordinary parameter is given instead. */
        const auto readOut = matcher.getReadOut (name);
        return readOut.isVoid() ? standard_digital<T>::getParameterRaw (name) : readOut;
    }

    bool hasState() const override { return matcher.hasState(); }
    void getState (juce::MemoryBlock& destination) override { matcher.getState (destination); }
    void setState (const juce::MemoryBlock& source) override { matcher.setState (source); }

    void processMono() override
    {
        const auto x = (float) this->in (0).left;
        const auto level = matcher.listen (x);
        this->out (0).set ((T) (matcher.process (x, 0) * level));
    }
    void processStereo() override
    {
        const auto left = (float) this->in (0).left, right = (float) this->in (0).right;
        /* Both sides share one level, taken from their mean, so it cannot shift the stereo
           balance: 0.4 and 0.2 are heard as 0.3. */
        const auto level = matcher.listen (0.5f * (left + right));
        this->out (0).set ((T) (matcher.process (left, 0) * level), (T) (matcher.process (right, 1) * level));
    }

private:
    ToneMatcher matcher{ *this };
};
