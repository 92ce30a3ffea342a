/*
 * Multiplies the newest input samples by the padded impulse and sums the products, once for each
 * output sample. setImpulse() has to come first with a length above 0, since processSample() steps
 * through buffers of the size it sets.
 */
#include "audio/directconvolver.h"

#include <algorithm>

#include "dsp/fourlanes.h"

void DirectConvolver::setImpulse (const float* impulse, int newLength, float gain)
{
    // 17 samples are padded with zeros to 32, for processSample() takes 16 at a time.
    constexpr int group = 4 * Four::width;
    const int newPaddedLength = (newLength + group - 1) / group * group;
    coefficients.assign (static_cast<std::size_t> (newPaddedLength), 0.0f);
    std::transform (impulse, impulse + newLength, coefficients.begin(), [gain] (float x) { return x * gain; });

    if (newLength != length)
    {
        length = newLength;
        paddedLength = newPaddedLength;
        history.assign (2 * static_cast<std::size_t> (paddedLength), 0.0f);
        position = 0;
    }
}

void DirectConvolver::reset() { std::fill (history.begin(), history.end(), 0.0f); }

float DirectConvolver::processSample (float sample)
{
    // Stepping backwards makes the window run from the newest sample to older ones, in step with
    // the impulse.
    position = position == 0 ? paddedLength - 1 : position - 1;
    history[position] = sample;
    history[position + paddedLength] = sample;

    const float* const window = history.data() + position;
    const float* const impulse = coefficients.data();
    Four a (0.0f), b (0.0f), c (0.0f), d (0.0f);

    for (int i = 0; i < paddedLength; i += 16)
    {
        a = a + Four::loadUnaligned (window + i) * Four::load (impulse + i);
        b = b + Four::loadUnaligned (window + i + 4) * Four::load (impulse + i + 4);
        c = c + Four::loadUnaligned (window + i + 8) * Four::load (impulse + i + 8);
        d = d + Four::loadUnaligned (window + i + 12) * Four::load (impulse + i + 12);
    }

    return sum ((a + b) + (c + d));
}
