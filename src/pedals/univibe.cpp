/*
 * A phaser for one channel. Each sample passes two shelves and a high-pass, then four all-pass
 * stages in series, and the result is mixed with the untouched input. A skewed triangle is bent,
 * scaled to a brightness and slowed by a low-pass, and that one brightness picks the coefficient
 * of each stage from a table of its own. prepare() builds filters and tables for the sample rate,
 * design() turns the knobs into the triangle's bounds and speed and into the span and offset of
 * the brightness, and process() runs on what both have left.
 */
#include "dsp/monotonecurve.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxfilters.h"
#include "fx/fxlookuptable.h"
#include "fx/fxratescale.h"
#include "fx/fxtemposync.h"

#include <array>

namespace
{
// What a photocell beside the lamp makes of its brightness (0 to 255): one coefficient for each of the four stages.
constexpr Breakpoint firstStage[] = { { 0, 0.000436237 },  { 16, 0.000470559 }, { 32, 0.000571021 },
                                      { 48, 0.000729063 }, { 64, 0.000965156 }, { 80, 0.00125022 },
                                      { 96, 0.00156352 },  { 112, 0.00190619 }, { 128, 0.00240285 },
                                      { 144, 0.00315911 }, { 160, 0.00412776 }, { 176, 0.00511404 },
                                      { 192, 0.00605525 }, { 208, 0.00703453 }, { 224, 0.00809034 },
                                      { 240, 0.00933961 }, { 252, 0.00979162 }, { 255, 0.00974755 } };
constexpr Breakpoint secondStage[] = { { 0, 0.0104218 },   { 16, 0.0112374 }, { 32, 0.0136209 },  { 48, 0.0173596 },
                                       { 64, 0.0229199 },  { 80, 0.0295944 }, { 96, 0.036881 },   { 112, 0.0447931 },
                                       { 128, 0.0561556 }, { 144, 0.073224 }, { 160, 0.0946884 }, { 176, 0.116103 },
                                       { 192, 0.136142 },  { 208, 0.156598 }, { 224, 0.178222 },  { 240, 0.203258 },
                                       { 252, 0.212176 },  { 255, 0.21131 } };
constexpr Breakpoint thirdStage[] = { { 0, 0.00421368 }, { 16, 0.00645124 }, { 32, 0.00952364 }, { 48, 0.0140088 },
                                      { 64, 0.0229875 }, { 80, 0.0390215 },  { 96, 0.0617645 },  { 112, 0.0866743 },
                                      { 128, 0.113881 }, { 144, 0.142112 },  { 160, 0.172565 },  { 176, 0.209588 },
                                      { 192, 0.263672 }, { 208, 0.333821 },  { 224, 0.411133 },  { 240, 0.500758 },
                                      { 255, 0.59199 } };
// A stage's pole is 1 minus its coefficient, so the entries have to stay between 0 and 2: here the
// poles run from about 0.96 down to -0.97. An entry of 2 or more would put the pole at -1 or
// beyond, and the stage's memory would no longer die away.
constexpr Breakpoint fourthStage[] = { { 0, 0.0397773 },  { 16, 0.0603398 }, { 32, 0.0879762 },   { 48, 0.127148 },
                                       { 64, 0.201765 },  { 80, 0.324354 },  { 96, 0.480319 },    { 112, 0.63457 },
                                       { 128, 0.791189 }, { 144, 0.947923 }, { 160, 1.12244 },    { 176, 1.3239 },
                                       { 192, 1.53677 },  { 208, 1.79414 },  { 216, 1.96906745 }, { 224, 1.96907 },
                                       { 240, 1.96907 },  { 255, 1.96907 } };
constexpr std::array<std::span<const Breakpoint>, 4> stageCurves = { firstStage, secondStage, thirdStage, fourthStage };
// The light that reads the last entry, 255, of the curves above; a light of 9 lands in the middle,
// near entry 128.
constexpr float brightest = 18;

// How the lamp follows the knobs: by its speed, from 0 at 1 Hz to 1 at 8.6 Hz, and by the intensity.
constexpr Breakpoint speedCurve[] = { { 0, 0 }, { 0.092, 0.2 }, { 0.184, 0.5 }, { 0.368, 0.8 }, { 1, 1 } };
constexpr Breakpoint depthSpan[] = { { 0, 0 }, { 0.5, 2.5 }, { 0.8, 4.4 }, { 1, 5.2 } };
constexpr Breakpoint speedSpan[] = { { 0, 1 }, { 0.2, 1.49 }, { 0.5, 1.74 }, { 0.6, 1.8 }, { 0.8, 1.73 }, { 1, 1.15 } };
constexpr Breakpoint depthOffset[] = { { 0, 9.8 }, { 0.2, 9.8 }, { 0.5, 9.8 }, { 0.8, 9 }, { 1, 9 } };
constexpr Breakpoint speedOffset[] = { { 0, -0.5 }, { 0.5, -0.2 }, { 0.8, 0.2 }, { 1, 1 } };
constexpr Breakpoint depthRise[] = { { 0.5, 0.44 }, { 0.8, 0.38 }, { 1, 0.3 } };
constexpr Breakpoint speedRise[] = { { 0.5, 0 }, { 0.8, 0.02 }, { 1, 0.06 } };
// The height of the triangle. Above 1 it overshoots both 0 and 1, and process() cuts that off, so
// the light lingers at its ends: 1.4 makes a swing from -0.2 to 1.2.
constexpr Breakpoint speedWidth[] = { { 0, 1 }, { 0.2, 1.4 }, { 0.5, 1.4 }, { 0.8, 1.4 }, { 1, 1.4 } };

float read (std::span<const Breakpoint> curve, float x) { return (float) interpolateBreakpoints (curve, x); }

/** Goes up and down between two bounds, faster in the one direction than in the other. Each turn takes its time to a part
    of a sample, so that the swing stays with the beat. */
class SkewedTriangle
{
public:
    /** `rise` is the share of the time on the way up. */
    void set (double newLowest, double newHighest, double rise, double turnsPerSample)
    {
        lowest = newLowest;
        highest = newHighest;
        const double range = highest - lowest;
        // A range of 1 climbed in 0.44 of a turn, at 3.5 Hz and 48 kHz, takes steps of 1 / 0.44 *
        // 3.5 / 48000, about 0.000166. No step may be longer than the range, or a turn could land
        // beyond the opposite bound.
        up = std::clamp (range / rise * turnsPerSample, 0.0, range);
        down = -std::clamp (range / (1 - rise) * turnsPerSample, 0.0, range);
        // The direction survives new settings, so the swing goes on from where it is. A step of 0,
        // as in a new object, counts as downward.
        step = step > 0 ? up : down;
    }

