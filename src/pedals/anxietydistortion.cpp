/*
 * Filters the input, amplifies it into an oversampled clipper, then blends a dark and a bright
 * version of the result by the tone knob. A switch finally crossfades to a copy with its highs
 * raised. The filters with fixed corners are set in prepare(), while design() follows the knobs
 * and process() runs the chain. The two pedals registered below share this code and differ in the
 * gain given to the constructor.
 */
#include "dsp/breakpoints.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxfilters.h"
#include "fx/fxmeancurve.h"
#include "fx/fxmixlaw.h"
#include "fx/fxoversampler.h"

static constexpr Breakpoint driveTaper[] = { { 0, 0.03 }, { 0.5, 0.5 }, { 1, 0.93 } };
static constexpr Breakpoint toneTaper[] = { { 0, 0 }, { 0.5, 0.54 }, { 1, 1 } };

/** A distortion that loses treble as it gains drive. Its switch lets the bass down. */
template <typename T>
class AnxietyDistortion : public FxMonoCore<T>
{
public:
    // The gain sits in the first filter, ahead of the clipper, so a larger one brings more
    // distortion and not just more level.
    explicit AnxietyDistortion (double gainOfInput) : inputGain (gainOfInput) {}

    void reset() override
    {
        for (auto* filter : { &input, &bassCut, &trebleCut })
            filter->reset();
        for (auto* filter : { &rumbleCut, &presence, &lowCut })
            filter->reset();
        dark.reset();
        oversampler.reset();
        clipper.reset();
    }

private:
    void prepare() override
    {
        const double rate = this->getSampleRate();
        oversampler.design (rate);
        input.design ({ rate, FxFirstOrderFilter::highPass, 120, inputGain });
        rumbleCut.design ({ rate, FxBiquad::highPass, 20 });
        bassCut.design ({ rate, FxFirstOrderFilter::highPass, 38.4 });
        dark.design (rate, 510.5, 1.768);
        presence.design ({ rate, FxBiquad::peak, 3000, 4, 0.125 });
        // Lifts what lies above 125 Hz by about 6 dB instead of cutting below it; the bass is
        // weaker in proportion.
        lowCut.design ({ rate, FxBiquad::highShelf, 125, 2.05, 0.5 });
        clipper.update ({ .kind = 8 });
        clipper.append ({ .kind = 10 });
    }

    void design() override
    {
        if (drive.hasChanged())
        {
            const double x = drive.get(), taper = interpolateBreakpoints (driveTaper, x);
            // The taper moves the exponent, so the knob works in even ratios: at 0 the gain is
            // 10^0.384, about 2.4, at 0.5 it is 10^1.7, about 50, and at 1 about 800.
            driveGain = T (std::pow (10, 0.3 * (1 - taper) + 3.1 * taper));
            // Follows the raw knob, not the taper: 15923 Hz at 0, about 12377 Hz at 0.5 and 870 Hz
            // at 1.
            trebleCut.design ({ this->getSampleRate(), FxFirstOrderFilter::lowPass, 15923 * (1 - x * x) + 870 * x });
        }
        brightness = T (0.17 * interpolateBreakpoints (toneTaper, tone.get()));
        voicing = FxMixLaw<T>::equalPower (hiLo.get());
    }

    T process (T x) override
    {
        x = driveGain * trebleCut.process (bassCut.process (rumbleCut.process (input.process (x))));
        x = oversampler.process (x, [this] (T u) { return clipper.process (u); });
        // Brightness ends at 0.17, so even at full tone the dark path keeps a weight of 0.83
        // against 0.3 for the bright one.
        x = T (1.77) * brightness * presence.process (x) + (1 - brightness) * dark.process (x);
        x *= T (0.3) * level.get();
        // The shelf runs in either position, so its state is current when the switch moves.
        return voicing.mix (x, lowCut.process (x));
    }

    FxSetting<T> level{ *this, "fLevel", 0.5, fxGlide }, drive{ *this, "fDrive", 0.5, fxGlide };
    FxSetting<T> tone{ *this, "fTone", 0.5, fxGlide };
    // Anything but 0 counts as on, and the glide turns the step into a short crossfade.
    FxSetting<T> hiLo{ *this, "iHiLo", 0, fxGlide, [] (T x) { return T (x != 0); } };

    const double inputGain;
    FxOversampler<T> oversampler;
    FxFirstOrderFilter input, bassCut, trebleCut;
    FxBiquad rumbleCut, presence, lowCut;
    FxOnePoleLowpass dark;
    FxMeanCurve<T> clipper;
    FxMixLaw<T> voicing;
    T driveGain = 0, brightness = 0;
};

template <typename T>
class SESP_Fulltone_OCD final : public AnxietyDistortion<T>
{
public:
    SESP_Fulltone_OCD() : AnxietyDistortion<T> (1) {}
};

template <typename T>
class SESP_Fulltone_OCDV2 final : public AnxietyDistortion<T>
{
public:
    SESP_Fulltone_OCDV2() : AnxietyDistortion<T> (4) {}
};

void registerFulltoneOCDCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Fulltone_OCD> (
        registry, "FulltoneOCD_circuit",
        { "Anxiety Lo-Gain Distortion", "SESPFXModels", "Anxiety Lo-Gain Distortion Circuit", "220809" });
}

void registerFulltoneOCDV2Circuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Fulltone_OCDV2> (
        registry, "FulltoneOCDV2_circuit",
        { "Anxiety Hi-Gain Distortion", "SESPFXModels", "Anxiety Hi-Gain Distortion Circuit", "220809" });
}
