/*
 * Sends one channel through a clipping path and, above the middle of the drive knob, adds clean
 * sound and bass beside it. The drive knob picks filter frequencies, gains and levels from tables,
 * and the tone knob sets two shelves behind the sum of both paths. design turns the knobs into
 * coefficients, levels and the shared blend; process applies them sample by sample and has the
 * oversampler call clip at the higher rate. The filters inside clip are therefore designed for
 * that rate, the others for the plain one.
 */
#include "dsp/breakpoints.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxfilters.h"
#include "fx/fxmeancurve.h"
#include "fx/fxoversampler.h"

#include <functional>

// By the drive knob.
static constexpr Breakpoint lowCutHz[] = { { 0, 50 }, { 0.5, 50 }, { 1, 145 } };
static constexpr Breakpoint cleanTaper[] = { { 0, 0.9627200129733199 },    { 0.1, 0.8780110870965299 },
                                             { 0.2, 0.7762471166286917 },  { 0.3, 0.6839116472814293 },
                                             { 0.4, 0.588843655355589 },   { 0.5, 0.4841723675840993 },
                                             { 0.6, 0.3935500754557774 },  { 0.7, 0.29174270140011666 },
                                             { 0.8, 0.19498445997580455 }, { 0.9, 0.09772372209558107 },
                                             { 1, 0.06165950018614822 } };
static constexpr Breakpoint driveTaper[] = { { 0, 0.7943282347242815 }, { 1, 1.6595869074375607 } };
static constexpr Breakpoint peakHz[] = { { 0, 12.27 }, { 0.5, 283.4 }, { 0.8, 384.1 }, { 0.9, 479.2 }, { 1, 551.7 } };
// Gains are factors, not decibels. Up to the middle it is 1, so drivePeak changes nothing there,
// wherever peakHz puts it; at full drive it is 1.99, about 6 dB.
static constexpr Breakpoint peakGain[] = {
    { 0, 1 }, { 0.5, 1 }, { 0.8, 1.407667228362264 }, { 0.9, 1.749846688624657 }, { 1, 1.9860949173573714 }
};
static constexpr Breakpoint shelfHz[] = { { 0, 20 }, { 0.5, 50 }, { 0.8, 65 }, { 0.9, 80 }, { 1, 120 } };
// Raises what lies above shelfHz before the clipper, by 1 at no drive and 11.1, about 21 dB, at
// full drive. The bass gets less of the drive than the rest, so it distorts less.
static constexpr Breakpoint shelfGain[] = { { 0, 1 },
                                            { 0.5, 1.6032453906900415 },
                                            { 0.8, 4.330120677380042 },
                                            { 0.9, 7.294575102545689 },
                                            { 1, 11.117317272815914 } };
// Works behind the clipper: the harder the drive, the lower the cutoff, which takes the edge off
// the added harmonics.
static constexpr Breakpoint softenerHz[] = { { 0, 22000 }, { 0.5, 8000 }, { 0.8, 5000 }, { 1, 2000 } };
// By the tone knob.
static constexpr Breakpoint presenceGain[] = { { 0, 1.6405897731995394 },
                                               { 0.5, 1.6405897731995394 },
                                               { 1, 2.0892961308540396 } };
// Cuts below 1 and boosts above it: about -5 dB at 0, 12 dB at 1. The turning point lies between
// 0.2 and 0.5, not in the middle of the knob.
static constexpr Breakpoint trebleGain[] = { { 0, 0.5559042572704036 },
                                             { 0.1, 0.6982324040771714 },
                                             { 0.2, 0.8840971692004955 },
                                             { 0.5, 1.2502590302177201 },
                                             { 1, 4.027170343254591 } };

/** An overdrive that lets the clean sound through beside the distorted one. */
template <typename T>
class SESP_Klon_Centaur final : public FxMonoCore<T>
{
public:
    // Leaves blend and the levels alone. design renews those of the drive knob only when the knob
    // has changed, so a clipLevel of 0 set here could keep the distorted path silent.
    void reset() override
    {
        for (auto* filter : { &input, &cleanLow, &clipShelf, &clipBlocker, &output })
            filter->reset();
        for (auto* filter : { &cleanShelf, &cleanTrim, &lowCut, &driveShelf, &drivePeak, &clipLowCut, &softener,
                              &highCut, &treble, &presence, &warmth })
            filter->reset();
        for (auto* way : { &oversampler, &cleanWay })
            way->reset();
        firstClipper.reset();
        secondClipper.reset();
    }

private:
    void prepare() override
    {
        const double rate = this->getSampleRate();
        // Both ways need the same design: cleanWay is there to delay the clean sound as much as
        // oversampler delays the clipped one.
        for (auto* way : { &oversampler, &cleanWay })
            way->design (rate);
        const double fast = oversampler.getRate();
        constexpr double minusOneDecibel = 0.8912509381337456;
        input.design ({ rate, FxFirstOrderFilter::highPass, 1.6, 12 });
        cleanShelf.design ({ rate, FxBiquad::lowShelf, 2400, 0.22387211385683395, 0.707 });
        cleanTrim.design ({ rate, FxBiquad::highShelf, 45, minusOneDecibel, 0.707 });
        cleanLow.design ({ rate, FxFirstOrderFilter::lowPass, 106 });
        // A shelf of 0.001 is 60 dB down, so at full blend hardly anything below 22 Hz gets from
        // the first clipper to the second.
        clipLowCut.design ({ fast, FxBiquad::lowShelf, 22, 0.001, 4 });
        clipShelf.design ({ fast, FxFirstOrderFilter::highShelf, 3000, 1, 0.6309573444801932 });
        clipBlocker.design ({ fast, FxFirstOrderFilter::highPass, 20 });
        highCut.design ({ rate, FxBiquad::lowPass, 11000, 1, 0.9, minusOneDecibel });
        warmth.design ({ rate, FxBiquad::peak, 119, 2.239, 0.2 });
        output.design ({ rate, FxFirstOrderFilter::highPass, 20 });
        firstClipper.update ({ .kind = 8 });
        secondClipper.update ({ .kind = 6, .inputScale = 1.4 });
    }

