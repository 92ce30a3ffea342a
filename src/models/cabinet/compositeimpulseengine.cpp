#include "models/cabinet/compositeimpulseengine.h"

#include <algorithm>
#include <cmath>

#include "audio/formatmanager.h"
#include "audio/irnormalization.h"
#include "audio/simpleresample.h"
#include "common/numbers.h"
#include "dsp/fftbuffer.h"

namespace
{

constexpr double longestMs = 60000;
constexpr double lowestRate = 1000, highestRate = 1000000;
constexpr double centimetresPerInch = 2.54, soundCentimetresPerSecond = 33000;
constexpr double referenceRms = 0.0017398191;

/** Below any recording. What lies there isn't brought up to the reference level. */
constexpr double lowestLevel = 1e-15;

/** How many samples ahead the change of rate looks. */
constexpr int samplesAhead = 3;

/** The first channel of a recording. Another rate changes the number of samples, and their level with it, so that the
    response stays as loud. It then comes later; `delay` grows by these samples. */
std::vector<float> readImpulse (std::unique_ptr<juce::InputStream> stream, double sampleRate, double& delay)
{
    if (stream == nullptr)
        return {};

    const std::unique_ptr<juce::AudioFormatReader> reader (
        jAudioFormatManager::getInstance().createReaderFor (std::move (stream)));

    if (reader == nullptr || !(reader->sampleRate >= lowestRate && reader->sampleRate <= highestRate))
        return {};

    const double longest = longestMs * 0.001 * reader->sampleRate;
    const auto length = static_cast<int> (std::clamp (static_cast<double> (reader->lengthInSamples), 0.0, longest));

    // A recording may begin at full level. The new samples between the silence before it and its first one belong to
    // the sound: without them the bass is wrong.
    const int silence = reader->sampleRate == sampleRate ? 0 : samplesAhead;
    std::vector<float> samples (static_cast<std::size_t> (silence + length));
    float* const channels[] = { samples.data() + silence };

    if (length == 0 || !readPlayable (*reader, channels, 1, 0, length))
        return {};

    if (reader->sampleRate == sampleRate)
        return samples;

    const jsimpleresample<float> resampler (static_cast<float> (reader->sampleRate), static_cast<float> (sampleRate));
    auto resampled = resampler.resample (samples.data(), silence + length);
    const auto scale = static_cast<float> (reader->sampleRate / sampleRate);
    delay += silence / static_cast<double> (scale);

    for (auto& sample : resampled)
        sample *= scale;

    return resampled;
}

/** The whole convolution of two impulses. */
alignedbuffer<float> convolve (const std::vector<float>& a, const std::vector<float>& b)
{
    const auto length = static_cast<int> (a.size() + b.size());
    const int size = std::max (nextPowerOfTwo (length), fftMinimumSize (fftReal));
    const FftSetupPointer setup (fftNewSetup (size, fftReal));
    FftBuffer first (static_cast<std::size_t> (size)), second (first), product (first), work (first);
    std::copy (a.begin(), a.end(), first.begin());
    std::copy (b.begin(), b.end(), second.begin());

    for (auto* signal : { &first, &second })
        fftTransform (setup.get(), signal->data(), signal->data(), work.data(), fftForward);

    fftZconvolveAccumulate (setup.get(), first.data(), second.data(), product.data(), 1.0f / static_cast<float> (size));
    fftTransform (setup.get(), product.data(), product.data(), work.data(), fftBackward);

    alignedbuffer<float> result;
    result.copyFrom (product.data(), length);
    return result;
}

/** No preset can make the mix infinite, which the filters behind it would never forget. */
float limitGain (double gain) { return static_cast<float> (std::clamp (gain, 0.0, 1e6)); }

float normalisationFactor (const alignedbuffer<float>& samples, double sampleRate)
{
    double sum = 0;

    for (float sample : samples)
        sum += static_cast<double> (sample) * sample;

    // The engine adds the factor for the rate itself when the player wants it.
    const double rateFactor = getIrNormalization() ? 1 : sampleRate / 44100;
    const double level = samples.length() > 0 ? std::sqrt (sum / samples.length()) * rateFactor : 0;
    return level > lowestLevel ? static_cast<float> (referenceRms / level) : 1.0f;
}

} // namespace

impulseComponent compositeImpulseEngine::loadComponent (std::unique_ptr<juce::InputStream> recording,
                                                        std::unique_ptr<juce::InputStream> microphone,
                                                        double sampleRate, double distanceInches, double gain)
{
    impulseComponent component;
    double delay = 0;
    const auto samples = readImpulse (std::move (recording), sampleRate, delay);

    if (samples.empty())
        return component;

    const auto microphoneSamples = readImpulse (std::move (microphone), sampleRate, delay);

    if (microphoneSamples.empty())
        component.samples.copyFrom (samples.data(), static_cast<int> (samples.size()));
    else
        component.samples = convolve (samples, microphoneSamples);

    const double offset = distanceInches * centimetresPerInch * sampleRate / soundCentimetresPerSecond;
    component.offset = static_cast<int> (std::floor (std::clamp (offset, 0.0, longestMs * 0.001 * sampleRate) - delay));
    component.gain = limitGain (gain);
    component.normalisation = normalisationFactor (component.samples, sampleRate);
    return component;
}

void compositeImpulseEngine::setComponents (Components newComponents, double newSampleRate, double newLengthLimitMs)
{
    components = std::move (newComponents);
    sampleRate = newSampleRate;
    lengthLimitMs = newLengthLimitMs;

    for (int i = 0; i < numParts; ++i)
        parts[i].gain.jumpTo (components[i].gain);

    install();
}

void compositeImpulseEngine::setComponentGain (Part index, double gain)
{
    constexpr int glideLength = 1024; // samples

    auto& part = parts[index];

    if (!part.isHeard())
        part.engine.reset(); // it holds what was played when it was heard last

    part.gain.glideTo (limitGain (gain), glideLength);
}

void compositeImpulseEngine::setLengthLimit (double milliseconds)
{
    lengthLimitMs = milliseconds;
    install();
}

void compositeImpulseEngine::reset()
{
    for (auto& part : parts)
    {
        part.engine.reset();
        part.gain.jumpTo (part.gain.getTarget());
    }
}

void compositeImpulseEngine::install()
{
    const auto limit = static_cast<int> (std::clamp (lengthLimitMs, 0.0, longestMs) * 0.001 * sampleRate);
    loaded = false;

    for (int i = 0; i < numParts; ++i)
    {
        const auto& component = components[i];
        const int end = component.samples.length() > 0 ? component.offset + component.samples.length() : 0;
        alignedbuffer<float> impulse (std::clamp (end, 0, limit));

        for (int at = std::max (0, component.offset); at < impulse.length(); ++at)
            impulse[at] = component.samples[at - component.offset] * component.normalisation;

        loaded |= parts[i].engine.setImpulse (&impulse, nullptr, sampleRate, true, 1024, false, true);
    }
}
