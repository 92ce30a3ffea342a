#include "engine/matching/matchingfilter.h"

#include "common/decibels.h"
#include "common/numbers.h"
#include "dsp/fftreal.h"
#include "engine/matching/actsettings.h"
#include "engine/matching/spectrumtools.h"
#include <cmath>
#include <numbers>

namespace
{
/** Impulses are kept at half the level of their curve, and for a gain of 44100 Hz / sample rate when they play. The
    other half is made up for when they are installed. */
double getImpulseScale (double sampleRate) { return sampleRate / 88200.0; }

constexpr int longestImpulse = 65536;

alignedbuffer<float> unpack (const juce::MemoryBlock& stored)
{
    alignedbuffer<float> samples ((int) std::min (stored.getSize() / sizeof (float), (size_t) longestImpulse));
    juce::MemoryInputStream in (stored, false);
    for (auto& x : samples)
        if (x = in.readFloat(); !std::isfinite (x))
            x = 0.0f;
    return samples;
}

/** The part of a minimum-phase impulse that can be heard, faded out at its end. Where the treble is lifted, it makes
    the peak, and the bass comes long after it and far below. */
alignedbuffer<float> trim (const alignedbuffer<double>& response)
{
    const double threshold = response.findPeak() * decibels::toGain (-100.0);
    int first = 0, last = response.length() - 1;
    while (first < last && std::abs (response[first]) <= threshold)
        ++first;
    while (last > first && std::abs (response[last]) <= threshold)
        --last;

    alignedbuffer<float> impulse (last - first + 1);
    const int length = impulse.length(), fade = std::max (1, length / 4);
    for (int i = 0; i < length; ++i)
    {
        const double t = std::max (0, i - (length - fade)) / (double) fade;
        impulse[i] = (float) (response[first + i] * (0.5 + 0.5 * std::cos (std::numbers::pi * t)));
    }
    return impulse;
}

/** The gain at every frequency. */
alignedbuffer<double> findCurve (const alignedbuffer<float>& impulse, double sampleRate)
{
    if (impulse.length() == 0)
        return {};
    const int size = std::max (256, nextPowerOfTwo (2 * impulse.length()));
    alignedbuffer<double> signal (size), transform (size), gains (size / 2);
    std::copy (impulse.begin(), impulse.end(), signal.begin());
    ffft::FFTReal<double> (size).doFft (transform.data(), signal.data());
    for (int i = 0; i < gains.length(); ++i)
        gains[i] = std::hypot (transform[i], i > 0 ? transform[size / 2 + i] : 0.0) / getImpulseScale (sampleRate);
    return gains;
}
} // namespace

matchingfilter::matchingfilter (const frequencyprofile& recorded, const frequencyprofile& target, double share,
                                double smoothing, const juce::String& name, bool isFullLevel)
    : settingsName (name), targetPath (target.getPath()), settings (loadSettings (name)),
      sampleRate (target.getSampleRate()), originalRate (sampleRate), amount (share),
      fullLevel (isFullLevel && !settings.normalizeImpulse)
{
    if (recorded.isComplete() && target.isComplete())
    {
        computeCurve (recorded, target, smoothing);
        computeMinimumPhaseImpulse();
        if (settings.normalizeImpulse)
            impulse.normaliseToPeak (1.0f);
    }
    else
    {
        curve.allocate (target.getFftSize() / 2);
        curve.fill (1.0);
        impulse.allocate (1);
        impulse[0] = fullLevel ? (float) getImpulseScale (sampleRate) : 1.0f;
    }
    original = impulse;
    if (amount < 1.0)
        shape();
    installImpulse();
}

matchingfilter::matchingfilter (double rate, const juce::MemoryBlock& storedImpulse, double share, bool isFullLevel,
                                const juce::String& path, const juce::String& name)
    : settingsName (name), targetPath (path), settings (loadSettings (name)), sampleRate (rate), originalRate (rate),
      amount (share), fullLevel (isFullLevel), impulse (unpack (storedImpulse)), original (impulse)
{
    shape();
    installImpulse();
}

