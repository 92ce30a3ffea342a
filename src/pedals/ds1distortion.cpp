#include "fx/fxcorecircuit.h"
#include "fx/fxoversampler.h"
#include "pedals/drivestages.h"

static constexpr Breakpoint sagGain[] = { { 0, 1.4 }, { 0.9, 1.4 }, { 1, 0 } };
static constexpr Breakpoint driveTaper[] = {
    { 0, 0.01412537544622754 },  { 0.2, 0.03548133892335753 }, { 0.4, 0.1 }, { 0.5, 0.2426610095082415 },
    { 0.6, 0.5623413251903491 }, { 0.8, 0.7943282347242815 },  { 1, 1 }
};
static constexpr Breakpoint highHz[] = { { 0, 410.2 },    { 0.1, 406.72 }, { 0.2, 402.24 },
                                         { 0.4, 406.72 }, { 0.6, 416 },    { 1, 472.4 } };
static constexpr Breakpoint lowHz[] = { { 0, 417 },      { 0.1, 414.2 }, { 0.2, 411.4 },
                                        { 0.4, 405.38 }, { 0.6, 399 },   { 1, 399 } };
static constexpr Breakpoint highGain[] = { { 0, 0.5370317963702527 }, { 1, 1.62181009735893 } };
static constexpr Breakpoint lowGain[] = { { 0, 2.2130947096056377 }, { 1, 1.1220184543019633 } };
// By the drive times the tone, and by the drive times what the tone leaves.
static constexpr Breakpoint midCutGain[] = { { 0, 1 }, { 1, 0.19498445997580455 } };
static constexpr Breakpoint presenceCutGain[] = { { 0, 1 }, { 1, 0.13489628825916536 } };

/** A hard distortion whose tone knob goes from a low-pass to a high-pass, with a gap between them. */
template <typename T>
class SESP_BOSS_DS1 final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        for (auto* filter : { &input, &bassCut, &trebleCut, &blocker, &toneHigh })
            filter->reset();
        for (auto* filter : { &toneLow, &midBoost, &midCut, &presenceCut, &lowerShelf, &upperShelf })
            filter->reset();
        sag.reset();
        clipper.reset();
        oversampler.reset();
    }

private:
    void prepare() override
    {
        const double rate = this->getSampleRate();
        oversampler.design (rate);
        input.design ({ rate, FxFirstOrderFilter::highPass, 336, 13.58 });
        trebleCut.design ({ rate, FxFirstOrderFilter::lowPass, 5000 });
        blocker.design ({ oversampler.getRate(), FxFirstOrderFilter::highPass, 5 });
        lowerShelf.design ({ rate, FxBiquad::highShelf, 892, 1.41, 0.2, 0.04 });
        upperShelf.design ({ rate, FxBiquad::highShelf, 2990, 1.97, 0.2 });
        clipper.prepare (8);
    }

    void design() override
    {
        const double rate = this->getSampleRate(), fast = oversampler.getRate(), x = drive.get(), t = tone.get();
        if (drive.hasChanged())
        {
            const double taper = interpolateBreakpoints (driveTaper, x);
            const double gain = std::pow (10, 0.3245 * (1 - taper) + 2 * taper);
            clipper.setBias (interpolateBreakpoints (clipperBias, x));
            clipper.design (fast, 4500, firstStageGain * gain);
            sag.design (rate, interpolateBreakpoints (sagGain, x));
            bassCut.design ({ rate, FxFirstOrderFilter::highPass, 195 + x * (765 - 360 * x) });
            midBoost.design ({ fast, FxBiquad::peak, 992, 1.4 + 5.2 * std::max (0.0, x - 0.5), 2.2 });
        }
        if (tone.hasChanged())
        {
            toneHigh.design ({ fast, FxFirstOrderFilter::highPass, interpolateBreakpoints (highHz, t),
                               interpolateBreakpoints (highGain, t) });
            toneLow.design ({ fast, FxBiquad::lowPass, interpolateBreakpoints (lowHz, t), 1, 0.7071067811865476,
                              interpolateBreakpoints (lowGain, t) });
        }
        if (drive.hasChanged() || tone.hasChanged())
        {
            midCut.design ({ fast, FxBiquad::peak, 992, interpolateBreakpoints (midCutGain, x * t), 2.2 });
            presenceCut.design (
                { rate, FxBiquad::peak, 6238, interpolateBreakpoints (presenceCutGain, x * (1 - t)), 1.2 });
        }
    }

    T process (T x) override
    {
        x = sag.process (trebleCut.process (bassCut.process (input.process (x))));
        x = oversampler.process (x,
                                 [this] (T u)
                                 {
                                     u = blocker.process (clipper.process (u));
                                     return midCut.process (
                                         midBoost.process (toneLow.process (u) + toneHigh.process (u)));
                                 });
        return level.get() * upperShelf.process (lowerShelf.process (presenceCut.process (x)));
    }

    FxSetting<T> level{ *this, "fLevel", 0.5, fxGlide }, drive{ *this, "fDrive", 0.5, fxGlide };
    FxSetting<T> tone{ *this, "fTone", 0.5, fxGlide };

    FxOversampler<T> oversampler;
    FxFirstOrderFilter input, bassCut, trebleCut, blocker, toneHigh;
    FxBiquad toneLow, midBoost, midCut, presenceCut, lowerShelf, upperShelf;
    SaggingInput sag;
    ClippingLowpass<T> clipper;
};

void registerBossDS1Circuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_BOSS_DS1> (registry, "BossDS1_circuit",
                                 { "Boss DS1 Distortion", "SESPFXModels", "Boss DS1 Distortion Circuit", "220422" });
}
