/*
 * Serves a range of samples from blocks decoded in order, keeping just the current block and its
 * place in the recording; a range further on makes it decode and drop what lies between.
 */
#include "audio/forwardreader.h"

#include <algorithm>

bool ForwardReader::readSamples (int* const* destinations, int numDestinations, int offset, juce::int64 start,
                                 int count)
{
    if (start < blockStart)
    {
        restart();
        blockStart = blockLength = 0;
    }

    while (count > 0)
    {
        if (start >= blockStart + blockLength)
        {
            // Moved on before decoding, so that at the end blockStart is the number of samples
            // decoded and an earlier start still restarts.
            blockStart += blockLength;
            blockLength = decodeBlock();

            if (blockLength <= 0)
                break;

            continue;
        }

        // Sample 5000 in a block that starts at 4096 is its place 904.
        const auto first = static_cast<int> (start - blockStart);
        const int taken = std::min (count, blockLength - first);

        for (int channel = 0; channel < numDestinations; ++channel)
            if (destinations[channel] != nullptr)
                std::copy_n (getBlock (channel) + first, taken, destinations[channel] + offset);

        start += taken;
        offset += taken;
        count -= taken;
    }

    for (int channel = 0; channel < numDestinations; ++channel)
        if (destinations[channel] != nullptr) // behind the end
            std::fill_n (destinations[channel] + offset, count, 0);

    return true;
}
