/*
 * Shapes the bass of one channel, clips it in a biased low-pass stage at a higher rate and shapes
 * the result before it leaves that rate. The drive knob moves nearly everything at once: the gain
 * and bias of the clipper, the level behind it, the bass before it and the mids after it. design
 * works these out together, and when the pedal starts it also puts the blocker where the resting
 * clipper would hold it. process then runs the chain, with the level knob last.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxoversampler.h"
#include "pedals/drivestages.h"

// More drive takes more bass away before the clipper, from 3.65 Hz up to 374 Hz, so that high gain
// doesn't drown the rest in distorted bass.
static constexpr Breakpoint bassCutHz[] = { { 0, 3.65 },   { 0.1, 5.8 },   { 0.2, 9.3 },   { 0.3, 14.8 },
                                            { 0.4, 23.5 }, { 0.5, 36.58 }, { 0.6, 57.33 }, { 0.7, 89.85 },
                                            { 0.8, 141 },  { 0.9, 220 },   { 1, 374 } };
static constexpr Breakpoint midGain[] = { { 0, 1.259 },   { 0.1, 1.365 }, { 0.2, 1.479 }, { 0.3, 1.585 },
                                          { 0.4, 1.698 }, { 0.5, 1.906 }, { 0.6, 1.995 }, { 0.7, 2.089 },
                                          { 0.8, 2.188 }, { 0.9, 2.265 }, { 1, 2.371 } };
static constexpr Breakpoint clipperOffset[] = {
    { 0, 0.0131002367 }, { 0.2, 0.015703426 }, { 0.5, 0.0137690557 }, { 0.8, 0.0183843039 }, { 1, 0.0293440223 }
};

/** A distortion with two knobs and a soft clipper. */
template <typename T>
class SESP_MXR_DISTPLUS final : public FxMonoCore<T>
{
public:
    // harderClipper isn't among these: it is a table that nothing in process changes.
    void reset() override
    {
        for (auto* filter : { &input, &bassCut, &blocker, &treble })
            filter->reset();
        lowMid.reset();
        mid.reset();
        sag.reset();
        clipper.reset();
        oversampler.reset();
    }

private:
    void prepare() override
    {
        const double rate = this->getSampleRate();
        oversampler.design (rate);
        // The rate is asked for after the oversampler has been designed, since it depends on that.
        // Whatever runs inside the lambda of process is designed with it, mid in design included.
        const double fast = oversampler.getRate();
        input.design ({ rate, FxFirstOrderFilter::highPass, 5, 1.12 });
        lowMid.design ({ rate, FxBiquad::peak, 250, 1.585, 2 });
        sag.design (rate);
        blocker.design ({ fast, FxFirstOrderFilter::highPass, 1 });
        treble.design ({ fast, FxFirstOrderFilter::highShelf, 3522, 1.8, 1.531 });
        clipper.prepare (4);
        harderClipper.update ({ .kind = 8 });
    }

    void design() override
    {
        if (drive.hasChanged())
        {
            const double x = drive.get(), fast = oversampler.getRate(), bias = interpolateBreakpoints (clipperBias, x);
            // At rest the stage isn't quite at zero; the offset makes up for most of it.
            clipper.setBias (bias, harderClipper.evaluate (T (bias)));
            // The exponent runs from -0.301 to 1.551, so the gain goes from half of firstStageGain
            // over 4.2 times at the middle to 35.6 times: equal turns of the knob add equal
            // decibels, 37 in all.
            clipper.design (fast, 4500, firstStageGain * std::pow (10, 1.55145 * x - 0.301023 * (1 - x)));
            offset = T (interpolateBreakpoints (clipperOffset, x));
            // Falls from 0.29 without drive to 0.18 at full drive, against the loudness that the
            // gain adds.
            clippedLevel = T (0.18 + 0.11 * (1 - x));
            bassCut.design (
                { this->getSampleRate(), FxFirstOrderFilter::highPass, interpolateBreakpoints (bassCutHz, x) });
            mid.design ({ fast, FxBiquad::peak, 884, interpolateBreakpoints (midGain, x), 0.3 });
        }
        // A 1 Hz high-pass needs a good part of a second to forget a constant input, which would
        // be heard as a thump. It therefore starts settled on what process will feed it at rest,
        // by the same formula. This has to follow the drive branch, which sets clippedLevel,
        // offset and the clipper.
        if (this->isStarting())
            blocker.settle (clippedLevel * clipper.settle() + offset);
        // The square gives finer control at the quiet end: 0.15 at the middle, 0.6 at the top.
        outputLevel = T (0.6) * level.get() * level.get();
    }

    T process (T x) override
    {
        x = sag.process (lowMid.process (bassCut.process (input.process (x))));
        return outputLevel * oversampler.process (x,
                                                  [this] (T u)
                                                  {
                                                      // offset is added before the blocker, so when the
                                                      // drive knob moves the resting level, the blocker
                                                      // has less of a jump to swallow.
                                                      u = clippedLevel * clipper.process (u) + offset;
                                                      return treble.process (mid.process (blocker.process (u)));
                                                  });
    }

    FxSetting<T> level{ *this, "fLevel", 0.5, fxGlide }, drive{ *this, "fDrive", 0.5, fxGlide };

    FxOversampler<T> oversampler;
    FxFirstOrderFilter input, bassCut, blocker, treble;
    FxBiquad lowMid, mid;
    SaggingInput sag;
    ClippingLowpass<T> clipper;
    // Evaluated for the bias in design; the sound itself doesn't pass through it.
    FxLookupTable<T> harderClipper;
    T offset = 0, clippedLevel = 0, outputLevel = 0;
};

void registerMXRDistPlusCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_MXR_DISTPLUS> (
        registry, "MXRDistPlus_circuit",
        { "MXR Dist+ Distortion", "SESPFXModels", "MXR Dist+ Distortion Circuit", "220704" });
}
