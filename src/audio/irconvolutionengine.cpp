/*
 * Splits an impulse into a head for the direct convolver and a tail for the partitioned one, and
 * adds up their answers for each channel. setImpulse() chooses the split, the gain and whether the
 * signal history survives; loadFile() ends in it, or in clearToUnit() when nothing could be read.
 * The tail's block must be as long as the head, for its delay and one stored sample then put it
 * exactly behind the head.
 */
#include "audio/irconvolutionengine.h"

#include <algorithm>
#include <cmath>

#include "audio/audiofile.h"
#include "audio/irnormalization.h"
#include "common/numbers.h"

namespace
{

constexpr int longestImpulseMs = 60000;

/** The head length that runs fastest: a longer head saves more in a long tail. */
int findHeadLength (int impulseLength, int longest)
{
    // The head is doubled until 128 of them cover the impulse: 48000 samples pass 128 and 256 and
    // stop at 512, as 128 * 512 is 65536. The limits below can only shorten that.
    int length = 128;

    while (impulseLength > 128 * length)
        length *= 2;

    // Heads stay powers of two of at least 16, block sizes that the convolver takes without
    // rounding.
    if (longest > 0)
        length = std::min (length, std::max (nextPowerOfTwo (longest), 16));

    // An impulse that fits is all head, of whatever length, and leaves the tail empty.
    return std::min (length, impulseLength);
}

// The level that a normalised impulse is brought to, measured over its first half.
constexpr double referenceRms = 8.698977035938525e-4;

// Below any recording. What lies there isn't brought up to that level.
constexpr float lowestRms = 1e-15f;

float findGain (const alignedbuffer<float>& left, const alignedbuffer<float>* right, double sampleRate, bool normalise)
{
    float gain = 1.0f;
    const int frames = left.length() / 2;

    if (normalise && frames > 0)
    {
        double sum = 0;

        for (const auto* channel : { &left, right })
            for (int i = 0; channel != nullptr && i < frames; ++i)
                sum += static_cast<double> ((*channel)[i]) * (*channel)[i];

        const auto rms = static_cast<float> (std::sqrt (sum / (right != nullptr ? 2 * frames : frames)));

        // Silence keeps the gain of 1, which avoids a division by zero.
        if (rms > lowestRms)
            gain = static_cast<float> (referenceRms / rms);
    }

    // The same response at 88200 Hz has twice as many samples to add up as at 44100, so its gain
    // is halved.
    if (getIrNormalization() && sampleRate > 0)
        gain = static_cast<float> (gain * 44100.0f / sampleRate);

    return gain;
}

} // namespace

irConvolutionEngine::irConvolutionEngine() { clearToUnit(); }

bool irConvolutionEngine::setImpulse (const alignedbuffer<float>* left, const alignedbuffer<float>* right,
                                      double sampleRate, bool mono, int tailBlockSize, bool normalise, bool shouldReset)
{
    if (left == nullptr || left->length() == 0 || (right != nullptr && right->length() != left->length()))
    {
        clearToUnit();
        return false;
    }

    const int length = left->length();
    const int headLength = maxHeadLength == 0 ? 0 : findHeadLength (length, maxHeadLength);

    // Another head can't go on with the history of the old one.
    shouldReset = shouldReset || channels[0].head.getLength() != headLength;

    // Measured on the channels as they came, before `mono` mixes them.
    const float gain = findGain (*left, right, sampleRate, normalise);
    // Stands outside the branch because left and right may point to it until the loop below has
    // run.
    alignedbuffer<float> mean;

    if (mono && right != nullptr)
    {
        mean.allocate (length);

        for (int i = 0; i < length; ++i)
            mean[i] = 0.5f * ((*left)[i] + (*right)[i]);

        left = right = &mean;
    }

    for (auto& channel : channels)
    {
        const float* const impulse = (&channel == &channels[1] && right != nullptr ? right : left)->data();

        channel.head.setImpulse (impulse, headLength, gain);
        const int tailLength = length - headLength;

        if (headLength == 0)
            channel.tail.init (std::max (tailBlockSize, 1), impulse, tailLength, gain, shouldReset);
        else // the convolver doubles the level
            channel.tail.init (headLength, impulse + headLength, tailLength, 0.5f * gain, shouldReset);
    }

    if (shouldReset)
        reset();

    loaded = true;
    return true;
}

bool irConvolutionEngine::loadFile (const juce::String& path, double sampleRate, bool mono, int maxMs,
                                    int tailBlockSize, bool normalise)
{
    alignedbuffer<float> left, right;

    if (maxMs <= 0 || maxMs > longestImpulseMs)
        maxMs = longestImpulseMs;

    if (loadAudioFileToBuffers (path, left, right, sampleRate, { .mono = mono, .maxMs = maxMs }) == 0)
    {
        clearToUnit();
        return false;
    }

    // Buffers of different lengths count as a mono impulse here, where setImpulse() would refuse
    // them.
    const bool isStereo = right.length() == left.length();
    return setImpulse (&left, isStereo ? &right : nullptr, sampleRate, mono, tailBlockSize, normalise, true);
}

// A head with the single coefficient 1 returns each sample as it is, whatever maxHeadLength says,
// and the emptied tail adds 0.
void irConvolutionEngine::clearToUnit()
{
    constexpr float unit = 1.0f;

    for (auto& channel : channels)
    {
        channel.head.setImpulse (&unit, 1, 1.0f);
        channel.tail.clear (true);
    }

    loaded = false;
    reset();
}

void irConvolutionEngine::reset()
{
    for (auto& channel : channels)
    {
        channel.head.reset();
        channel.tail.reset();
        channel.nextFromTail = 0;
    }
}

float irConvolutionEngine::processSample (float sample, int index)
{
    auto& channel = channels[index];

    if (channel.head.getLength() == 0)
        return channel.tail.processSample (sample);

    // The tail is ready one sample early.
    const float fromTail = channel.nextFromTail;
    // With a head of 256 the tail answers 255 samples late. Holding the answer for one more call
    // makes that 256, the place in the impulse where the tail begins.
    channel.nextFromTail = channel.tail.processSample (sample);
    return channel.head.processSample (sample) + fromTail;
}

void irConvolutionEngine::processBlock (float* samples, int count, int channel)
{
    for (int i = 0; i < count; ++i)
        samples[i] = processSample (samples[i], channel);
}
