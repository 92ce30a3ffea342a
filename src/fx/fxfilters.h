#pragma once

#include <array>
#include <cstdint>

struct FxBiquadSettings;
struct FxFirstOrderSettings;

/** A second-order section. It keeps its numbers in double whatever the pedal computes in: a shelf at 22 Hz would hiss
   in float. */
class FxBiquad
{
public:
    enum Kind : std::uint8_t
    {
        lowPass,
        highPass,
        bandPass, ///< 0 dB at its peak
        notch,
        peak,
        lowShelf,
        highShelf,
        allPass, ///< q is its width as a share of the frequency
        firstOrderLowPass,
        firstOrderHighPass,
        matchedLowPass, ///< follows the analog filter up to half the rate
        unity,          ///< passes everything at gain 1
        silence
    };

    /** The memory stays, so this may run while a knob moves. The frequency is held below half the rate. */
    void design (const FxBiquadSettings& settings);

    /** Takes an analog circuit's response: the factors of 1, s and s squared, above and below the line. */
    void designAnalog (double sampleRate, const std::array<double, 3>& above, const std::array<double, 3>& below);

    /** Passes everything from now on, by undoing what it did before. */
    void open()
    {
        b0 = 1;
        b1 = a1;
        b2 = a2;
    }

    /** Takes the numbers between those of two others, at a share of 0 to 1 of the way. */
    void blend (const FxBiquad& from, const FxBiquad& to, double share);

    template <typename T>
    T process (T x)
    {
        // The memory holds parts of the output. It stays right while a knob moves the numbers, so nothing clicks.
        const double y = b0 * double (x) + next;
        next = b1 * double (x) - a1 * y + afterNext;
        afterNext = b2 * double (x) - a2 * y;
        return T (y);
    }

    void reset() { next = afterNext = 0; }

private:
    double a1 = 0, a2 = 0, b0 = 1, b1 = 0, b2 = 0;
    double next = 0, afterNext = 0;
};

struct FxBiquadSettings
{
    double sampleRate = 44100;
    FxBiquad::Kind kind = FxBiquad::lowPass;
    double hz = 3500;
    double gain = 1; ///< linear, of peaks at their frequency and of shelves
    double q = 0.70710678;
    double outputGain = 1; ///< of all that comes out; may be negative
};

/** Equal second-order sections in a row, for steeper slopes. */
template <int Sections>
class FxBiquadChain
{
public:
    void design (const FxBiquadSettings& settings)
    {
        for (auto& section : sections)
            section.design (settings);
    }

    template <typename T>
    T process (T x)
    {
        for (auto& section : sections)
            x = section.process (x);
        return x;
    }

    void reset()
    {
        for (auto& section : sections)
            section.reset();
    }

private:
    FxBiquad sections[Sections];
};

/** A first-order section, in double like FxBiquad. */
class FxFirstOrderFilter
{
public:
    enum Kind : std::uint8_t
    {
        lowPass,
        highPass,
        lowShelf,  ///< shelfGain at 0 Hz, 1 at half the rate
        highShelf, ///< 1 at 0 Hz, shelfGain at half the rate
        tanLowPass,
        matchedLowPass,
        inverseLowPass,
        inverseLowShelf,
        unity,
        silence
    };

    /** The memory stays. */
    void design (const FxFirstOrderSettings& settings);

    template <typename T>
    T process (T x)
    {
        const double y = b0 * double (x) + next;
        next = b1 * double (x) - a1 * y;
        return T (y);
    }

    void reset() { next = 0; }

    /** As if the same voltage had come in for a long time. */
    void settle (double x) { next = b1 * x - a1 * x * (b0 + b1) / (1 + a1); }

    double a1 = 0, b0 = 1, b1 = 0; ///< some pedals use the numbers for feedback loops of their own

private:
    double next = 0;
};

struct FxFirstOrderSettings
{
    double sampleRate = 44100;
    FxFirstOrderFilter::Kind kind = FxFirstOrderFilter::lowPass;
    double hz = 1000;
    double outputGain = 1;
    double shelfGain = 1; ///< linear
};

/** The low-pass of a resistor and a capacitor: y = b0 x - a1 y. */
class FxOnePoleLowpass
{
public:
    void design (double sampleRate, double hz, double gain = 1);

    template <typename T>
    T process (T x)
    {
        return T (y = b0 * double (x) - a1 * y);
    }

    void reset() { y = 0; }
    double get() const { return y; }

    double b0 = 1, a1 = 0;

private:
    double y = 0;
};

/** The share of the way that a smoother of this cutoff goes in a sample; at most all of it. */
double getSmootherCoefficient (double sampleRate, double hz);
