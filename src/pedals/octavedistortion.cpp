/*
 * Drives the note through two clipping stages, gates what is quiet and folds the wave, all at the
 * oversampled rate. Limiting, the first highpass and the sag come before that at the plain rate,
 * and the volume comes after it. design() derives the whole tone from the drive knob. The stages
 * carry state from sample to sample, so distort() has to run once per oversampled sample and in
 * order.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxenvelope.h"
#include "fx/fxoversampler.h"
#include "pedals/drivestages.h"

// In decibels this climbs from -45 at 0 through -19 at 0.5 to -4 at 1.
static constexpr Breakpoint driveTaper[] = { { 0, 0.005623413251903491 },  { 0.2, 0.05011872336272722 },
                                             { 0.4, 0.07943282347242814 }, { 0.5, 0.11220184543019633 },
                                             { 0.6, 0.22387211385683395 }, { 0.8, 0.3981071705534972 },
                                             { 1, 0.6309573444801932 } };
static constexpr Breakpoint trebleGain[] = { { 0, 0.25118864315095796 }, { 0.5, 1 }, { 1, 1.4125375446227544 } };
// Gives back up to 10 dB at low drive, fading to nothing at the middle of the knob.
static constexpr Breakpoint outputGain[] = { { 0, 3.1622776601683795 }, { 0.5, 1 }, { 1, 1 } };

/** A fuzz that folds the lower half of the wave upwards, so that an octave sounds above the note. */
template <typename T>
class SESP_OctaveDist final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        for (auto* filter : { &input, &firstBlocker, &secondBlocker, &foldBlocker })
            filter->reset();
        sag.reset();
        first.reset();
        second.reset();
        transistor.reset();
        oversampler.reset();
        loudness.reset();
        treble.reset();
        foldCentre = lastFolded = 0;
    }

private:
    void prepare() override
    {
        const double rate = this->getSampleRate();
        oversampler.design (rate);
        // The oversampler has to be designed first, as its rate sets all filters used in
        // distort(). The input filter and the sag run outside it and take the plain rate.
        const double fast = oversampler.getRate();
        input.design ({ rate, FxFirstOrderFilter::highPass, 5 });
        sag.design (rate);
        first.prepare (8);
        first.setBias (0.67);
        second.prepare (8, 0.16);
        second.setBias (0.02);
        transistor.design (fast);
        firstBlocker.design ({ fast, FxFirstOrderFilter::highPass, 1 });
        secondBlocker.design ({ fast, FxFirstOrderFilter::highPass, 2 });
        foldBlocker.design ({ fast, FxFirstOrderFilter::highPass, 8, 5 });
        loudness.design (T (fast), 1, 100);
    }

    void design() override
    {
        // Everything below depends on the drive alone, so the filters are left as they are while
        // it rests. The volume is read in process() and isn't held up by this.
        if (!drive.hasChanged())
            return;
        const double x = drive.get(), fast = oversampler.getRate();
        level = T (interpolateBreakpoints (driveTaper, x));
        first.design (fast, interpolateBreakpoints (firstStageHz, x), -firstStageGain);
        second.design (fast, interpolateBreakpoints (secondStageHz, x), -6.309573444801933);
        treble.design ({ fast, FxBiquad::highShelf, 2624, interpolateBreakpoints (trebleGain, x), 0.7,
                         0.53 * interpolateBreakpoints (outputGain, x) });
    }

    T process (T x) override
    {
        x = sag.process (input.process (std::clamp (x, T (-0.3), T (0.3))));
        return volume.get() * oversampler.process (x, [this] (T u) { return distort (u); });
    }

    T distort (T x)
    {
        x = level * firstBlocker.process (first.process (x));
        // Has to run before getBias() on the next line, so that the bias belongs to this sample.
        transistor.process (x);
        x = secondBlocker.process (second.process (x) - transistor.getBias());

        // What is quiet beside the note drops out. Both halves of the wave are lowered.
        const T gap = T (0.01) * (loudness.follow (std::abs (x)) + T (1e-6));
        return treble.process (fold (foldBlocker.process (std::abs (x) > gap ? x - gap : T (0))));
    }

    /** The upper half passes, the lower one is turned over: by the mean on the way from the last sample. */
    T fold (T x)
    {
        // Keeps this sample for the next call and hands back the previous one, so both ends of the
        // way are known.
        const T from = std::exchange (lastFolded, x);
        if (x > 0)
            foldCentre = 0;
        else
            foldCentre += T (0.003) * (std::max (x, T (-0.35)) - foldCentre);

        // Subtracting a second, shifted ramp caps each half: the upper at 0.85, the lower at
        // -0.35. With foldCentre still at 0, a steady 0.5 gives 0.3, a steady 1 gives 0.51 and a
        // steady -0.2 gives 0.198.
        const T upper = getMeanRamp (from, x) - getMeanRamp (from - T (0.85), x - T (0.85));
        const T lower = getMeanRamp (foldCentre - from, foldCentre - x) - getMeanRamp (T (-0.35) - from, T (-0.35) - x);
        return T (0.6) * upper + T (0.99) * lower;
    }

    FxSetting<T> volume{ *this, "fVolume", 0.5, fxGlide }, drive{ *this, "fDrive", 0.5, fxGlide };
    FxSetting<T> unusedAttack{ *this, "fAttack_time", 1 }, unusedRelease{ *this, "fRelease_time", 100 };

    FxOversampler<T> oversampler;
    FxFirstOrderFilter input, firstBlocker, secondBlocker, foldBlocker;
    SaggingInput sag;
    ClippingLowpass<T> first, second;
    PulsingTransistor<T> transistor;
    FxEnvelopeFollower<T> loudness;
    FxBiquad treble;
    T level = 0, foldCentre = 0, lastFolded = 0;
};

void registerOctaviaSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_OctaveDist> (registry, "octaviaSESP_circuit",
                                   { "Octave Distortion", "SESPFXModels", "Octavia Circuit", "211112" });
}
