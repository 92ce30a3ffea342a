#include "circuit/circuitresampler.h"

#include <algorithm>

void CircuitResampler::design (double sampleRate, double cutoffHz)
{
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
    return { [] (void* o) { static_cast<CircuitResampler*> (o)->run<factor, channels> ({}, 1); }, this,
             [] (const processRoutine& routine, const BlockWires& wires, int count)
             { static_cast<CircuitResampler*> (routine.object)->run<factor, channels> (wires, count); } };
}

/** Oversampling puts a zero behind every sample and doubles the gain to make up for it. The input filter turns that
    into a signal at twice the rate; behind the output filter every second sample is enough. */
template <int factor, size_t channels>
void CircuitResampler::run (const BlockWires& wires, int count)
{
    using Samples = std::array<std::array<float, factor * BlockWires::longest>, channels>;
    constexpr std::array sides{ &SamplePair::left, &SamplePair::right };
    const auto wireOf = [] (std::span<const BlockWire> list, const SamplePair* place) -> SamplePair*
    {
        const auto found = std::find_if (list.begin(), list.end(), [=] (auto& wire) { return wire.now == place; });
        return found != list.end() ? found->block : nullptr;
    };

    Samples in, out;
    const auto* incoming = wireOf (wires.inputs, source);
    for (size_t c = 0; c < channels; ++c)
    {
        for (int i = 0; i < count; ++i)
        {
            auto* next = &in[c][size_t (factor * i)];
            next[0] = factor * ((incoming != nullptr ? incoming[i] : *source).*sides[c]);
            if constexpr (factor == 2)
                next[1] = 0;
        }
        if constexpr (factor == 2)
            inputLowPass.processChannel (factor * count, in[c].data(), int (c));
    }

    const auto& inner = channels == 1 ? innerMono : innerStereo;
    const auto isOnly = [] (std::span<const BlockWire> list, const SamplePair* place)
    { return std::all_of (list.begin(), list.end(), [=] (auto& wire) { return wire.now == place; }); };
    if (count > 1 && isOnly (wires.inputs, source) && isOnly (wires.outputs, &output))
    {
        std::array<SamplePair, BlockWires::longest> fed, result;
        const std::array ins{ BlockWire{ &input, fed.data() } }, outs{ BlockWire{ &output, result.data() } };
        for (int start = 0; start < factor * count; start += BlockWires::longest)
        {
            const auto length = std::min (BlockWires::longest, factor * count - start);
            for (int i = 0; i < length; ++i)
                for (size_t c = 0; c < channels; ++c)
                    fed[size_t (i)].*sides[c] = in[c][size_t (start + i)];
            inner.runBlock ({ ins, outs }, length);
            for (int i = 0; i < length; ++i)
                for (size_t c = 0; c < channels; ++c)
                    out[c][size_t (start + i)] = result[size_t (i)].*sides[c];
        }
    }
    else
    {
        size_t done = 0; // other inputs and outputs move on with every sample of the module
        wires.forEachSample (count,
                             [&]
                             {
                                 for (int i = 0; i < factor; ++i, ++done)
                                 {
                                     for (size_t c = 0; c < channels; ++c)
                                         input.*sides[c] = in[c][done];
                                     inner();
                                     for (size_t c = 0; c < channels; ++c)
                                         out[c][done] = output.*sides[c];
                                 }
                             });
    }

    auto* outgoing = wireOf (wires.outputs, &output);
    for (size_t c = 0; c < channels; ++c)
    {
        outputLowPass.processChannel (factor * count, out[c].data(), int (c));
        for (int i = 0; i < count && outgoing != nullptr; ++i)
            outgoing[i].*sides[c] = out[c][size_t (factor * i + factor - 1)];
        output.*sides[c] = out[c][size_t (factor * count - 1)];
    }
}