matchingfilter::matchingfilter (const matchingfilter& source, double newSampleRate, double newAmount)
    : settingsName (source.settingsName), targetPath (source.targetPath), settings (source.settings),
      sampleRate (newSampleRate), originalRate (source.originalRate), amount (newAmount), fullLevel (source.fullLevel),
      impulse (source.original), original (source.original)
{
    shape();
    installImpulse();
}

std::shared_ptr<matchingfilter> matchingfilter::withSampleRate (double newSampleRate) const
{
    return std::shared_ptr<matchingfilter> (new matchingfilter (*this, newSampleRate, amount));
}

std::shared_ptr<matchingfilter> matchingfilter::withAmount (double newAmount) const
{
    return std::shared_ptr<matchingfilter> (new matchingfilter (*this, sampleRate, newAmount));
}

/** Makes what plays from the whole correction. What the ear hears of an impulse is its spectrum, and that is the same
    at every rate: resampled itself, it would fold or lose the treble. */
void matchingfilter::shape()
{
    curve = findCurve (original, originalRate);
    if (curve.length() == 0 || (amount == 1.0 && sampleRate == originalRate))
        return;

    if (amount < 1.0)
        for (auto& gain : curve)
            gain = 1.0 - amount + amount * gain;
    const int newSize =
        nextPowerOfTwo ((int) std::min (2 * curve.length() * sampleRate / originalRate, 2.0 * longestImpulse));
    curve = spectrumtools::resample (curve, originalRate, std::max (newSize, 256) / 2, sampleRate);
    if (amount < 1.0)
        normaliseLoudness();
    computeMinimumPhaseImpulse();
}

juce::MemoryBlock matchingfilter::getStoredImpulse() const
{
    juce::MemoryOutputStream out;
    for (const float x : original)
        out.writeFloat (x);
    return out.getMemoryBlock();
}

matchingfilter::Settings matchingfilter::loadSettings (const juce::String& name)
{
    Settings s;
    if (const auto entry = readActSettings (name))
    {
        s.normalizeImpulse = entry->getBoolAttribute ("m_bNormalizeIR", s.normalizeImpulse);
        s.perceptualNormalization = entry->getBoolAttribute ("m_bPerceptualNormalization", s.perceptualNormalization);
        s.lowerClipHz = entry->getIntAttribute ("m_iLowerPowerClipHz", s.lowerClipHz);
        s.upperClipHz = entry->getIntAttribute ("m_iUpperPowerClipHz", s.upperClipHz);
        s.extremeDamping = entry->hasAttribute ("m_fExtremePowerDampingThresholdDb");
        s.extremeDampingDb = entry->getDoubleAttribute ("m_fExtremePowerDampingThresholdDb", s.extremeDampingDb);
        s.playerChunkSize =
            (int) juce::jlimit (1.0, 65536.0, entry->getDoubleAttribute ("m_iPlayerFFTChunkSize", s.playerChunkSize));
    }
    return s;
}

int matchingfilter::findBin (double hz) const
{
    return std::min (spectrumtools::findBin (hz, 2 * curve.length(), sampleRate), curve.length() - 1);
}

void matchingfilter::computeCurve (const frequencyprofile& recorded, const frequencyprofile& target, double smoothing)
{
    const auto from = recorded.getSpectrum();
    curve = target.getSpectrum();
    for (int i = 0; i < curve.length(); ++i)
        curve[i] = from[i] > 0.0 ? curve[i] / from[i] : 1.0;

    dampExtremes();
    clipEnds();
    if (smoothing > 0.01)
    {
        constexpr double hzAtDc = 7.3; // the same range at every rate
        const double halfWidth = smoothing * hzAtDc * 2 * curve.length() / sampleRate;
        spectrumtools::smooth (curve, halfWidth, findBin (100.0), 20.0, findBin (5000.0), 50.0);
    }

    curve.normaliseToPeak (1.0);
    normaliseLoudness();
    for (auto& gain : curve)
        gain = std::max (gain, spectrumtools::floorGain);
}

