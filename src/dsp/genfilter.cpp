/*
 * Turns the settings of a genfilter into coefficients for a first-order and a second-order
 * section. The setters go through updateCoefficients(), which finds the code of the type and lets
 * both design functions write to target. processSample() and onePoleStep() use target at once,
 * while the gliding functions use current, which follows only after startGlide().
 */
#include "dsp/genfilter.h"

#include "common/decibels.h"
#include "dsp/textbookfilters.h"

#include <cmath>
#include <numbers>

namespace
{
// The result views a literal of the static table, so it stays valid; an unknown type gives an
// empty code.
std::string_view findCode (const juce::String& type)
{
    for (const auto& known : genfilterTypes())
        if (type.equalsIgnoreCase (known.displayName) || type.equalsIgnoreCase (known.code))
            return known.code;
    return {};
}
} // namespace

const std::array<GenfilterType, 13>& genfilterTypes()
{
    static constexpr std::array<GenfilterType, 13> types{ {
        { "eq", "Equalizer" },
        { "ls", "Low Shelf" },
        { "hs", "High Shelf" },
        { "lp", "Low Pass" },
        { "hp", "High Pass" },
        { "n", "Notch" },
        { "bp", "Band Pass" },
        { "none", "None" },
        { "lsm", "Low Shelf v2" },
        { "hsm", "High Shelf v2" },
        { "lpm", "Low Pass v2" },
        { "hpm", "High Pass v2" },
        { "hsm3", "High Shelf v3" },
    } };
    return types;
}

template <typename T>
void genfilter<T>::updateCoefficients()
{
    // Written so that NaN is turned away as well as the initial -1.
    if (!(sampleRate > 0.0))
        return;

    auto code = findCode (type);
    if (code == "hsm3")
        code = "hsm"; // the third version never had a design of its own

    const double outputGain = outputGainDb < -998.0 ? 0.0 : decibels::toGain (outputGainDb);
    designFirstOrder (code, outputGain);
    designSecondOrder (code, outputGain);
}

template <typename T>
void genfilter<T>::designFirstOrder (std::string_view code, double outputGain)
{
    const double hz = withinLimits (frequency, 0.1, 1e6);
    const double gain = std::exp (withinLimits (gainDb, -200.0, 200.0) / decibels::perNeper);

    // Types without a first-order form, such as "eq" or "n", keep these values, which pass the
    // signal as it is, without outputGain.
    target.p = 0;
    target.c0 = 1;
    target.c1 = 0;

    // topGain is the gain at 0 Hz, where (c0 + c1) / (1 - p) comes to topGain * outputGain. Far
    // above both corners the factor is about topGain * poleHz / zeroHz instead, as long as the
    // corners lie well below the sample rate.
    const auto shelf = [&] (double zeroHz, double poleHz, double topGain)
    {
        constexpr double twoPi = 6.283f;
        const double z = std::exp (-twoPi * zeroHz / sampleRate), p = std::exp (-twoPi * poleHz / sampleRate);
        target.p = p;
        target.c0 = topGain * outputGain * (1.0 - p) / (1.0 - z);
        target.c1 = -target.c0 * z;
    };
    const double root = std::sqrt (gain);

    // Boost and cut each keep one corner at hz. A gain of 2 at 100 Hz puts the pole at 100 and the
    // zero at 200, so lows get 2 and highs about 2 * 100 / 200 = 1. "lsm" spreads both corners
    // around hz.
    if (code == "ls" && gainDb >= 0.0)
        shelf (hz * gain, hz, gain);
    else if (code == "ls")
        shelf (hz, hz / gain, gain);
    else if (code == "lsm")
        shelf (hz * root, hz / root, gain);
    else if (code == "hs" && gainDb >= 0.0)
        shelf (hz / gain, hz, 1.0);
    else if (code == "hs")
        shelf (hz, hz * gain, 1.0);
    else if (code == "hsm")
        shelf (hz / root, hz * root, 1.0);
    else if (code.starts_with ("lp") || code.starts_with ("hp"))
    {
        const double p = std::exp (-2.0 * std::numbers::pi * hz / sampleRate);
        const bool low = code.starts_with ("lp");
        target.p = p;
        // c1 is tied to c0 so that the low-pass reaches outputGain at 0 Hz, as 1.12 * c0 / (1 -
        // p), and the high-pass at half the sample rate, as 2 * c0 / (1 + p).
        target.c0 = low ? (1.0 - p) * outputGain / 1.12 : (1.0 + p) * outputGain * 0.5;
        target.c1 = low ? 0.12 * target.c0 : -target.c0;
    }
}