    void reset() { place = 0; }

    float advance()
    {
        place += step;
        if (step > 0 && place > highest)
            turnAt (highest, down);
        else if (step < 0 && place < lowest)
            turnAt (lowest, up);
        // New bounds can leave the place outside while it is already on its way back. It then
        // walks in by itself, and the caller gets the bound until it has arrived.
        return (float) std::clamp (place, lowest, highest);
    }

private:
    /** What is left of the last step leads back already. */
    void turnAt (double bound, double newStep)
    {
        // With a bound of 1, a step of 0.1 and a place of 1.04, 0.4 of the step is left over; a
        // new step of -0.2 then gives 1 - 0.08 = 0.92. The limit of one whole step matters when
        // the bounds have shrunk and the place lies far outside.
        place = bound + std::min ((place - bound) / step, 1.0) * newStep;
        step = newStep;
    }

    double lowest = 0, highest = 1, up = 0, down = 0, step = 0, place = 0;
};
} // namespace

/** A lamp throbs between four photocells, each of which shifts the phase in a range of its own. */
class SESP_UniVibePhaser final : public FxMonoCore<float>
{
public:
    void reset() override
    {
        for (auto* filter : { &highShelf, &lowShelf, &highPass, &lamp })
            filter->reset();
        for (auto& stage : stages)
            stage.state = 0;
        pulse.reset();
    }

private:
    struct Stage
    {
        FxLookupTable<float> photocell;
        float state = 0;
    };

    void prepare() override
    {
        const double rate = getSampleRate();
        using Filter = FxFirstOrderFilter;
        highShelf.design ({ rate, Filter::highShelf, 15000, 1, 0.5 });
        lowShelf.design ({ rate, Filter::lowShelf, 120, 1, 0.70794576 });
        highPass.design ({ rate, Filter::highPass, 10 });
        lamp.design ({ rate, Filter::lowPass, 15 });
        pulse = {};

        for (size_t i = 0; i < stages.size(); ++i)
        {
            std::array<double, 256> curve;
            // The rate is worked into the table, so process() needs no correction, but a new
            // sample rate needs new tables. At a scale of 2 a coefficient of 1 becomes 2 / (4 -
            // 1), about 0.667: k / (2 - k), the tangent that sets the turning frequency, falls
            // from 1 to 0.5.
            for (size_t k = 0; k < curve.size(); ++k)
                curve[k] = scaleCoefficient (interpolateMonotone (stageCurves[i], (double) k), getRateScale (rate));
            stages[i].photocell.build<double> (curve, 0, brightest, { .isCentred = false });
        }
    }

