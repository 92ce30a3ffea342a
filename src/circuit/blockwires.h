#pragma once

#include "circuit/samplepair.h"

#include <span>

/** A cable between two circuits that work through a block one after the other. Circuits know only its present sample;
    the block keeps them all. */
struct BlockWire
{
    SamplePair* now;
    SamplePair* block;
};

/** The cables of a circuit, or of circuits that run together sample by sample. */
struct BlockWires
{
    static constexpr int longest = 64; ///< samples of a block; few enough to stay in the processor's first cache

    std::span<const BlockWire> inputs, outputs;

    template <class Work>
    void forEachSample (int sampleCount, const Work& work) const
    {
        const auto ins = inputs, outs = outputs; // in registers, whatever the work writes
        for (int i = 0; i < sampleCount; ++i)
        {
            for (const auto& wire : ins)
                *wire.now = wire.block[i];
            work();
            for (const auto& wire : outs)
                wire.block[i] = *wire.now;
        }
    }
};
