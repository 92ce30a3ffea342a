#pragma once

#include <cstdint>

#include "dsp/fftbuffer.h"

namespace flipconvolver
{

/** One channel of audio through a long impulse response, a sample in and a sample out.

    The impulse is cut into partitions of one block, each kept as a spectrum; the spectra of the past input blocks wait
    in a delay line. A full block costs two transforms and one spectrum product for each partition. All products but the
    newest are known before the block is full; they are spread over its samples, so that no sample costs much more than
    another.

    The output is the convolution times 2 * gain, late by one block less one sample. The owner keeps processing out
    while it calls init(), clear() or reset().
*/
class Convolver
{
public:
    Convolver() = default;
    virtual ~Convolver() = default;

    Convolver (const Convolver&) = delete;
    Convolver& operator= (const Convolver&) = delete;

    /** Prepares for an impulse. The block size is rounded up to a power of two from 16 to 2^20; 0 is refused. Unless
        `startAnew` is set, the signal runs on through the new impulse when the sizes stay the same. */
    bool init (std::uint64_t blockSize, const float* impulse, std::uint64_t length, float gain, bool startAnew);

    /** Removes the impulse and, when asked, the signal history. */
    void clear (bool clearHistory);

    /** Silences the signal history and keeps the impulse. */
    void reset();

    /** An empty convolver answers 0. */
    float processSample (float sample)
    {
        if (partitions == 0)
            return 0.0f;

        inputBlock[position] = sample;
        addOlderBlocks (partitions - 1);

        if (++position == blockSize)
        {
            processBlock (inputBlock.data(), outputBlock.data(), blockSize);
            position = 0;
        }

        return outputBlock[position];
    }

    /** Runs one whole block of input; `count` says how much of its output is wanted. */
    void processBlock (const float* input, float* output, std::uint64_t count);

    std::uint64_t getBlockSize() const { return blockSize; }
    std::uint64_t getPartitionCount() const { return partitions; }

private:
    float* getSpectrum (FftBuffer& spectra, std::uint64_t index) { return spectra.data() + index * 2 * blockSize; }
    void transform (const float* from, float* to, int direction);
    void addPartition (std::uint64_t partition);

    /** Adds the next products when enough is due; a whole block is due blockSize times as much as one sample. */
    void addOlderBlocks (std::uint64_t newlyDue)
    {
        for (due += newlyDue; due >= blockSize; due -= blockSize)
            addPartition (++added);
    }

    FftSetupPointer setup;
    std::uint64_t setupBlockSize = 0;
    std::uint64_t blockSize = 0, partitions = 0;
    std::uint64_t position = 0; // in the block being collected
    std::uint64_t current = 0;  // slot of the delay line for this block
    std::uint64_t added = 0;    // older blocks that the accumulator holds already
    std::uint64_t due = 0;      // part of the next one, in 1 / blockSize
    FftBuffer inputBlock, outputBlock, overlap;
    FftBuffer delayLine, impulseSpectra;
    FftBuffer signal, accumulator, scratch;
};

} // namespace flipconvolver
