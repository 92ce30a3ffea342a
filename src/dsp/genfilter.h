#pragma once

#include "common/numbers.h"

#include <array>
#include <string_view>

struct GenfilterType
{
    const char *code, *displayName;
};

/** All filter types, in the order of the menus. */
const std::array<GenfilterType, 13>& genfilterTypes();

/** The general-purpose filter of the system: one design and the history of two channels. The same settings give a
    second-order section and a first-order one; an owner runs one of them.

    Change the settings, then call updateCoefficients(), or use one of the setters, which do both. */
template <typename T>
class genfilter
{
public:
    double sampleRate = -1.0;    ///< Hz. Nothing is designed until it is known.
    double frequency = 1000.0;   ///< Hz
    double q = 0.7f;             ///< quality factor, or the slope of the shelves "lsm", "hs" and "hsm"
    double gainDb = 0.0;         ///< gain of the shelf or peak
    double outputGainDb = 0.0;   ///< gain of the whole section
    juce::String type{ "none" }; ///< code ("lp") or display name ("Low Pass"), in any case

    /** Designs both sections from the settings. The history stays. */
    void updateCoefficients();

    void setLowPass (double rate, double hz, double newQ) { set ("lp", rate, hz, 0.0, newQ); }
    void setHighPass (double rate, double hz, double newQ) { set ("hp", rate, hz, 0.0, newQ); }
    void setLowShelf (double rate, double hz, double dB, double newQ) { set ("ls", rate, hz, dB, newQ); }
    void setLowShelfV2 (double rate, double hz, double dB, double newQ) { set ("lsm", rate, hz, dB, newQ); }
    void setHighShelf (double rate, double hz, double dB, double newQ) { set ("hs", rate, hz, dB, newQ); }
    void setPeak (double rate, double hz, double dB, double newQ) { set ("eq", rate, hz, dB, newQ); }

    /** Takes "t=eq f=1000 q=0.5 db=6", in any order, with the gain scaled. What is missing is 1000 Hz, 0.5 and 0 dB. */
    void applySpec (double rate, const juce::String& specification, double gainScale);

    /** Passes the signal unchanged. */
    void resetToNone() { set ("none", 44100.0, 1000.0, 0.0, 0.5); }

    /** Changes the type; a new text clears the history. */
    void setType (const juce::String& newType);

    /** Designs for a sample rate and starts both channels in the steady state of a constant signal. */
    void prepare (double rate, T outputHistory = 0, T inputHistory = 0);

    void clearHistory() { history = {}; }

    /** Starts one channel in the steady state of a constant signal, which passes the filter at unity gain. */
    void settle (T level, int channel) { history[(size_t) channel] = { level, level, level, level }; }

    /** One sample through the second-order section. */
    T processSample (T x, int channel) { return secondOrderStep (target, x, channel); }

    /** One sample through the first-order section. */
    T onePoleStep (T x, int channel) { return firstOrderStep (target, x, channel); }

    /** Lets processFirstOrder() and processSecondOrder() glide from the coefficients they use to those of the last
        design. 0 ms jumps. */
    void startGlide (double milliseconds);

    /** One sample through the first-order section that glides. It is silent until the first startGlide(), and a glide
        advances with every call, whatever the channel. */
    T processFirstOrder (T x, int channel)
    {
        const T y = firstOrderStep (current, x, channel);
        if (glideSteps > 0)
            advanceGlide();
        return y;
    }

    /** The same for the second-order section. */
    T processSecondOrder (T x, int channel)
    {
        const T y = secondOrderStep (current, x, channel);
        if (glideSteps > 0)
            advanceGlide();
        return y;
    }

    // Coefficients and history are in double precision, whatever the signal is. What a slow filter remembers as a float
    // stands still before it is silent. With coefficients that are rounded to floats a constant doesn't pass at unity
    // gain: one that comes round again, like the voltage of a power supply, creeps away.

    /** The first-order section is y = c0 x + c1 x1 + p y1. */
    struct FirstOrder
    {
        double p = 0, c0 = 0, c1 = 0;
    };

    struct Coefficients : FirstOrder
    {
        double b0 = 0, b1 = 0, b2 = 0, a1 = 0, a2 = 0;
    };

    const Coefficients& coefficients() const { return target; }

private:
    static constexpr std::array<double Coefficients::*, 8> allCoefficients{
        &Coefficients::p,  &Coefficients::c0, &Coefficients::c1, &Coefficients::b0,
        &Coefficients::b1, &Coefficients::b2, &Coefficients::a1, &Coefficients::a2,
    };

    struct History
    {
        double x1 = 0, x2 = 0, y1 = 0, y2 = 0;
    };

    // What comes from the past is added up first: whoever waits for the result waits for little behind x.

    T firstOrderStep (const FirstOrder& c, T x, int channel)
    {
        auto& h = history[(size_t) channel];
        h.y1 = withoutDenormals (c.c0 * x + (c.c1 * h.x1 + c.p * h.y1));
        h.x1 = x;
        return T (h.y1);
    }

    T secondOrderStep (const Coefficients& c, T x, int channel)
    {
        auto& h = history[(size_t) channel];
        const double y = withoutDenormals (c.b0 * x + ((c.b1 * h.x1 + c.b2 * h.x2) - (c.a1 * h.y1 + c.a2 * h.y2)));
        h.x2 = h.x1;
        h.x1 = x;
        h.y2 = h.y1;
        h.y1 = y;
        return T (y);
    }

    void advanceGlide()
    {
        for (const auto value : allCoefficients)
            current.*value += increment.*value;
        if (--glideSteps == 0)
            current = target;
    }

    void set (const juce::String& newType, double rate, double hz, double dB, double newQ);
    void designFirstOrder (std::string_view code, double outputGain);
    void designSecondOrder (std::string_view code, double outputGain);

    Coefficients target;
    std::array<History, 2> history;
    Coefficients current, increment; ///< of a glide
    int glideSteps = 0;
};

extern template class genfilter<float>;
extern template class genfilter<double>;
