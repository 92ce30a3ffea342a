#pragma once

#include <cstdint>

#include "dsp/math/fftbuffer.h"

namespace flipconvolver
{

/** One channel of audio through a long impulse response, a sample in and a sample out.

    The impulse is cut into partitions of one block, each kept as a spectrum; the spectra of the past input blocks wait
    in a delay line. A full block costs two transforms and one spectrum product for each partition.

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

    /** Prepares for an impulse. The block size is rounded up to a power of two and is 16 at least; 0 is refused.
        Unless `reset` is set, the signal runs on through the new impulse when the sizes stay the same. */
    bool init (std::uint64_t blockSize, const float* impulse, std::uint64_t length, float gain, bool reset);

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

        if (++position == blockSize)
        {
            processBlock (inputBlock.data(), outputBlock.data(), blockSize);
            position = 0;
        }

        return outputBlock[position];
    }

    /** Runs one whole block; `count` is the block size, or less to get only the start of the output. */
    void processBlock (const float* input, float* output, std::uint64_t count);

    std::uint64_t getBlockSize() const { return blockSize; }
    std::uint64_t getPartitionCount() const { return partitions; }

private:
    FftSetupPointer setup;
    FftBuffer inputBlock, outputBlock;
    std::uint64_t position = 0, blockSize = 0, fftSize = 0, partitions = 0, current = 0;
    FftBuffer overlap, delayLine, impulseSpectra, work, accumulator;
};

} // namespace flipconvolver
