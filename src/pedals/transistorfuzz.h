/*
 * Sends the sound through a clipping stage, then through a second stage and a transistor side by
 * side, and at last through a third stage with a low rumble beside it. prepare() must come before
 * setDrive(), which designs the first two stages with the rate and gain stored there. setDrive()
 * must then run before process(), since prepare() leaves those two without a design.
 */
#pragma once

#include "pedals/drivestages.h"

/** Three clipping stages in a row, with a transistor beside the second one. */
template <typename T>
class TransistorFuzz
{
public:
    /** Kinds of FxShaperSettings. */
    struct Parts
    {
        int firstClipper, laterClippers;
        double secondGain;
    };

    void prepare (double newRate, const Parts& newParts)
    {
        rate = newRate;
        secondGain = newParts.secondGain;
        first.prepare (newParts.firstClipper);
        second.prepare (newParts.laterClippers, 0.16);
        second.setBias (0.02);
        third.prepare (newParts.laterClippers, 0.16);
        third.setBias (0.1);
        third.design (rate, 1400, -14.125375446227547);
        transistor.design (rate);
        firstBlocker.design ({ rate, FxFirstOrderFilter::highPass, 10 });
        secondBlocker.design ({ rate, FxFirstOrderFilter::highPass, 28 });
        rumble.design (rate, 35, -0.4466835921509631);
    }

    /** The knob that the pedal calls gain or sustain, and what it lets through to the later stages. */
    void setDrive (double knob, double newLevel)
    {
        first.setBias (interpolateBreakpoints (clipperBias, knob));
        first.design (rate, interpolateBreakpoints (firstStageHz, knob), -firstStageGain);
        second.design (rate, interpolateBreakpoints (secondStageHz, knob), secondGain);
        /* Turns down what the first stage hands on, so the knob changes how hard the later stages
           and the transistor are hit. */
        level = T (newLevel);
    }

    T process (T x)
    {
        x = level * firstBlocker.process (first.process (x));
        const T pulses = transistor.process (x);
        /* The transistor rests at its bias, not at zero. Subtracting it leaves the pulses alone;
           the high pass removes the offset that uneven clipping still makes. */
        x = secondBlocker.process (pulses - transistor.getBias() + second.process (x));
        return rumble.process (x) + third.process (x);
    }

    void reset()
    {
        for (auto* stage : { &first, &second, &third })
            stage->reset();
        firstBlocker.reset();
        secondBlocker.reset();
        transistor.reset();
        rumble.reset();
    }

private:
    ClippingLowpass<T> first, second, third;
    PulsingTransistor<T> transistor;
    FxFirstOrderFilter firstBlocker, secondBlocker;
    FxOnePoleLowpass rumble;
    double rate = 44100, secondGain = 1;
    T level = 1;
};
