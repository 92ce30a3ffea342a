#include "dsp/breakpoints.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxfilters.h"
#include "fx/fxhold.h"

static constexpr Breakpoint detectorHz[] = { { 0, 19 }, { 0.4, 60 }, { 1, 230 } };
static constexpr Breakpoint detectorGain[] = { { 0, 1.4621771744567182 },
                                               { 0.4, 6.531305526474725 },
                                               { 1, 28.84031503126606 } };

static constexpr double pi = 3.141592653589793;

/** A band-pass between two frequencies, which can stand anywhere between two others. */
struct Band
{
    double first = 0, second = 0, gain = 0;

    static Band between (double lowestHz, double highestHz, double sampleRate, double level)
    {
        const auto place = [sampleRate] (double hz) { return std::tan (pi * std::min (hz / sampleRate, 0.499)); };
        const double width = place (highestHz) - place (lowestHz), centre = place (highestHz) * place (lowestHz);
        const double scale = 1 / (1 + width + centre);
        return { 2 * (1 - centre) * scale, -(1 - width + centre) * scale, width * scale * level };
    }

    static Band blend (const Band& from, const Band& to, double share)
    {
        const auto mix = [share] (double a, double b) { return (1 - share) * a + share * b; };
        return { mix (from.first, to.first), mix (from.second, to.second), mix (from.gain, to.gain) };
    }
};

/** A funky filter: a band that jumps from the bass to the treble when you dig in, and falls back. */
template <typename T>
class SESP_DOD_EnvFilter final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        for (auto* filter : { &firstBassCut, &secondBassCut, &midCut })
            filter->reset();
        detector.reset();
        tiltedDetector.reset();
        envelope = last = beforeLast = 0;
        high = highAim;
    }

private:
    void prepare() override
    {
        const double rate = this->getSampleRate();
        rise = T (1 - std::exp (-2 * pi * 1 / rate));
        fall = T (1 - std::exp (-2 * pi * 7 / rate));
        firstBassCut.design ({ rate, FxBiquad::highPass, 108, 1, 1, 1.24 });
        secondBassCut.design ({ rate, FxBiquad::highPass, 108, 1, 1 });
        detector.design ({ rate, FxFirstOrderFilter::highPass, 600 });
        wideHigh = Band::between (3602.3254, 13602.3252, rate, 0.3318);
        narrowHigh = Band::between (3669.64889, 6019.64898, rate, 0.3318);
        wideLow = Band::between (16.7180700, 121.126429, rate, 0.6018);
        narrowLow = Band::between (30.4664833, 66.4664833, rate, 0.6018);
    }

    void design() override
    {
        const double rate = this->getSampleRate(), r = range.get(), x = 0.375 * (1 + r) * sensitivity.get();
        highAim = Band::blend (wideHigh, narrowHigh, r);
        if (this->isStarting())
            high = highAim;
        low = Band::blend (wideLow, narrowLow, r);
        midCut.design ({ rate, FxBiquad::peak, 1027, 1 - 0.6945 * r, 1.1 });
        output = T (4 + 10.692 * r);
        tiltedDetector.design ({ rate, FxFirstOrderFilter::highPass, interpolateBreakpoints (detectorHz, x),
                                 16 * interpolateBreakpoints (detectorGain, x) });
    }

    T process (T x) override
    {
        x = secondBassCut.process (firstBassCut.process (x));

        // Only one half of the wave is heard, and only what is loud enough.
        const T heard = std::min (tiltedDetector.process (detector.process (x)), T (5));
        const T size = std::max (heard - T (0.3), T (0)) / T (0.7);
        envelope += (size > envelope ? rise : fall) * (size - envelope);

        high = Band::blend (high, highAim, 0.002);
        const double s = std::min ((double) envelope, 1.0);
        const auto band = Band::blend (low, high, s * (2.2 - 1.2 * s));
        const double now = (double) x + band.first * last + band.second * beforeLast;
        const T y = T (band.gain * (now - beforeLast));
        beforeLast = last;
        last = now;
        return output * midCut.process (y);
    }

    FxSetting<T> range{ *this, "fRange", 0.5, fxGlide, holdKnob }, sensitivity{ *this, "fSensitivity", 0.5 };

    FxBiquad firstBassCut, secondBassCut, midCut;
    FxFirstOrderFilter detector, tiltedDetector;
    Band wideHigh, narrowHigh, wideLow, narrowLow; ///< what the range knob goes between
    Band low, high, highAim;
    T rise = 0, fall = 0, output = 0;
    T envelope = 0;
    double last = 0, beforeLast = 0;
};

void registerDODEnvFilterCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_DOD_EnvFilter> (registry, "DODEnvFilter_circuit",
                                      { "DOD EnvFilter", "SESPFXModels", "DOD EnvFilter Circuit", "221110" });
}