/** The instrument stays as loud as it is without the correction. */
void matchingfilter::normaliseLoudness()
{
    if (!settings.perceptualNormalization)
        return;
    const double gain = decibels::toGain (-spectrumtools::findLoudnessDb (curve, sampleRate));
    for (auto& value : curve)
        value *= gain;
}

/** Bends over what stands out far above the level of the low end. */
void matchingfilter::dampExtremes()
{
    if (!settings.extremeDamping)
        return;

    const int end = findBin (1000.0);
    double sum = 0.0, weights = 0.0;
    for (int i = 1; i < end; ++i)
    {
        const double weight = std::pow (0.1, (i - 1.0) / (end - 1.0));
        sum += weight * curve[i];
        weights += weight;
    }
    if (weights <= 0.0)
        return;

    const double limit = decibels::toGain (settings.extremeDampingDb) * sum / weights;
    for (auto& gain : curve)
        if (gain > limit)
            gain = limit + 100.0 * std::log ((gain - limit) * 0.01 + 1.0);
}

/** Below the lower and above the upper frequency, nothing may be louder than the loudest within a factor of three. */
void matchingfilter::clipEnds()
{
    const auto clip = [this] (int start, int end, double limit)
    {
        for (int i = start; i < end; ++i)
            curve[i] = std::clamp (curve[i], 0.0, std::max (limit, 0.0));
    };

    if (const int hz = settings.lowerClipHz; hz > 0)
        clip (0, findBin (hz), curve.findMax (findBin (hz), findBin (3.0 * hz)));
    if (const int hz = settings.upperClipHz; hz > 0)
        clip (findBin (hz), curve.length(), curve.findMax (findBin (hz / 3), findBin (hz)));
}

/** Of all impulses with this curve, the one that rings least and starts at once. Its phase is the Hilbert transform of
    the logarithm of the curve, which the real cepstrum gives when its second half changes sign. */
void matchingfilter::computeMinimumPhaseImpulse()
{
    const int bins = curve.length(), size = 2 * bins;
    ffft::FFTReal<double> fft (size);
    alignedbuffer<double> spectrum (size), signal (size);

    // The last value stands for half the sample rate too.
    for (int i = 0; i < bins; ++i)
        spectrum[i] = std::log (std::max (curve[i], spectrumtools::floorGain));
    spectrum[bins] = spectrum[bins - 1];
    fft.doIfft (spectrum.data(), signal.data());

    signal[0] = signal[bins] = 0.0;
    for (int i = 1; i < bins; ++i)
    {
        signal[i] /= size;
        signal[bins + i] /= -size;
    }
    fft.doFft (spectrum.data(), signal.data());

    for (int i = 1; i < bins; ++i)
    {
        const double phase = spectrum[bins + i];
        spectrum[i] = curve[i] * std::cos (phase);
        spectrum[bins + i] = curve[i] * std::sin (phase);
    }
    spectrum[0] = curve[0];
    spectrum[bins] = curve[bins - 1];
    fft.doIfft (spectrum.data(), signal.data());

    alignedbuffer<double> response (bins);
    for (int i = 0; i < bins; ++i)
        response[i] = signal[i] * getImpulseScale (sampleRate) / size;
    impulse = trim (response);
}

void matchingfilter::installImpulse()
{
    convolution.maxHeadLength = nextPowerOfTwo (settings.playerChunkSize);
    auto played = impulse;
    if (fullLevel)
        for (auto& x : played)
            x *= 2.0f;
    convolution.setImpulse (&played, nullptr, sampleRate, true, settings.playerChunkSize, false, true);
}
