/*
 * Bends the sound of one channel with a clipper made of two curves and shapes it with filters on
 * both sides of it. design() turns the drive knob into a gain and a bass cut ahead of the clipper,
 * and the tone knob into a high shelf behind it. The front filters run at the plain sample rate
 * and the rest inside the oversampler at its faster one, so a filter moved across that border must
 * be designed for the other rate. prepare() sets up the oversampler whose rate design() reads, so
 * it has to run first.
 */
#include "dsp/breakpoints.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxfilters.h"
#include "fx/fxmeancurve.h"
#include "fx/fxoversampler.h"

static constexpr Breakpoint driveTaper[] = { { 0, 0.025118864315095794 },
                                             { 0.2, 0.19952623149688792 },
                                             { 0.4, 0.28183829312644537 },
                                             { 0.5, 0.35481338923357547 },
                                             { 0.6, 0.5623413251903491 },
                                             { 0.8, 0.7943282347242815 },
                                             { 1, 1 } };
// This table and the next two are read at the same knob position and make one shelf together: the
// middle gives 537 Hz, a gain of 3.02 and a Q of 0.6.
static constexpr Breakpoint toneHz[] = { { 0, 10000 }, { 0.12, 1212 }, { 0.25, 909 },
                                         { 0.5, 537 }, { 0.75, 433 },  { 1, 554 } };
static constexpr Breakpoint toneGain[] = { { 0, 2.51 },   { 0.12, 1.88 }, { 0.25, 2.51 },
                                           { 0.5, 3.02 }, { 0.75, 3.98 }, { 1, 9.12 } };
static constexpr Breakpoint toneQ[] = { { 0, 0.5 },   { 0.12, 0.6 }, { 0.25, 0.5 },
                                        { 0.5, 0.6 }, { 0.75, 0.6 }, { 1, 0.62 } };

/** A distortion with a mid hump, whose two clippers bend the halves of the wave unevenly. */
template <typename T>
class SESP_BOSS_SD1 final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        for (auto* filter : { &input, &bassCut, &trebleCut, &blocker, &lowPass })
            filter->reset();
        oversampler.reset();
        clipper.reset();
        toneShelf.reset();
        lowShelf.reset();
    }

private:
    void prepare() override
    {
        const double rate = this->getSampleRate();
        oversampler.design (rate);
        // Has to follow the oversampler's design(), which is given the rate that this one comes
        // from.
        const double fast = oversampler.getRate();
        input.design ({ rate, FxFirstOrderFilter::highPass, 290, 8 });
        trebleCut.design ({ rate, FxFirstOrderFilter::lowPass, 10000 });
        blocker.design ({ fast, FxFirstOrderFilter::highPass, 5 });
        lowPass.design ({ fast, FxFirstOrderFilter::lowPass, 240 });
        lowShelf.design ({ fast, FxBiquad::lowShelf, 197.2, 0.507, 0.2, 0.4 });
        clipper.update ({ .kind = 4 });
        clipper.append ({ .kind = 10 });
    }

    void design() override
    {
        if (drive.hasChanged())
        {
            const double x = drive.get(), taper = interpolateBreakpoints (driveTaper, x);
            // The taper slides the exponent from 0.3245 towards 2.155. Knob 0 gives a taper of
            // 0.025 and a gain of about -2.3, knob 0.5 gives 0.355 and about -9.4, knob 1 gives
            // about -143. The minus decides which half of the wave meets which side of the uneven
            // curve.
            driveGain = -T (std::pow (10, 0.3245 * (1 - taper) + 2.155 * taper));
            // Knob 0 cuts below 130 Hz, 0.5 below 325 and 1 below 400, so more drive sends less
            // bass into the clipper.
            bassCut.design ({ this->getSampleRate(), FxFirstOrderFilter::highPass, 130 + x * (510 - 240 * x) });
        }
        if (tone.hasChanged())
            toneShelf.design ({ oversampler.getRate(), FxBiquad::highShelf, interpolateBreakpoints (toneHz, tone.get()),
                                interpolateBreakpoints (toneGain, tone.get()),
                                interpolateBreakpoints (toneQ, tone.get()) });
    }

    T process (T x) override
    {
        x = driveGain * trebleCut.process (bassCut.process (input.process (x)));
        return level.get() * oversampler.process (x,
                                                  [this] (T u)
                                                  {
                                                      u = clipper.process (u);
                                                      // Uneven clipping moves the middle of the wave away
                                                      // from zero, and the high pass takes that offset out
                                                      // again before the shelves can lift it.
                                                      u = lowPass.process (blocker.process (u));
                                                      return lowShelf.process (toneShelf.process (u));
                                                  });
    }

    FxSetting<T> level{ *this, "fLevel", 0.5, fxGlide }, drive{ *this, "fDrive", 0.5, fxGlide };
    FxSetting<T> tone{ *this, "fTone", 0.5, fxGlide };

    FxOversampler<T> oversampler;
    FxFirstOrderFilter input, bassCut, trebleCut, blocker, lowPass;
    FxBiquad toneShelf, lowShelf;
    FxMeanCurve<T> clipper;
    T driveGain = 0;
};

void registerBossSD1Circuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_BOSS_SD1> (registry, "BossSD1_circuit",
                                 { "Boss SD1 Distortion", "SESPFXModels", "Boss SD1 Distortion Circuit", "220422" });
}