    void design() override
    {
        const double rate = this->getSampleRate();
        if (drive.hasChanged())
        {
            const double x = drive.get();
            // 0 up to the middle of the knob, then rising evenly to 1: a drive of 0.75 gives 0.5.
            // The clamp keeps the lower half from turning negative, which would add the clean
            // sound upside down.
            blend = T (std::clamp (2 * x - 1, 0.0, 1.0));
            cleanLevel = T (interpolateBreakpoints (cleanTaper, x));
            clipLevel = T (interpolateBreakpoints (driveTaper, x));
            lowCut.design (
                { rate, FxBiquad::lowShelf, interpolateBreakpoints (lowCutHz, x), 0.08609937521846003, 0.7071 });
            drivePeak.design (
                { rate, FxBiquad::peak, interpolateBreakpoints (peakHz, x), interpolateBreakpoints (peakGain, x) });
            driveShelf.design ({ rate, FxBiquad::highShelf, interpolateBreakpoints (shelfHz, x),
                                 interpolateBreakpoints (shelfGain, x), 0.7071 });
            softener.design ({ rate, FxBiquad::lowPass, interpolateBreakpoints (softenerHz, x) });
        }
        if (tone.hasChanged())
        {
            treble.design ({ rate, FxBiquad::highShelf, 408, interpolateBreakpoints (trebleGain, tone.get()), 0.707 });
            presence.design (
                { rate, FxBiquad::highShelf, 2912, interpolateBreakpoints (presenceGain, tone.get()), 0.5 });
        }
        // More tone means more treble gain, so the level goes down with it, to 0.6 of its value at
        // full tone. With both knobs at 0.5 this is 0.32 * 0.5 * 0.8 = 0.128. It stands outside
        // the checks above because it follows two knobs.
        outputLevel = T (0.32) * level.get() * (1 - T (0.4) * tone.get());
    }

    T process (T x) override
    {
        x = input.process (x);
        // Taken before lowCut and the drive filters, so the clean sound keeps the bass that the
        // clipper doesn't get.
        const T clean = cleanTrim.process (cleanLevel * cleanShelf.process (x));
        // A crossfade: blend 0 keeps x, blend 1 takes the filtered sound. The filter runs even at
        // 0, so its state is up to date when the knob passes the middle. The same form returns in
        // clip.
        x += blend * (lowCut.process (x) - x);
        const T low = cleanLow.process (x);

        x = clipLevel * driveShelf.process (drivePeak.process (x));
        x = oversampler.process (x, [this] (T u) { return clip (u); });
        // The clean sound goes through an oversampler that does nothing to it but shift it in time
        // like the clipped one. Added directly, the two would be out of step and cancel some
        // frequencies.
        x = highCut.process (softener.process (x)) + cleanWay.process (blend * (clean + low), std::identity());
        return outputLevel * output.process (warmth.process (presence.process (treble.process (x))));
    }

    T clip (T x)
    {
        x = firstClipper.process (x);
        x += blend * (clipLowCut.process (x) - x);
        // The blocker takes out the constant part that uneven clipping leaves, while still at the
        // higher rate.
        return clipBlocker.process (secondClipper.process (clipShelf.process (x)));
    }

    FxSetting<T> level{ *this, "fLevel", 0.5, fxGlide }, drive{ *this, "fDrive", 0.5, fxGlide };
    FxSetting<T> tone{ *this, "fTone", 0.5, fxGlide };

    FxOversampler<T> oversampler, cleanWay;
    FxFirstOrderFilter input, cleanLow, clipShelf, clipBlocker, output;
    FxBiquad cleanShelf, cleanTrim, lowCut, driveShelf, drivePeak, clipLowCut, softener, highCut, treble, presence,
        warmth;
    FxMeanCurve<T> firstClipper, secondClipper;
    T blend = 0, cleanLevel = 0, clipLevel = 0, outputLevel = 0;
};

void registerKlonCentaurCircuit (circuitTypeRegistry& registry)
{
    // The template itself is handed over, without a sample type, so choosing one is up to
    // addFxCircuit.
    addFxCircuit<SESP_Klon_Centaur> (registry, "KlonCentaur_circuit",
                                     { "Klon Centaur Distortion", "SESPFXModels", "Klon Centaur Circuit", "220509" });
}
