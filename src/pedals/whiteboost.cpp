/*
 * The input is clipped gently, then split: one path is clipped and stays clean in level, the other
 * is boosted in a loop that holds a low-pass and a clipper. Both are added and pass the treble and
 * bass shelves. All of this happens in amplify(), once per oversampled sample, while process()
 * adds a high-pass on either side and the volume. design() works out a shelf or the loop again
 * only when its knob has changed.
 */
#include "dsp/breakpoints.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxfilters.h"
#include "fx/fxlookuptable.h"
#include "fx/fxoversampler.h"

static constexpr Breakpoint gainTaper[] = { { 0, 3.981071705534973 },    { 0.2, 7.943282347242816 },
                                            { 0.4, 15.848931924611142 }, { 0.5, 25.11886431509581 },
                                            { 0.6, 31.622776601683793 }, { 0.8, 39.810717055349734 },
                                            { 1, 50.11872336272725 } };
// More gain means less treble from the boosted path: 25 times at 12 kHz with the knob at 0.5, but
// 50 times at 3200 Hz with the knob at 1.
static constexpr Breakpoint gainHz[] = { { 0, 20000 },  { 0.2, 18000 }, { 0.4, 15000 }, { 0.5, 12000 },
                                         { 0.6, 7600 }, { 0.8, 4600 },  { 1, 3200 } };
static constexpr Breakpoint trebleHz[] = { { 0, 1200 },   { 0.1, 1225 }, { 0.2, 1250 }, { 0.3, 1300 },
                                           { 0.4, 1500 }, { 0.5, 1900 }, { 0.6, 2050 }, { 0.7, 2400 },
                                           { 0.8, 2800 }, { 0.9, 3800 }, { 1, 8400 } };
// The middle of the knob gives a gain of 1, so the shelf is flat there; the bass knob works the
// same way.
static constexpr Breakpoint trebleGain[] = { { 0, 0.03981071705534971 },   { 0.1, 0.09772372209558107 },
                                             { 0.2, 0.19498445997580455 }, { 0.3, 0.3427677865464503 },
                                             { 0.4, 0.5956621435290105 },  { 0.5, 1 },
                                             { 0.6, 1.288249551693134 },   { 0.7, 1.6788040181225603 },
                                             { 0.8, 2.3173946499684783 },  { 0.9, 3.548133892335755 },
                                             { 1, 7.943282347242816 } };
// The corner moves down as the knob goes up, so a strong boost stays with the lowest notes while a
// cut reaches up to 450 Hz.
static constexpr Breakpoint bassHz[] = { { 0, 450 },   { 0.1, 360 }, { 0.2, 280 }, { 0.3, 220 },
                                         { 0.4, 150 }, { 0.5, 100 }, { 0.6, 90 },  { 0.7, 80 },
                                         { 0.8, 70 },  { 0.9, 60 },  { 1, 40 } };
static constexpr Breakpoint bassGain[] = { { 0, 0.059566214352901034 }, { 0.1, 0.1 },
                                           { 0.2, 0.1778279410038923 }, { 0.3, 0.31622776601683794 },
                                           { 0.4, 0.5011872336272722 }, { 0.5, 1 },
                                           { 0.6, 1.4125375446227544 }, { 0.7, 1.9952623149688797 },
                                           { 0.8, 3.019951720402016 },  { 0.9, 5.1286138399136485 },
                                           { 1, 11.885022274370183 } };

/** A loud, transparent boost that begins to grow hair when it is driven. */
template <typename T>
class SESP_WHITE_BOOST final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        for (auto* filter : { &input, &blocker, &treble, &bass, &output })
            filter->reset();
        oversampler.reset();
        feedback = 0;
    }

private:
    void prepare() override
    {
        const double rate = this->getSampleRate();
        // This has to come before getRate() is asked below. Filters used inside amplify() are
        // designed for the oversampled rate, the input and output filters for the plain one.
        oversampler.design (rate);
        input.design ({ rate, FxFirstOrderFilter::highPass, 12 });
        blocker.design ({ oversampler.getRate(), FxFirstOrderFilter::highPass, 10 });
        output.design ({ rate, FxFirstOrderFilter::highPass, 8 });
        inputClipper.update ({ .kind = 8, .bias = 0.1 });
        // The input scale and the output gain cancel each other, so they move the point where
        // clipping sets in and not the level of quiet sounds.
        boostClipper.update ({ .kind = 4, .bias = -0.01, .inputScale = 0.36, .outputGain = 1 / 0.36 });
        cleanClipper.update ({ .kind = 4, .bias = 0.2, .inputScale = 0.2, .outputGain = 1 / 0.2 });
    }

    void design() override
    {
        const double fast = oversampler.getRate();
        if (gain.hasChanged())
        {
            // The amplifier's low-pass is a loop around its clipper, so it needs the inverse filter's numbers.
            FxFirstOrderFilter inverse;
            inverse.design ({ fast, FxFirstOrderFilter::inverseLowPass, interpolateBreakpoints (gainHz, gain.get()) });
            // The part of the inverse filter that acts without delay, b0, is divided out here.
            // What remains depends on earlier samples only, so amplify() can run the loop without
            // solving an equation. As long as the clipper passes the sound straight, the loop
            // equals the gain from the table times the low-pass.
            boost = T (interpolateBreakpoints (gainTaper, gain.get()) / inverse.b0);
            feedbackPole = T (inverse.a1);
            feedbackInput = T (inverse.b1 / inverse.b0 - inverse.a1);
        }
        if (trebleKnob.hasChanged())
            treble.design ({ fast, FxFirstOrderFilter::highShelf, interpolateBreakpoints (trebleHz, trebleKnob.get()),
                             1, interpolateBreakpoints (trebleGain, trebleKnob.get()) });
        if (bassKnob.hasChanged())
            bass.design ({ fast, FxFirstOrderFilter::lowShelf, interpolateBreakpoints (bassHz, bassKnob.get()), 1,
                           interpolateBreakpoints (bassGain, bassKnob.get()) });
    }

    T process (T x) override
    {
        x = oversampler.process (input.process (x), [this] (T u) { return amplify (u); });
        return volume.get() * output.process (x);
    }

    T amplify (T x)
    {
        // The high-pass takes away the steady part that an uneven clipper adds, which the boost
        // would otherwise enlarge and push to one side of the next clipper.
        x = blocker.process (inputClipper.evaluate (x));
        const T boosted = boostClipper.evaluate (boost * x - feedback);
        // The clipped value goes back into the loop, not the one before the clipper, so the
        // low-pass reacts to what is really heard. It is stored for the next sample and has to be
        // worked out after the line above has used the old one.
        feedback = feedbackInput * boosted - feedbackPole * feedback;
        return bass.process (treble.process (cleanClipper.evaluate (x) + boosted));
    }

    FxSetting<T> gain{ *this, "fGain", 0.5, fxGlide }, trebleKnob{ *this, "fTreble", 0.5, fxGlide };
    FxSetting<T> bassKnob{ *this, "fBass", 0.5, fxGlide }, volume{ *this, "fVolume", 0.5, fxGlide };

    FxOversampler<T> oversampler;
    FxFirstOrderFilter input, blocker, treble, bass, output;
    FxLookupTable<T> inputClipper, boostClipper, cleanClipper;
    T boost = 0, feedbackPole = 0, feedbackInput = 0;
    // The memory of the loop around the boost clipper, in oversampled time.
    T feedback = 0;
};

void registerWhiteBoostCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_WHITE_BOOST> (registry, "WhiteBoost_circuit",
                                    { "White Boost", "SESPFXModels", "White Boost Circuit", "220704" });
}
