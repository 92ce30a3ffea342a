#pragma once

#include "fx/fxratefilters.h"

#include <cmath>

/** Runs the part of a pedal that distorts several times for each sample, so that few of its overtones fold back into
    what is heard. Each side of a sound needs its own.

    What comes out is two or three samples late. A clean sound that is mixed with it goes the same way, through another
    oversampler with std::identity() as its stage. */
template <typename T>
class FxOversampler
{
public:
    /** Goes up by the factor, 4 or 2, as long as that doesn't lead above 192 kHz. */
    void design (double sampleRate, int factor = 4)
    {
        const double highest = std::fmod (sampleRate, 48000) == 0 ? 192000 : 176400;
        for (phases = (std::size_t) factor; phases > 1 && sampleRate * (double) phases > highest;)
            phases /= 2;
        rate = sampleRate * (double) phases;
        const FxRateFilters filters (sampleRate, phases);
        way.design (filters);
        wayBack.design (filters);
    }

    /** The rate that the distorting part runs at. */
    double getRate() const { return rate; }

    /** stage (x) is called once for each phase. */
    template <class Stage>
    T process (T x, Stage&& stage)
    {
        auto samples = way.process (x);
        for (std::size_t phase = 0; phase < phases; ++phase)
            samples[phase] = stage (samples[phase]);
        return wayBack.process (samples);
    }

    void reset()
    {
        way.reset();
        wayBack.reset();
    }

private:
    double rate = 44100;
    std::size_t phases = 1;
    FxRateRaiser<T> way;
    FxRateReducer<T> wayBack;
};
