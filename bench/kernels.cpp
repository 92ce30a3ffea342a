/*
 * Times a tube stage kernel against ten peak filters in series, both over the same 480 samples.
 * The stage is put together by hand from a filter fit, two transfer tables and a definition, from
 * which the kernel routine is chosen. main.cpp divides the time of the mono float kernel by that
 * of the filters, so both must keep the same work per iteration.
 */
#include "spice/kernels/kernelchoice.h"

#include <benchmark/benchmark.h>

namespace
{
constexpr int blockSize = 480;

/** A loud chord with some noise, which crosses many segments of a transfer curve. */
std::array<float, blockSize> signal()
{
    std::array<float, blockSize> samples;
    // The fixed seed gives the same noise in every run. It lies between 0 and 2, so the sum stays
    // between -30 and 32.
    juce::Random random (1);
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = float (20 * std::sin (i * 0.02) + 10 * std::sin (i * 0.11) + 2 * random.nextDouble());
    return samples;
}

/** The yardstick: a tube stage costs no more than this. */
void tenBiquads (benchmark::State& state)
{
    std::array<genfilter<float>, 10> filters;
    for (auto& filter : filters)
        filter.setPeak (48000, 1000, 1, 0.7);

    const auto input = signal();
    for (auto _ : state)
        for (auto x : input)
        {
            // Each filter takes the output of the one before, so the ten can't be computed side by
            // side.
            for (auto& filter : filters)
                x = filter.processSample (x, 0);
            benchmark::DoNotOptimize (x);
        }
    state.SetItemsProcessed (state.iterations() * blockSize);
}
BENCHMARK (tenBiquads);

/** A triode stage with two coupling capacitors, a cathode capacitor and its Miller capacitance, on a sagging supply. */
template <typename T>
void tubeStageKernel (benchmark::State& state)
{
    std::array<InputPin, 8> inputs;
    std::array<OutputPin, 8> outputs;
    StageSignalPath<T> nominal, sag;
    KernelStage<T> stage (inputs.data(), outputs.data(), nominal, sag);

    polefilter_base fit;
    fit.setFromPathResult (48000, { -30.0, -200.0, -900.0, -90000.0 }, { 0.0, 0.0, -400.0 }, {}, {}, 0);
    nominal.pathInA_OutA.beginCoefficientChange (fit, 0);
    for (int i = 0; i < 200; ++i)
    {
        // The points run from -50 to 49.5 volts in steps of 0.5. The nominal curve levels off at
        // 30 and the sagging one at 25; the shift of 0.2 makes both asymmetrical around zero.
        const double volts = (i - 100) * 0.5;
        nominal.transferTableA.addPoint (volts, 30 * std::tanh (volts / 30 + 0.2));
        sag.transferTableA.addPoint (volts, 25 * std::tanh (volts / 25 + 0.2));
    }
    for (auto* table : { &nominal.transferTableA, &sag.transferTableA })
        table->conditionAndBuild (tableNormaliseSlope | tableCentre | tableExtendFlat | tableAkima);
    // The sagging curve goes into the nominal table as its second bank, after both have been built
    // with the same flags.
    nominal.transferTableA.resampleSecondBank (sag.transferTableA);

    StageDefinition definition;
    definition.kind = tubeStage;
    definition.hasInA = definition.hasOutA = true;
    const auto mono = state.range (0) == 1;
    const auto kernel = makeKernelRoutine (stage, chooseKernel (definition, { .sag = true }), mono);

    SamplePair input, supply{ 1, 0.9f };
    // The routine takes no arguments and reads through these pointers, so both pairs must be
    // connected before the first call and outlive the last.
    inputs[0].source = &input;
    inputs[1].source = &supply;
    const auto samples = signal();
    for (auto _ : state)
        for (const auto x : samples)
        {
            input.set (x);
            kernel();
            benchmark::DoNotOptimize (outputs[0].sample);
        }
    state.SetItemsProcessed (state.iterations() * blockSize);
}
BENCHMARK (tubeStageKernel<float>)->ArgName ("channels")->Arg (1)->Arg (2);
// The double version is timed too, but main.cpp compares it with nothing.
BENCHMARK (tubeStageKernel<double>)->ArgName ("channels")->Arg (1)->Arg (2);
} // namespace
