/*
 * Turns gains over frequency into short impulses and writes them as WAV files. makeImpulse() asks
 * for gains at evenly spaced frequencies and gives them a phase of its own; writeImpulse() scales
 * the outcome to its loudest sample. So neither the phase of a Response nor the loudness of one
 * file against another survives.
 */
#include "cabinets/impulse.h"

#include <unsupported/Eigen/FFT>

double Response::findGain (double frequency) const
{
    // Stopping just below the last step keeps step + 1 inside the values. 1000 Hz lies at 48 *
    // log2 (100) = 318.9, and the powers blend evenly in decibels: halfway between 1 and 4 is 2.
    const double place = std::clamp (48 * std::log2 (std::max (frequency, lowest) / lowest), 0.0, steps - 1.001);
    const auto step = (size_t) place;
    const double part = place - std::floor (place);
    return std::pow (std::abs (values[step]), 1 - part) * std::pow (std::abs (values[step + 1]), part);
}

std::complex<double> filterAt (const juce::String& filters, double frequency)
{
    std::complex<double> whole = 1;
    for (const auto& filter : juce::StringArray::fromTokens (filters, ",", ""))
    {
        const auto words = juce::StringArray::fromTokens (filter.trim(), " ", "");
        const auto kind = words[0];
        const double q = words[2].getDoubleValue(), gain = std::pow (10, words[3].getDoubleValue() / 20);
        const std::complex<double> s (0, frequency / words[1].getDoubleValue());
        const auto resonance = s * s + s / q + 1.0;
        // Other kinds, such as low, have 1 on top. At the filter's own frequency s * s + 1 is 0,
        // so high and low have a gain of q there, and a peak its own.
        whole *= (kind == "high" ? s * s : kind == "peak" ? s * s + s / q * gain + 1.0 : 1.0) / resonance;
    }
    return whole;
}

std::vector<float> makeImpulse (const std::function<double (double frequency)>& findGain, int length)
{
    // The logarithm of a response that begins at once lies on one side of time only.
    constexpr int points = 32768;
    std::vector<std::complex<double>> spectrum (points);
    std::vector<double> gains (points / 2 + 1);
    for (int i = 0; i <= points / 2; ++i)
        gains[(size_t) i] = findGain (std::max (i, 1) * (double) impulseRate / points);
    // Keeps a gain of 0 out of the logarithm, 120 dB below the loudest.
    const double softest = 1e-6 * *std::max_element (gains.begin(), gains.end());
    for (int i = 0; i < points; ++i)
        spectrum[(size_t) i] = std::log (std::max (gains[(size_t) std::min (i, points - i)], softest));

    Eigen::FFT<double> fft;
    std::vector<std::complex<double>> time;
    fft.inv (time, spectrum);
    // Folds negative times onto positive ones; 0 and points / 2 are their own mirror images and
    // stay.
    for (size_t i = 1; i < points / 2; ++i)
    {
        time[i] *= 2;
        time[points - i] = 0;
    }
    fft.fwd (spectrum, time);
    for (auto& value : spectrum)
        value = std::exp (value);
    fft.inv (time, spectrum);

    std::vector<float> impulse ((size_t) length);
    // Of 2048 samples, the last 512 fade out.
    const int fade = length / 4;
    for (int i = 0; i < length; ++i)
    {
        const double left = std::min (1.0, (double) (length - i) / fade);
        impulse[(size_t) i] = (float) (time[(size_t) i].real() * (0.5 - 0.5 * std::cos (M_PI * left)));
    }
    return impulse;
}

bool writeImpulse (const juce::File& file, const std::vector<float>& impulse)
{
    float loudest = 0;
    for (const float sample : impulse)
        loudest = std::max (loudest, std::abs (sample));

    constexpr int bytes = 3, headLength = 44;
    const int length = bytes * (int) impulse.size();
    juce::MemoryOutputStream wav;
    wav << "RIFF";
    wav.writeInt (headLength - 8 + length);
    wav << "WAVEfmt ";
    wav.writeInt (16);
    wav.writeShort (1); // whole numbers
    wav.writeShort (1); // one channel
    wav.writeInt (impulseRate);
    wav.writeInt (bytes * impulseRate);
    wav.writeShort (bytes);
    wav.writeShort (8 * bytes);
    wav << "data";
    wav.writeInt (length);
    for (const float sample : impulse)
    {
        const auto value = juce::roundToInt (0.9f * sample / loudest * 0x7fffff);
        wav.write (&value, bytes);
    }
    return file.replaceWithData (wav.getData(), wav.getDataSize());
}
