/*
 * Boosts the input strongly, pushes it off centre by its own loudness and clips it in an
 * oversampled stage, followed by filters that remove the offset and trim both ends of the
 * spectrum. prepare designs what depends on the rate alone; design adds what hangs on the two
 * knobs, including the corner of the bass cut. It needs the oversampled rate, so prepare has to
 * run first.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxenvelope.h"
#include "fx/fxoversampler.h"
#include "pedals/drivestages.h"

static constexpr Breakpoint fuzzTaper[] = { { 0, 0.025118864315095794 },  { 0.2, 0.11220184543019633 },
                                            { 0.4, 0.15848931924611134 }, { 0.5, 0.19952623149688792 },
                                            { 0.6, 0.31622776601683794 }, { 0.8, 0.4466835921509631 },
                                            { 1, 0.5623413251903491 } };

static constexpr Breakpoint clamp[] = { { -1, -1 }, { 1, 1 } };

/** A fuzz that clips hard, and the more to one side the louder it is played. */
template <typename T>
class SESP_Round_Fuzz final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        for (auto* filter : { &input, &blocker, &bassCut, &trebleCut })
            filter->reset();
        sag.reset();
        loudness.reset();
        oversampler.reset();
        clipper.reset();
    }

private:
    void prepare() override
    {
        const double rate = this->getSampleRate();
        oversampler.design (rate);
        const double fast = oversampler.getRate();
        input.design ({ rate, FxFirstOrderFilter::highPass, 98.7, 0.12 });
        sag.design (rate);
        blocker.design ({ fast, FxFirstOrderFilter::highPass, 25.42 });
        trebleCut.design ({ fast, FxFirstOrderFilter::lowPass, 12200, 0.32 });
        // Attack and release in milliseconds: the offset follows a note almost at once and lets go
        // soon after it.
        loudness.design (T (rate), 1, 10);
        biasShift.update ({ .kind = 8 });

        FxLookupTable<T> straight;
        straight.template build<double> (sampleMonotone (clamp), -1, 1, {});
        clipper.prepare (straight);
        clipper.design (fast, 4500, -firstStageGain);
    }

    void design() override
    {
        if (volume.hasChanged())
        {
            // The volume also moves the bass cut: at 0.5 the level is 0.125 and the corner 35.75
            // Hz, at 1 they are 0.5 and 140 Hz. Quiet settings thus keep more of the lows.
            const T square = volume.get() * volume.get();
            level = T (0.5) * square;
            bassCut.design ({ oversampler.getRate(), FxFirstOrderFilter::highPass, 1 + 139 * square });
        }
        if (fuzz.hasChanged())
        {
            const double taper = interpolateBreakpoints (fuzzTaper, fuzz.get());
            // Blends the exponents, so the drive is about 486 at knob 0, 870 at the middle and
            // 2920 at 1. The taper ends at 0.562, which keeps it well short of 10^4.1.
            drive = T (std::pow (10, 2.65 * (1 - taper) + 4.1 * taper));
            const T bias = T (interpolateBreakpoints (clipperBias, fuzz.get()));
            clipper.setBias (bias - biasShift.evaluate (bias), 0);
        }
        // The biased clipper rests at a value other than zero. The blocker starts from that value,
        // or it would pass the step on as a thump; this has to come after setBias.
        if (this->isStarting())
            blocker.settle (clipper.settle());
    }

    T process (T x) override
    {
        x = drive * sag.process (input.process (x));
        // The loudness is taken from the driven signal before the shift: at a loudness of 2
        // everything moves down by 1.3.
        x -= T (0.65) * loudness.follow (std::abs (x)); // the clipper turns it over
        return level * oversampler.process (x,
                                            [this] (T u)
                                            {
                                                u = blocker.process (clipper.process (u));
                                                return trebleCut.process (bassCut.process (u));
                                            });
    }

    FxSetting<T> volume{ *this, "fVolume", 0.5, fxGlide }, fuzz{ *this, "fFuzz", 0.5, fxGlide };

    FxOversampler<T> oversampler;
    FxFirstOrderFilter input, blocker, bassCut, trebleCut;
    SaggingInput sag;
    FxEnvelopeFollower<T> loudness;
    FxLookupTable<T> biasShift;
    ClippingLowpass<T> clipper;
    T drive = 0, level = 0;
};

void registerRoundFuzzCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Round_Fuzz> (
        registry, "RoundFuzz_circuit",
        { "Round Fuzz Distortion", "SESPFXModels", "Round Fuzz Distortion Circuit", "220704" });
}
