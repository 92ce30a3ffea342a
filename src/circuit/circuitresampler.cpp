/*
 * Puts sample-rate doubling and low-pass filtering around a circuit's own routine. wrap stores
 * that routine and returns one that calls run, with the factor and the channel count fixed as
 * template arguments. run fills a buffer from the source, plays the circuit over it through the
 * input and output pairs, then filters and thins out the result for the module. The filters carry
 * their state from call to call, and design clears it.
 */
#include "circuit/circuitresampler.h"

#include <algorithm>

namespace
{
constexpr std::array sides{ &SamplePair::left, &SamplePair::right };

/** One row for each channel, at the circuit's rate. */
template <int factor, size_t channels>
using Samples = std::array<std::array<float, factor * BlockWires::longest>, channels>;

/** Where the whole block of a pair stands; null for a pair that holds one sample after the other. */
SamplePair* findBlock (std::span<const BlockWire> wires, const SamplePair* pair)
{
    const auto found = std::find_if (wires.begin(), wires.end(), [=] (auto& wire) { return wire.now == pair; });
    return found != wires.end() ? found->block : nullptr;
}

bool isOnly (std::span<const BlockWire> wires, const SamplePair* pair)
{
    return std::all_of (wires.begin(), wires.end(), [=] (auto& wire) { return wire.now == pair; });
}

/** Oversampling puts a zero behind every sample and doubles the gain to make up for it. The filter turns that into a
    signal at twice the rate. */
template <int factor, size_t channels>
void raiseRate (const SamplePair& source, const SamplePair* block, int count, ellipticLowPassFilter& lowPass,
                Samples<factor, channels>& in)
{
    for (size_t c = 0; c < channels; ++c)
    {
        for (int i = 0; i < count; ++i)
        {
            auto* next = &in[c][size_t (factor * i)];
            // With a factor of 2, the samples 0.5 and 0.25 become 1, 0, 0.5, 0. Without a block
            // the source's one value serves for the whole count.
            next[0] = factor * ((block != nullptr ? block[i] : source).*sides[c]);
            if constexpr (factor == 2)
                next[1] = 0;
        }
        if constexpr (factor == 2)
            lowPass.processChannel (factor * count, in[c].data(), int (c));
    }
}

/** The circuit plays block by block when nothing but the resampled pairs concerns it. */
template <int factor, size_t channels>
void playBlocks (const processRoutine& circuit, SamplePair& input, SamplePair& output, int count,
                 const Samples<factor, channels>& in, Samples<factor, channels>& out)
{
    std::array<SamplePair, BlockWires::longest> fed, result;
    const std::array ins{ BlockWire{ &input, fed.data() } }, outs{ BlockWire{ &output, result.data() } };
    // A block holds at most BlockWires::longest samples, but twice the rate can bring double that,
    // which then takes two rounds.
    for (int start = 0; start < factor * count; start += BlockWires::longest)
    {
        const auto length = std::min (BlockWires::longest, factor * count - start);
        for (int i = 0; i < length; ++i)
            for (size_t c = 0; c < channels; ++c)
                fed[size_t (i)].*sides[c] = in[c][size_t (start + i)];
        circuit.runBlock ({ ins, outs }, length);
        for (int i = 0; i < length; ++i)
            for (size_t c = 0; c < channels; ++c)
                out[c][size_t (start + i)] = result[size_t (i)].*sides[c];
    }
}

/** Its other inputs and outputs move on with every sample of the module. */
template <int factor, size_t channels>
void playSamples (const processRoutine& circuit, const BlockWires& wires, SamplePair& input, const SamplePair& output,
                  int count, const Samples<factor, channels>& in, Samples<factor, channels>& out)
{
    // The position runs on across the module's samples: with a factor of 2, the module's fourth
    // sample covers positions 6 and 7.
    size_t done = 0;
    wires.forEachSample (count,
                         [&]
                         {
                             for (int i = 0; i < factor; ++i, ++done)
                             {
                                 for (size_t c = 0; c < channels; ++c)
                                     input.*sides[c] = in[c][done];
                                 circuit();
                                 for (size_t c = 0; c < channels; ++c)
                                     out[c][done] = output.*sides[c];
                             }
                         });
}

/** Behind the filter every second sample is enough. */
template <int factor, size_t channels>
void lowerRate (Samples<factor, channels>& out, ellipticLowPassFilter& lowPass, int count, SamplePair* block,
                SamplePair& output)
{
    for (size_t c = 0; c < channels; ++c)
    {
        lowPass.processChannel (factor * count, out[c].data(), int (c));
        // With a factor of 2 this takes positions 1, 3, 5 and so on, with a factor of 1 each
        // position. The pair itself ends up with the last sample, for whoever reads it without a
        // block.
        for (int i = 0; i < count && block != nullptr; ++i)
            block[i].*sides[c] = out[c][size_t (factor * i + factor - 1)];
        output.*sides[c] = out[c][size_t (factor * count - 1)];
    }
}
} // namespace

void CircuitResampler::design (double sampleRate, double cutoffHz)
{
    // The filters run over factor * count samples in a call, so sampleRate means the rate that the
    // circuit runs at, which is twice the module's when it is oversampled.
    for (auto* lowPass : { &inputLowPass, &outputLowPass })
    {
        *lowPass = {}; // without what it filtered before
        lowPass->setup (6, sampleRate, cutoffHz, 0.05, 0.0);
    }
}

processRoutine CircuitResampler::wrap (processRoutine ownRoutine, bool mono, bool oversampled)
{
    (mono ? innerMono : innerStereo) = ownRoutine;

    if (oversampled)
        return mono ? routineFor<2, 1>() : routineFor<2, 2>();
    return mono ? routineFor<1, 1>() : routineFor<1, 2>();
}

template <int factor, size_t channels>
processRoutine CircuitResampler::routineFor()
{
    // The first function plays a single sample without wires, the second a block. Both get back to
    // this object by its bare pointer, so it has to outlive the routine.
    return { [] (void* o) { static_cast<CircuitResampler*> (o)->run<factor, channels> ({}, 1); }, this,
             [] (const processRoutine& routine, const BlockWires& wires, int count)
             { static_cast<CircuitResampler*> (routine.object)->run<factor, channels> (wires, count); } };
}

template <int factor, size_t channels>
void CircuitResampler::run (const BlockWires& wires, int count)
{
    const auto& circuit = channels == 1 ? innerMono : innerStereo;
    // The rows have room for BlockWires::longest samples of the module, so count can't exceed
    // that.
    Samples<factor, channels> in, out;

    raiseRate<factor, channels> (*source, findBlock (wires.inputs, source), count, inputLowPass, in);
    // playBlocks doesn't move any other wires, hence the test that there are none. An empty list
    // passes it too, but a single sample goes to playSamples in any case.
    if (count > 1 && isOnly (wires.inputs, source) && isOnly (wires.outputs, &output))
        playBlocks<factor, channels> (circuit, input, output, count, in, out);
    else
        playSamples<factor, channels> (circuit, wires, input, output, count, in, out);
    lowerRate<factor, channels> (out, outputLowPass, count, findBlock (wires.outputs, &output), output);
}
