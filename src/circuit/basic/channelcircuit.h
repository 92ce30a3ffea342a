#pragma once

#include "circuit/standard_digital.h"

/** A circuit with one input and one output that does the same to both channels. The derived class supplies

        T processChannel (T x, int channel);

    where channel 0 is the left one and that of mono signals. */
template <typename T, class Circuit>
class ChannelCircuit : public standard_digital<T>
{
public:
    ChannelCircuit (const CircuitSetup& setup, const char* inputName, const char* outputName)
        : standard_digital<T> (setup)
    {
        this->nameInputs ({ inputName });
        this->nameOutputs ({ outputName });
    }

    void processMono() override { this->out (0).set (self().processChannel (this->in (0).left, 0)); }

    void processStereo() override
    {
        const auto x = this->in (0);
        const T left = self().processChannel (x.left, 0);
        this->out (0).set (left, self().processChannel (x.right, 1));
    }

private:
    Circuit& self() { return static_cast<Circuit&> (*this); }
};
