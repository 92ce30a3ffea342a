#pragma once

#include <juce_core/juce_core.h>

#include <complex>
#include <vector>

/** How loud something sounds at every frequency, in steps of a 48th of an octave from the lowest one on. */
class Response
{
public:
    static constexpr double lowest = 10;
    static constexpr int steps = 540; // up to 24 kHz
    static double frequencyOf (int step) { return lowest * std::exp2 (step / 48.0); }

    std::vector<std::complex<double>> values = std::vector<std::complex<double>> (steps);

    double findGain (double frequency) const;
};

/** How a microphone hears: filters as "high 70 0.7, peak 4000 0.8 5.5, low 12000 0.7", with Hz, Q and dB. */
std::complex<double> filterAt (const juce::String& filters, double frequency);

/** The shortest impulse with this response: it begins at once and dies away as soon as it can. */
std::vector<float> makeImpulse (const std::function<double (double frequency)>& findGain, int length);

inline constexpr int impulseRate = 48000;

/** Returns false when the file can't be written. */
bool writeImpulse (const juce::File& file, const std::vector<float>& impulse);