template <typename T>
void genfilter<T>::designSecondOrder (std::string_view code, double outputGain)
{
    if (code == "none")
    {
        target.b0 = 1;
        target.b1 = target.b2 = target.a1 = target.a2 = 0;
        return;
    }

    // From half the sample rate up the section would be unstable.
    const double hz = withinLimits (frequency, 0.1, 1e6);
    const double w0 = 2.0 * std::numbers::pi * (hz < sampleRate * 0.5 ? hz / sampleRate : 0.49);
    const double c = std::cos (w0), s = std::sin (w0);

    const double limitedQ = withinLimits (q, 0.01, 100.0);
    const double alpha = s * 0.5 / limitedQ;
    // Holds half of the decibels: 12 dB gives 1.995, whose square is the full gain of 3.98.
    const double A = std::sqrt (std::pow (10.0, withinLimits (gainDb, -64.0, 64.0) * 0.05));

    // A shelf that is steep for its gain has no damping left in the slope form; it keeps that of the highest Q.
    const double slope = q == 0.0 ? limitedQ : q;
    const double slopeTerm = (A * A + 1.0) / slope - (A - 1.0) * (A - 1.0);
    // The floor keeps the root real: A = 2 with a slope of 10 gives 5 / 10 - 1 = -0.5, and 0.0002
    // is used instead.
    const double slopeForm = s * std::sqrt (std::max (1e-4 * A, slopeTerm));

    textbook::Section section;
    if (code == "eq")
        section = textbook::peak (c, alpha * A, alpha / A);
    else if (code == "ls")
        section = textbook::lowShelf (A, c, 2.0 * std::sqrt (A) * alpha);
    else if (code == "lsm")
        section = textbook::lowShelf (A, c, slopeForm);
    else if (code == "hs" || code == "hsm")
        section = textbook::highShelf (A, c, slopeForm);
    else if (code.starts_with ("lp"))
        section = textbook::lowPass (c, alpha);
    else if (code.starts_with ("hp"))
        section = textbook::highPass (c, alpha);
    else if (code == "n")
        section = textbook::notch (c, alpha);
    else if (code == "bp")
        section = textbook::bandPass (c, alpha);
    else
        return; // an unknown type keeps the last design

    // Dividing by a[0] lets the step do without it. outputGain scales only the b side, so it can't
    // move the poles.
    const auto& [b, a] = section;
    target.b0 = outputGain * b[0] / a[0];
    target.b1 = outputGain * b[1] / a[0];
    target.b2 = outputGain * b[2] / a[0];
    target.a1 = a[1] / a[0];
    target.a2 = a[2] / a[0];
}

template <typename T>
void genfilter<T>::set (const juce::String& newType, double rate, double hz, double dB, double newQ)
{
    sampleRate = rate;
    frequency = hz;
    q = newQ;
    gainDb = dB;
    // Back to 0 dB each time: an owner that wants output gain sets it after the setter and calls
    // updateCoefficients() again.
    outputGainDb = 0.0;
    type = newType;
    updateCoefficients();
}

template <typename T>
void genfilter<T>::applySpec (double rate, const juce::String& specification, double gainScale)
{
    const auto textAfter = [&] (const char* key)
    {
        const int start = specification.indexOfIgnoreCase (key);
        return start < 0 ? juce::String() : specification.substring (start + (int) std::strlen (key));
    };
    const auto numberAfter = [&] (const char* key, double absent)
    {
        const auto text = textAfter (key);
        return text.isEmpty() ? absent : text.getDoubleValue();
    };

    // With a gainScale of 0.5, "t=eq f=2000 db=6" becomes an "eq" at 2000 Hz with 3 dB and a q of
    // 0.5.
    set (textAfter ("t=").upToFirstOccurrenceOf (" ", false, false), rate, numberAfter ("f=", 1000.0),
         numberAfter ("db=", 0.0) * gainScale, numberAfter ("q=", 0.5));
}

template <typename T>
void genfilter<T>::setType (const juce::String& newType)
{
    // Texts are compared, not codes: going from "lp" to "Low Pass" clears the history too.
    if (newType != type)
        clearHistory();
    type = newType;
    updateCoefficients();
}

template <typename T>
void genfilter<T>::prepare (double rate, T outputHistory, T inputHistory)
{
    sampleRate = rate;
    updateCoefficients();
    history.fill ({ inputHistory, inputHistory, outputHistory, outputHistory });
}

template <typename T>
void genfilter<T>::startGlide (double milliseconds)
{
    if (milliseconds > 0.0 && sampleRate > 0.0)
    {
        // At least one step, as the increments are divided by it; 10 ms at 48000 Hz make 480.
        glideSteps = std::max (1, (int) (std::min (milliseconds, 10000.0) * 0.001 * sampleRate));
        for (const auto value : allCoefficients)
            increment.*value = (target.*value - current.*value) / glideSteps;
    }
    else
    {
        glideSteps = 0;
        current = target;
    }
}

template class genfilter<float>;
template class genfilter<double>;
