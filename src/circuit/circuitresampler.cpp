#include "circuit/circuitresampler.h"

void circuitresampler::design (double sampleRate, double cutoffHz)
{
    const auto setup = [&] (auto& filter) { filter.setup (6, sampleRate, cutoffHz, 0.05, 0.0); };
    setup (inputStereo);
    setup (inputMono);
    setup (outputStereo);
    setup (outputMono);
}

processRoutine circuitresampler::wrap (processRoutine ownRoutine, bool mono, bool oversampled)
{
    (mono ? innerMono : innerStereo) = ownRoutine;

    if (oversampled)
        return mono ? processRoutine::of<&circuitresampler::oversampleMono> (this)
                    : processRoutine::of<&circuitresampler::oversampleStereo> (this);
    return mono ? processRoutine::of<&circuitresampler::lowPassMono> (this)
                : processRoutine::of<&circuitresampler::lowPassStereo> (this);
}

void circuitresampler::lowPassMono()
{
    input.left = source->left;
    innerMono();
    filter (outputMono, output.left);
}

void circuitresampler::lowPassStereo()
{
    input = *source;
    innerStereo();
    filter (outputStereo, output.left, 0);
    filter (outputStereo, output.right, 1);
}

// Oversampling puts a zero behind every sample and doubles the gain to make up for it. The input filter turns that into
// a signal at twice the rate; behind the output filter every second sample is enough.

void circuitresampler::oversampleMono()
{
    float first = 2 * source->left, second = 0;
    filter (inputMono, first);
    filter (inputMono, second);

    for (const float sample : { first, second })
    {
        input.left = sample;
        innerMono();
        filter (outputMono, output.left);
    }
}

void circuitresampler::oversampleStereo()
{
    samplePair first{ 2 * source->left, 2 * source->right }, second;
    for (auto* pair : { &first, &second })
    {
        filter (inputStereo, pair->left, 0);
        filter (inputStereo, pair->right, 1);
    }

    for (const auto& pair : { first, second })
    {
        input = pair;
        innerStereo();
        filter (outputStereo, output.left, 0);
        filter (outputStereo, output.right, 1);
    }
}
