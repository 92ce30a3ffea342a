/*
 * Saturates the input in two oversampled steps, turns it down by an envelope and measures the
 * result to drive that same envelope. The gain of a sample therefore depends on the samples before
 * it, and process must apply the envelope before it updates it. design reads attack, release,
 * drive and threshold from the tables, all from the one sustain knob.
 */
#include "dsp/breakpoints.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxenvelope.h"
#include "fx/fxfilters.h"
#include "fx/fxlookuptable.h"
#include "fx/fxoversampler.h"

static constexpr Breakpoint attackMs[] = { { 0, 400 }, { 0.2, 300 }, { 0.5, 200 }, { 0.8, 200 }, { 1, 140 } };
static constexpr Breakpoint releaseMs[] = { { 0, 2600 }, { 0.2, 2200 }, { 0.5, 800 }, { 0.8, 600 }, { 1, 500 } };
// Factors, not decibels: the knob runs from -2 dB to +23 dB and gains nothing more above 0.8.
static constexpr Breakpoint loopGain[] = { { 0, 0.7943282347242815 },  { 0.2, 1.2589254117941673 },
                                           { 0.4, 3.981071705534973 }, { 0.5, 6.309573444801933 },
                                           { 0.6, 7.943282347242816 }, { 0.8, 14.125375446227547 },
                                           { 1, 14.125375446227547 } };
static constexpr Breakpoint thresholds[] = { { 0, 0.07943282347242814 },   { 0.2, 0.07943282347242814 },
                                             { 0.4, 0.07943282347242814 }, { 0.5, 0.07079457843841377 },
                                             { 0.6, 0.07079457843841377 }, { 0.8, 0.0630957344480193 },
                                             { 1, 0.05623413251903491 } };

/** A compressor for endless notes. It turns itself down by what comes out, and its amplifier always saturates a bit. */
template <typename T>
class SESP_Ross_Comp final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        for (auto* filter : { &input, &blocker, &bassCut, &output })
            filter->reset();
        trebleCut.reset();
        envelope.reset();
        oversampler.reset();
    }

private:
    void prepare() override
    {
        const double rate = this->getSampleRate();
        oversampler.design (rate, 2);
        // The blocker and the bass cut run inside the oversampler and need its rate; the other
        // filters run at the plain one. A filter designed for the wrong rate would have its corner
        // elsewhere.
        const double fast = oversampler.getRate();
        input.design ({ rate, FxFirstOrderFilter::highPass, 40 });
        blocker.design ({ fast, FxFirstOrderFilter::highPass, 50 });
        bassCut.design ({ fast, FxFirstOrderFilter::lowShelf, 9000, 1, 0.12589254117941673 });
        trebleCut.design (rate, 1250);
        output.design ({ rate, FxFirstOrderFilter::highPass, 50 });
        clipper.update ({ .kind = 8, .bias = -0.75, .inputScale = 1 / 0.9, .outputGain = 0.9 });
        amplifier.update ({ .kind = 2, .bias = 0.02, .inputScale = -25.118864315095795 / 0.32, .outputGain = 0.32 });
    }

    void design() override
    {
        if (sustain.hasChanged())
        {
            const double knob = sustain.getStored(), x = sustain.get();
            envelope.design (this->getSampleRate(), T (interpolateBreakpoints (attackMs, knob)),
                             T (interpolateBreakpoints (releaseMs, knob)));
            drive = T (interpolateBreakpoints (loopGain, x));
            threshold = T (interpolateBreakpoints (thresholds, x));
        }
    }

    T process (T x) override
    {
        x = oversampler.process (input.process (x),
                                 [this] (T u)
                                 {
                                     // The biased clipper leaves a constant offset, which is
                                     // removed here so that it does not push the amplifier off its
                                     // own bias.
                                     u = blocker.process (clipper.evaluate (u));
                                     return amplifier.evaluate (bassCut.process (u));
                                 });
        // Every 0.004 in the envelope halves the gain: 0.004 gives a half, 0.02 gives 1/32, and 0
        // leaves just the drive.
        x = trebleCut.process (drive * std::exp2 (-250 * envelope.get()) * x);

        // The shift makes the detector lopsided: with a threshold of 0.08 it reacts above 0.04 on
        // the upper side, but only below -0.12 on the lower.
        T excess = 8 * (std::abs (x + threshold / 2) - threshold);
        // A soft knee: the square and the straight line meet at 0.5 with the same value, 0.25, and
        // the same slope, so the gain has no kink there. An excess of 0.4 counts as 0.16, one of
        // 1.28 as 1.03, and a negative one as 0.
        excess = excess > T (0.5) ? excess - T (0.25) : excess > 0 ? excess * excess : T (0);
        envelope.follow (excess);
        // Level and the last high-pass come after the detector, so turning the level does not
        // change how much is compressed.
        return level.get() * output.process (x);
    }

    FxSetting<T> sustain{ *this, "fSustain", 0.6, fxGlide }, level{ *this, "fLevel", 0.7, fxGlide };

    FxOversampler<T> oversampler;
    FxFirstOrderFilter input, blocker, bassCut, output;
    FxOnePoleLowpass trebleCut;
    FxLookupTable<T> clipper, amplifier;
    FxEnvelopeFollower<T> envelope;
    T drive = 1, threshold = 0;
};

void registerRossCompCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Ross_Comp> (registry, "RossComp_circuit",
                                  { "Ross Compressor", "SESPFXModels", "Ross Compressor Circuit", "220509" });
}
