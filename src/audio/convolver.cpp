/*
 * Convolves sound with a long impulse, block by block, by way of spectra. init cuts the impulse
 * into partitions of one block each and keeps their spectra. processBlock puts the spectrum of the
 * input into the ring delayLine, sums the products of the partitions with the blocks of matching
 * age in accumulator and transforms the sum back. The half that reaches past the block waits in
 * overlap for the next one. After clear there are no partitions, which means silence.
 */
#include "audio/convolver.h"

#include <algorithm>
#include <bit>

namespace flipconvolver
{

bool Convolver::init (std::uint64_t requestedBlockSize, const float* impulse, std::uint64_t length, float gain,
                      bool startAnew)
{
    // The smallest transform takes two blocks of 16.
    const auto newBlockSize = std::bit_ceil (std::clamp<std::uint64_t> (requestedBlockSize, 16, 1 << 20));
    // Rounded up: 1000 samples in blocks of 128 make 8 partitions, the last one filled up with
    // zeros.
    const auto newPartitions = (length + newBlockSize - 1) / newBlockSize;
    // The stored input spectra don't depend on the impulse, so another one of the same size can
    // take over their history. This has to be compared before clear, which sets both sizes to 0.
    const bool historySurvives = !startAnew && newBlockSize == blockSize && newPartitions == partitions;
    clear (!historySurvives);

    if (requestedBlockSize == 0)
        return false;

    if (length == 0)
        return true;

    if (setupBlockSize != newBlockSize)
    {
        setup.reset (fftNewSetup (static_cast<int> (2 * newBlockSize), fftReal));
        setupBlockSize = newBlockSize;
    }

    blockSize = newBlockSize;
    partitions = newPartitions;

    // Twice the block, since a block convolved with a partition gives up to 2 * blockSize - 1
    // samples, which would else wrap around.
    for (auto* buffer : { &signal, &accumulator, &scratch })
        buffer->resize (2 * blockSize);

    impulseSpectra.resize (partitions * 2 * blockSize);

    for (std::uint64_t i = 0; i < partitions; ++i)
    {
        const auto start = i * blockSize;
        const auto count = std::min (blockSize, length - start);
        std::fill (signal.begin(), signal.end(), 0.0f);

        // Gain and scale go in here once, so processBlock needs no scaling of its own.
        for (std::uint64_t j = 0; j < count; ++j)
            signal[j] = impulse[start + j] * gain / static_cast<float> (blockSize);

        transform (signal.data(), getSpectrum (impulseSpectra, i), fftForward);
    }

    if (historySurvives)
    {
        // What this block has gathered so far is gathered again with the new impulse.
        std::fill (accumulator.begin(), accumulator.end(), 0.0f);
        added = due = 0;
        addOlderBlocks ((partitions - 1) * position);
        return true;
    }

    delayLine.assign (partitions * 2 * blockSize, 0.0f);

    for (auto* buffer : { &inputBlock, &outputBlock, &overlap })
        buffer->assign (blockSize, 0.0f);

    // reset doesn't touch this, and an old value could lie beyond the new partitions.
    current = 0;
    reset();
    return true;
}

void Convolver::clear (bool clearHistory)
{
    blockSize = 0;
    partitions = 0;

    if (clearHistory)
        reset();
}

void Convolver::reset()
{
    for (auto* buffer : { &inputBlock, &outputBlock, &overlap, &delayLine, &accumulator })
        std::fill (buffer->begin(), buffer->end(), 0.0f);

    position = added = due = 0;
}

// Reads a whole block of input, however small count is, and count must not exceed blockSize.
void Convolver::processBlock (const float* input, float* output, std::uint64_t count)
{
    if (partitions == 0)
    {
        std::fill_n (output, count, 0.0f);
        return;
    }

    const auto half = signal.begin() + static_cast<std::ptrdiff_t> (blockSize);
    std::copy_n (input, blockSize, signal.begin());
    std::fill (half, signal.end(), 0.0f);
    transform (signal.data(), getSpectrum (delayLine, current), fftForward);
    // Only this partition needs the newest block. Older ones may be in the accumulator already:
    // with 4 partitions and added at 2, only the last is still to come.
    addPartition (0);

    while (added + 1 < partitions)
        addPartition (++added);

    transform (accumulator.data(), signal.data(), fftBackward);

    for (std::uint64_t i = 0; i < count; ++i)
        output[i] = signal[i] + overlap[i];

    std::copy (half, signal.end(), overlap.begin());
    std::fill (accumulator.begin(), accumulator.end(), 0.0f);
    // Backwards, so that the slot n places on holds the block that is n blocks old. With 4 slots
    // and current at 3, the one from two blocks ago is in 3 + 2 - 4 = 1.
    current = current == 0 ? partitions - 1 : current - 1;
    added = due = 0;
}

void Convolver::addPartition (std::uint64_t partition)
{
    // It meets the block that is as many blocks old.
    const auto slot = current + partition < partitions ? current + partition : current + partition - partitions;
    fftZconvolveAccumulate (setup.get(), getSpectrum (impulseSpectra, partition), getSpectrum (delayLine, slot),
                            accumulator.data(), 1.0f);
}

void Convolver::transform (const float* from, float* to, int direction)
{
    fftTransform (setup.get(), from, to, scratch.data(), direction);
}

} // namespace flipconvolver
