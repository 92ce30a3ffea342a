/*
 * A block goes in through resampleBlockIn(), the module plays the returned number of samples, and
 * resampleBlockOut() brings them back to the outside length. The low-pass runs before samples are
 * averaged in pairs and after they are repeated. Filter history and carried samples pass from one
 * block to the next, so the two calls must alternate, with the same sample count, in the order of
 * the sound.
 */
#include "engine/modules/moduleresampler.h"

ModuleResampler::ModuleResampler()
{
    // Room for the blocks that hosts use; a longer one grows the buffers once.
    for (auto& buffer : buffers)
        buffer.allocate (8500);
    reset();
}

void ModuleResampler::setMode (ResampleMode newMode)
{
    // Setting the same mode again keeps the filter history and the carried samples, so the sound
    // goes on without a break.
    if (mode == newMode)
        return;
    mode = newMode;
    reset();
}

void ModuleResampler::reset()
{
    // The first pair begins with a silent sample. That leaves one sample in hand for blocks of odd length.
    decimated = { true, {} };
    interpolated = {};
    // Assigning an empty filter drops its settings along with its history, hence the new setup.
    for (auto* lowPass : { &decimationFilter, &interpolationFilter })
    {
        *lowPass = {};
        lowPass->setup (8, 1.0, 0.25, 0.25, -0.8);
    }
}

int ModuleResampler::resampleBlockIn (Channels& block, int sampleCount, int channelCount)
{
    if (mode == ResampleMode::none)
        return sampleCount;

    // With a sample in hand, 5 samples halve to (5 + 1) / 2 = 3 and leave none over; the next 5
    // give 2 and leave one. decimateByTwo() writes exactly this many.
    const int internalCount =
        mode == ResampleMode::twice ? 2 * sampleCount : (sampleCount + (decimated.isSet ? 1 : 0)) / 2;

    // Channels beyond channelCount stay null, also in the block that the caller gets back.
    Channels internal{};
    for (size_t c = 0; c < (size_t) channelCount; ++c)
    {
        buffers[c].grow (internalCount);
        internal[c] = buffers[c].data();
    }

    if (mode == ResampleMode::twice)
    {
        interpolateByTwo (block, sampleCount, internal, internalCount, channelCount);
        filter (interpolationFilter, internal, internalCount, channelCount);
    }
    else
    {
        // This overwrites the caller's own samples.
        filter (decimationFilter, block, sampleCount, channelCount);
        decimateByTwo (block, sampleCount, internal, channelCount);
    }

    block = internal;
    return internalCount;
}

void ModuleResampler::resampleBlockOut (const Channels& internal, const Channels& block, int internalCount,
                                        int sampleCount, int channelCount)
{
    // The sample in hand makes the first pair and an even count leaves one over again, so 2n
    // samples always give n.
    if (mode == ResampleMode::twice)
    {
        filter (decimationFilter, internal, internalCount, channelCount);
        decimateByTwo (internal, internalCount, block, channelCount);
    }
    else if (mode == ResampleMode::half)
    {
        // The carry evens out odd blocks: 3 inner samples for 5 outside leave one repeat over, and
        // with it the next 2 make 5 again.
        interpolateByTwo (internal, internalCount, block, sampleCount, channelCount);
        filter (interpolationFilter, block, sampleCount, channelCount);
    }
}

void ModuleResampler::decimateByTwo (const Channels& source, int sourceCount, const Channels& destination,
                                     int channelCount)
{
    // An empty block leaves the carry waiting; s[sourceCount - 1] would lie before the buffer.
    if (sourceCount <= 0)
        return;

    const int first = decimated.isSet ? 1 : 0;
    const bool leavesOne = ((sourceCount - first) & 1) != 0;

    for (size_t c = 0; c < (size_t) channelCount; ++c)
    {
        const float* s = source[c];
        float* d = destination[c];

        if (first == 1)
            *d++ = (decimated.samples[c] + s[0]) * 0.5f;
        for (int i = first; i + 1 < sourceCount; i += 2)
            *d++ = (s[i] + s[i + 1]) * 0.5f;
        // Stored even when the last pair is complete; isSet alone tells whether it counts.
        decimated.samples[c] = s[sourceCount - 1];
    }
    decimated.isSet = leavesOne;
}

void ModuleResampler::interpolateByTwo (const Channels& source, int sourceCount, const Channels& destination, int count,
                                        int channelCount)
{
    const int first = interpolated.isSet ? 1 : 0;
    const bool leavesOne = first + 2 * sourceCount > count;

    for (size_t c = 0; c < (size_t) channelCount; ++c)
    {
        const float* s = source[c];
        float* d = destination[c];

        if (first == 1)
            *d++ = interpolated.samples[c];
        for (int i = 0; i < sourceCount; ++i)
        {
            *d++ = s[i];
            if (i + 1 < sourceCount || !leavesOne)
                *d++ = s[i];
        }
        if (sourceCount > 0)
            interpolated.samples[c] = s[sourceCount - 1];
    }
    interpolated.isSet = leavesOne;
}

void ModuleResampler::filter (ellipticLowPassFilter& lowPass, const Channels& samples, int count, int channelCount)
{
    for (int c = 0; c < channelCount; ++c)
        lowPass.processChannel (count, samples[(size_t) c], c);
}
