/*
 * Times filters and table lookups one sample at a time. Each benchmark sets up its object first
 * and then hands runSamples() a small function, which is called once per iteration with the next
 * of the stored notes. The notes are doubles, and the functions convert them where the object
 * works in float. Fetching a note is part of every time, equally for all.
 */
#include "common/smallrandom.h"
#include "dsp/alut.h"
#include "dsp/filterdesign.h"
#include "dsp/genfilter.h"
#include "dsp/polefilter.h"

#include <benchmark/benchmark.h>

#include <numbers>

// Every time is that of one sample of one channel.

namespace
{
/** Plucked strings with a little noise, long enough that no branch predictor learns them by heart. */
std::vector<double> makeNotes()
{
    // 262144 samples, about 5.5 seconds at 48 kHz.
    std::vector<double> samples (1 << 18);
    SmallRandom random;
    for (size_t i = 0; i < samples.size(); ++i)
    {
        // A new pluck begins every 12000 samples, a quarter of a second, when its predecessor has
        // faded to exp (-1.25), about 0.29.
        const double age = (double) (i % 12000) / 48000.0;
        samples[i] = 0.01 * random.next() / SmallRandom::largest;
        // The partials lie a little off the whole multiples, so that the wave changes its shape
        // from period to period.
        for (const double partial : { 1.0, 2.01, 3.02, 7.1 })
            samples[i] +=
                2.0 * std::exp (-5.0 * age) * std::sin (2.0 * std::numbers::pi * 196.0 * partial * age) / partial;
    }
    return samples;
}

template <typename Process>
void runSamples (benchmark::State& state, const Process& process)
{
    // Made once, before the timed loop. As this is a template, each function passed in has a copy
    // of its own, of 2 MB.
    static const auto notes = makeNotes();
    size_t i = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize (process (notes[i++ % notes.size()]));
}

void poleFilter (benchmark::State& state)
{
    ComplexList poles;
    // Real poles at -1000, -2000 and so on, down to -12000 for the argument 12.
    for (int i = 0; i < state.range (0); ++i)
        poles.push_back (-1000.0 * (i + 1));
    polefilter_base fit;
    fit.setFromPathResult (48000.0, poles, {}, {}, {}, 0);
    polefilter<double, 6> filter;
    filter.beginCoefficientChange (fit, 0);
    runSamples (state, [&] (double x) { return filter.processSample (x, 0); });
}
BENCHMARK (poleFilter)->Arg (1)->Arg (2)->Arg (4)->Arg (7)->Arg (12);

template <typename T>
void tableLookup (benchmark::State& state)
{
    alut<T, 256> table;
    // The points reach from -5 to 4.95. The partials of a note add up to 3.94 at most, so the
    // lookups stay inside the table.
    for (int i = 0; i < 200; ++i)
        table.addPoint (0.05 * (i - 100), std::tanh (0.05 * (i - 100)));
    table.conditionAndBuild (tableAkima | tableExtendFlat | tableNormaliseSlope | tableCentre);
    runSamples (state, [&] (double x) { return table.evaluate ((T) x); });
}
BENCHMARK (tableLookup<float>);
BENCHMARK (tableLookup<double>);

void blendedLookup (benchmark::State& state)
{
    alut<float, 256> table, sagged;
    for (int i = 0; i < 200; ++i)
    {
        table.addPoint (0.05 * (i - 100), std::tanh (0.05 * (i - 100)));
        // Same positions but a steeper curve: at 1 the table has tanh (1) = 0.76 and this one tanh
        // (1.6) = 0.92.
        sagged.addPoint (0.05 * (i - 100), std::tanh (0.08 * (i - 100)));
    }
    table.conditionAndBuild (tableAkima);
    sagged.conditionAndBuild (tableAkima);
    table.resampleSecondBank (sagged);
    runSamples (state, [&] (double x) { return table.evaluateBlend ((float) x, 0.7f); });
}
BENCHMARK (blendedLookup);

template <typename T>
void biquadFilter (benchmark::State& state)
{
    genfilter<T> filter;
    filter.setPeak (48000.0, 1000.0, 6.0, 0.7);
    runSamples (state, [&] (double x) { return filter.processSample ((T) x, 0); });
}
BENCHMARK (biquadFilter<float>);
BENCHMARK (biquadFilter<double>);

void ellipticFilter (benchmark::State& state)
{
    monoEllipticLowPassFilter filter;
    filter.setup ((int) state.range (0), 96000.0, 20000.0, 0.05, 0.0);
    runSamples (state,
                [&] (double x)
                {
                    // The filter works in place, here on the function's own copy, so the shared
                    // notes stay as they are.
                    filter.processChannel (1, &x);
                    return x;
                });
}
BENCHMARK (ellipticFilter)->Arg (6)->Arg (16);
} // namespace