    /** The coefficient that turns the phase around the same frequency at a rate so many times higher. */
    static double scaleCoefficient (double k, int scale) { return 2 * k / (2 * scale + k * (1 - scale)); }

    void design() override
    {
        // Alone, the shifted sound is a vibrato.
        dry = 0.63095737f * (1 - vibrato.get());
        // With the switch at 0 the mix is about 0.63 dry and 0.51 wet, at 1 it is 0 and 0.65.
        wet = 0.5139187f + vibrato.get() * (0.6469853f - 0.5139187f);

        if (speed.hasChanged() || depth.hasChanged())
        {
            // 0.13157895 is 1 / 7.6, the width of the range from 1 to 8.6 Hz.
            const float hz = speed.get(), d = depth.get(), s = read (speedCurve, (hz - 1) * 0.13157895f);
            span = read (speedSpan, s) * 2 * read (depthSpan, d);
            // Half the span is taken off, so the swing lies evenly around the sum of the two
            // offsets. At full depth and 1 Hz the span is 1 * 2 * 5.2 = 10.4 and the offset 9 -
            // 0.5 - 5.2 = 3.3, so the light is aimed from 3.3 to 13.7. At a depth of 0 the span is
            // 0 and the light stands still.
            offset = read (depthOffset, d) + read (speedOffset, s) - 0.5f * span;
            const float half = 0.5f * read (speedWidth, s);
            pulse.set (0.5f - half, 0.5f + half, read (depthRise, d) + read (speedRise, s),
                       (double) hz / getSampleRate());
        }
    }

    float process (float x) override
    {
        float y = highPass.process (lowShelf.process (highShelf.process (x)));
        const float place = std::clamp (pulse.advance(), 0.0f, 1.0f), square = place * place;
        // The bend is flat at both ends, so the light slows down before it turns: a place of 0.5
        // gives 0.25 * 1.75 = 0.4375. The low-pass also softens the jump when a knob changes the
        // span or the offset.
        const float light = lamp.process (square * (2 - square) * span + offset);
        for (auto& stage : stages)
        {
            // One memory makes the all-pass: the old state minus the pole times the new one. Both
            // lines below need the old state, so it is overwritten last. The extra 0.05 of the
            // input tips the gain to 0.95 at the lowest frequencies and 1.05 at the highest, about
            // 0.81 and 1.22 after four stages.
            const float pole = 1 - stage.photocell.evaluate (light);
            const float state = y + pole * stage.state;
            y = stage.state - pole * state - 0.05f * y;
            stage.state = state;
        }
        return (wet * y + dry * x) * volume.get();
    }

    static float isNotZero (float kind) { return fxKind (kind) != 0 ? 1.0f : 0.0f; }

    FxSetting<float> volume{ *this, "fVolume", 1, fxGlide }, depth{ *this, "fDepth", 0.5 };
    FxSetting<float> speed{ *this, "fLFORate", 3.5 }, vibrato{ *this, "iMode", 0, fxGlide, isNotZero };
    FxSetting<float> syncOn{ *this, "iSync", 0 }, noteLength{ *this, "iSyncIndex", 10 }, tempo{ *this, "fTempo", 120 };
    // Members are initialised in the order of their declaration, so this has to stay below the
    // settings it is built from.
    FxTempoSync<float> sync{ *this, speed, { syncOn, noteLength, tempo }, FxTempoSync<float>::hertz,
                             1,     8.6f,  FxTempoSync<float>::takesOver };

    FxFirstOrderFilter highShelf, lowShelf, highPass, lamp;
    std::array<Stage, 4> stages;
    SkewedTriangle pulse;
    float span = 0, offset = 0; ///< of the lamp's brightness
    float dry = 1, wet = 0;
};

void registerUnivibePhaserSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_UniVibePhaser> (registry, "univibe_phaser_SESP_circuit",
                                      { "UniVibe Phaser", "SESPFXModels", "UniVibe Phaser Circuit", "220620" });
}
