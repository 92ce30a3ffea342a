/*
 * Distorts with a high-gain feedback loop in front of a clipper. The gain knob goes through
 * designLoop(), which derives the gains and shelves of the loop and blends two neighbouring rows
 * of the tables. process() follows the loudness of the raw input, turns it into a touch and looks
 * up how much feedback passes the shelves, while the straight feedback depends on the gain knob
 * alone. The loop runs at the oversampled rate and carries its state in last from one step to the
 * next.
 */
#include "dsp/breakpoints.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxfilters.h"
#include "fx/fxmeancurve.h"
#include "fx/fxoversampler.h"

static constexpr Breakpoint inputGain[] = {
    { 0, 2 },   { 0.1, 2 },      { 0.2, 2 },     { 0.275, 2.2 }, { 0.35, 2.6 },
    { 0.5, 3 }, { 0.65, 3.818 }, { 0.8, 4.851 }, { 0.9, 8.884 }, { 1, 16.917 }
};
// Scales the open-loop gain of 98 dB. At gain 0 it leaves 79433 * 0.022 = 1748, at gain 1 the
// whole 79433.
static constexpr Breakpoint loopGain[] = { { 0, 0.022 },  { 0.05, 0.023 }, { 0.1, 0.03 }, { 0.15, 0.07 },
                                           { 0.2, 0.23 }, { 0.275, 0.45 }, { 0.35, 0.9 }, { 0.5, 0.95 },
                                           { 0.65, 1 },   { 0.8, 1 },      { 0.9, 1 },    { 1, 1 } };
// Sets the divisor in designLoop(), from 1 + 2306.27 * 0.004 = 10.2 at gain 0 to 2146 at gain 1.
// It grows more than loopGain does, so the scale of the feedback ends at 37 after starting at 171.
static constexpr Breakpoint feedbackRatio[] = { { 0, 0.004 },    { 0.05, 0.0055 },  { 0.1, 0.007 },  { 0.15, 0.009 },
                                                { 0.2, 0.012 },  { 0.275, 0.0196 }, { 0.35, 0.045 }, { 0.5, 0.0825 },
                                                { 0.65, 0.156 }, { 0.8, 0.57 },     { 0.9, 0.83 },   { 1, 0.93 } };
static constexpr Breakpoint shelfFactor[] = { { 0, 1 },   { 0.05, 1 }, { 0.1, 1.807 }, { 0.2, 1 }, { 0.35, 1 },
                                              { 0.5, 1 }, { 0.65, 1 }, { 0.8, 1 },     { 0.9, 1 }, { 1, 1 } };
static constexpr Breakpoint shelfHz[] = { { 0, 20 },     { 0.1, 40 },  { 0.2, 55 },  { 0.35, 125 }, { 0.5, 220 },
                                          { 0.65, 280 }, { 0.8, 300 }, { 0.9, 320 }, { 1, 320 } };
// Gives the row of the tables, with a fraction between rows. The last place stays just under 9,
// because designLoop() also reads the row after it, and a 9 would send it past the tenth and last
// row.
static constexpr Breakpoint rowPlace[] = { { 0, 0 },   { 0.1, 1 },  { 0.2, 2 }, { 0.275, 3 }, { 0.35, 4 },
                                           { 0.5, 5 }, { 0.65, 6 }, { 0.8, 7 }, { 0.9, 8 },   { 1, 8.999999 } };
static constexpr Breakpoint trebleHz[] = { { 0, 1000 },   { 0.1, 1500 }, { 0.15, 1750 }, { 0.2, 2000 },
                                           { 0.3, 2400 }, { 0.4, 2800 }, { 0.5, 3200 },  { 0.6, 3600 },
                                           { 0.7, 4200 }, { 0.8, 5000 }, { 0.9, 10000 }, { 1, 15000 } };
// Multiplies bassHz to give the corner of a high-pass, so more bass means a lower corner. At gain
// 0.5, bass 0 gives 4 * 300 = 1200 Hz and bass 1 gives 0.25 * 300 = 75 Hz.
static constexpr Breakpoint bassFactor[] = { { 0, 4 }, { 0.5, 1 }, { 1, 0.25 } };
// Rises with the gain, so that the lows are thinned out before they reach a harder driven clipper.
static constexpr Breakpoint bassHz[] = { { 0, 120 }, { 0.2, 150 }, { 0.5, 300 }, { 0.8, 800 }, { 1, 1020 } };
static constexpr Breakpoint volumeTaper[] = { { 0, 0 }, { 0.5, 0.125 }, { 1, 0.5 } };

// How hard the strings are struck, 0 to 10, by the loudness: 128 values from 0 to 0.5.
static constexpr double touchMap[] = {
    0.8877841, 2.620474, 3.5186,   4.13519,  4.540823, 4.946456, 5.19375,  5.416964, 5.640179, 5.863393, 6.049693,
    6.177766,  6.30584,  6.433914, 6.561988, 6.690061, 6.818135, 6.946209, 7.03776,  7.102865, 7.167969, 7.233073,
    7.298177,  7.363281, 7.428385, 7.49349,  7.558594, 7.623698, 7.688802, 7.753906, 7.81901,  7.884115, 7.949219,
    8.007673,  8.04255,  8.077427, 8.112305, 8.147182, 8.182059, 8.216936, 8.251814, 8.286691, 8.321568, 8.356445,
    8.391323,  8.4262,   8.461077, 8.495954, 8.530831, 8.565709, 8.600586, 8.635463, 8.67034,  8.705218, 8.740095,
    8.774972,  8.809849, 8.844727, 8.879604, 8.914481, 8.949358, 8.984235, 9.008297, 9.023438, 9.038578, 9.053719,
    9.068859,  9.084,    9.09914,  9.114281, 9.129421, 9.144562, 9.159702, 9.174843, 9.189983, 9.205124, 9.220264,
    9.235405,  9.250545, 9.265686, 9.280826, 9.295967, 9.311107, 9.326248, 9.341388, 9.356529, 9.371669, 9.38681,
    9.40195,   9.417091, 9.432231, 9.447372, 9.462512, 9.477653, 9.492793, 9.507934, 9.523074, 9.538215, 9.553355,
    9.568496,  9.583636, 9.598777, 9.613917, 9.629058, 9.644198, 9.659339, 9.674479, 9.68962,  9.70476,  9.719901,
    9.735041,  9.750182, 9.765322, 9.780463, 9.795603, 9.810744, 9.825884, 9.841025, 9.856165, 9.871306, 9.886446,
    9.901587,  9.916727, 9.931868, 9.947008, 9.962149, 9.977289, 9.99243
};

// How much of the feedback goes through the shelves: a row for each place of the gain knob, by the touch.
static constexpr double feedbackShares[10][11] = { { 0.1, 0.1, 0.1, 0.1, 0.1, 0.1, 0.1, 0.1, -0.15, 0.3, 0.3 },
                                                   { 0.9, 0.8, 0.75, 0.7, 0.6, 0.5, 0.4, 0.3, 0, 0.42, 0.42 },
                                                   { 1, 1, 1, 1, 0.825, 0.7, 0.7, 0.7, 0.25, 0.05, 0.05 },
                                                   { 1, 1, 1, 0.95, 0.8125, 0.65, 0.6, 0.35, 0.14, 0.03, 0.03 },
                                                   { 1, 1, 1, 0.9, 0.8, 0.6, 0.4, 0.2, 0.1, 0.03, 0.03 },
                                                   { 0.95, 0.91, 0.9, 0.8, 0.64, 0.47, 0.23, 0.1, 0.03, 0.03, 0.03 },
                                                   { 0.85, 0.8, 0.65, 0.6, 0.5, 0.25, 0.15, 0.08, 0.05, 0.05, 0.03 },
                                                   { 0.7, 0.65, 0.6, 0.4, 0.33, 0.25, 0.15, 0.15, 0.08, 0.05, 0.03 },
                                                   { 0.6, 0.6, 0.5, 0.42, 0.3, 0.21, 0.13, 0.1, 0.035, 0.03, 0.03 },
                                                   { 0.75, 0.65, 0.65, 0.5, 0.35, 0.25, 0.15, 0.12, 0.05, 0.03,
                                                     0.03 } };

// By row.
static constexpr double directFeedback[] = { 2, 1.5, 0.7, 0.5, 0.5, 0.7, 1, 1.5, 2, 2 };
// Make-up for the low rows, where loopGain leaves the clipper little to work with.
static constexpr double outputGains[] = { 2, 1.8, 1.5, 1.1, 1, 1, 1, 1, 1, 1 };

// The curve is uneven: 0 gives 0.136824, and the ends lie at -1.46 and 1.49. The two blockers take
// out the offset that this leaves.
static constexpr Breakpoint softCurve[] = { { -6, -1.464148 }, { -4, -1.256958 },   { -2, -0.876102 },
                                            { -1, -0.528988 }, { -0.5, -0.262287 }, { 0, 0.136824 },
                                            { 0.5, 0.443681 }, { 1, 0.660069 },     { 2, 0.957305 },
                                            { 3, 1.155561 },   { 4, 1.298026 },     { 6, 1.488782 } };

/** A loop with an enormous gain, which two feedbacks hold. How hard the strings are struck steers both, so that the
    pedal cleans up under soft hands. */
template <typename T>
class SESP_DC_Distortion final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        for (auto* filter :
             { &bassCut, &inverseShelf, &shelf, &loopFilter, &trebleCut, &blocker, &secondBlocker, &top })
            filter->reset();
        for (auto* smoother : { &touch, &shelvedFeedback, &straightFeedback, &makeUp })
            smoother->reset();
        oversampler.reset();
        clipper.reset();
        // The loop reads last before writing it, so an old value would leak into the next sound.
        last = 0;
    }

private:
    void prepare() override
    {
        const T rate = this->getSampleRate();
        oversampler.design (rate);
        // At 5 Hz this follows the loudness of a note rather than the swings of its wave.
        touch.design (rate, 5);
        // These run once per input sample, outside the oversampled loop, so they take the plain
        // rate. They round off the steps when the touch or the gain knob moves.
        for (auto* smoother : { &shelvedFeedback, &straightFeedback, &makeUp })
            smoother->design (rate, 36.64);
        // With so low a corner the filter acts much like an integrator, and feedback widens its
        // band. A straight feedback of 276 alone lowers its gain to about 1/277 and lifts the
        // corner to about 2.5 * 277 = 693 Hz.
        loopFilter.design ({ oversampler.getRate(), FxFirstOrderFilter::lowPass, 2.5 });
        blocker.design ({ rate, FxFirstOrderFilter::highPass, 7.5 });
        secondBlocker.design ({ rate, FxFirstOrderFilter::highPass, 2.125 });
        top.design ({ rate, FxFirstOrderFilter::lowPass, 6000 });

        touchTable.template build<double> (touchMap, 0, 0.5, { .isCentred = false });
        FxLookupTable<T> softClipper;
        softClipper.template build<double> (sampleMonotone (softCurve), -6, 6, { .bias = -0.5 });
        clipper.setCurve (softClipper);
        clipper.append ({ .kind = 9, .bias = 0.6, .inputScale = 4, .outputGain = 0.25 });
    }

    void design() override
    {
        const T rate = this->getSampleRate();
        if (gain.hasChanged())
            designLoop (gain.get());
        if (treble.hasChanged())
            trebleCut.design ({ oversampler.getRate(), FxFirstOrderFilter::lowPass,
                                interpolateBreakpoints (trebleHz, treble.get()) });
        if (bass.hasChanged() || gain.hasChanged())
            bassCut.design (
                { rate, FxFirstOrderFilter::highPass,
                  interpolateBreakpoints (bassFactor, bass.get()) * interpolateBreakpoints (bassHz, gain.get()) });
        // The two constants make 1.442, so the level is 0.18 at the middle of the knob and 0.72 at
        // its end.
        if (volume.hasChanged())
            level = T (3.136 * 0.4597 * interpolateBreakpoints (volumeTaper, volume.get()));
    }

    // Needs the oversampler designed first, since both shelves run inside the loop. At 0.5 the
    // divisor is 1 + 2306.27 * 0.0825 = 191.3, gainAfter is 79433 * 0.95 = 75461 and the scale is
    // their quotient, 394.5.
    void designLoop (double knob)
    {
        constexpr double openLoopGain = 79432.82347242821;
        const double divisor = 1 + 2306.2730627306273 * interpolateBreakpoints (feedbackRatio, knob);
        const double gainAfter = openLoopGain * interpolateBreakpoints (loopGain, knob);
        inputLevel = T (interpolateBreakpoints (inputGain, knob));
        clipperDrive = T (gainAfter);

        const double scale = gainAfter / divisor;
        shelf.design ({ oversampler.getRate(), FxFirstOrderFilter::lowShelf, interpolateBreakpoints (shelfHz, knob),
                        scale, interpolateBreakpoints (shelfFactor, knob) / divisor });
        inverseShelf.design (
            { oversampler.getRate(), FxFirstOrderFilter::inverseLowShelf, 180, 1, knob > 0.05 ? 1 / divisor : 0.35 });

        const double place = interpolateBreakpoints (rowPlace, knob);
        // The whole part picks the row and the fraction the share of the next one. A place of 6.5
        // takes half of each, so directFeedback gives 0.5 * 1 + 0.5 * 1.5 = 1.25.
        const auto row = (std::size_t) place;
        const auto blend = [f = place - (double) row] (double a, double b) { return (1 - f) * a + f * b; };
        double shares[std::size (feedbackShares[0])];
        for (std::size_t i = 0; i < std::size (shares); ++i)
            shares[i] = blend (feedbackShares[row][i], feedbackShares[row + 1][i]);
        // Eleven shares over 0 to 10 put one on each whole step of touch. The values of touchMap
        // stay between 0.89 and 9.99, inside this range.
        shareTable.template build<double> (shares, 0, 10, { .isCentred = false });
        // At 0.5 this is 394.5 * 0.7 = 276. process() smooths it before use.
        straight = T (scale * blend (directFeedback[row], directFeedback[row + 1]));
        output = T (blend (outputGains[row], outputGains[row + 1]));
    }

    T process (T x) override
    {
        // The loudness is taken before inputLevel, so turning up the gain does not pass for harder
        // playing.
        const T strength = touchTable.evaluate (touch.process (std::abs (x)));
        // From row 2 upwards the share falls or holds as the touch grows. Soft playing therefore
        // gets more feedback and less gain, and stays cleaner.
        const T shelved = shelvedFeedback.process (shareTable.evaluate (strength));
        const T unshelved = straightFeedback.process (straight);
        const T afterwards = makeUp.process (output);

        x = oversampler.process (bassCut.process (inputLevel * x),
                                 [&] (T u)
                                 {
                                     // Here last still holds the previous step. That delay closes
                                     // the loop without an equation to solve, and the raised rate
                                     // keeps it short.
                                     const T back = shelved * shelf.process (inverseShelf.process (last));
                                     last = loopFilter.process (u - unshelved * last - back);
                                     // The clipper stands outside the loop: last goes back
                                     // unclipped, so both feedbacks work on the linear signal.
                                     return trebleCut.process (clipper.process (clipperDrive * last));
                                 });
        return level * top.process (secondBlocker.process (blocker.process (afterwards * x)));
    }

    FxSetting<T> gain{ *this, "fGain", 0.5, 0.425 }, treble{ *this, "fTreble", 0.5, fxGlide };
    FxSetting<T> bass{ *this, "fBass", 0.5, fxGlide }, volume{ *this, "fVolume", 0.5, fxGlide };

    FxOversampler<T> oversampler;
    FxFirstOrderFilter bassCut, inverseShelf, shelf, loopFilter, trebleCut, blocker, secondBlocker, top;
    FxOnePoleLowpass touch, shelvedFeedback, straightFeedback, makeUp;
    FxLookupTable<T> touchTable, shareTable;
    FxMeanCurve<T> clipper;
    T inputLevel = 0, clipperDrive = 0, straight = 0, output = 0, level = 0;
    // Has to outlive the call, because the first oversampled step of the next sample feeds it
    // back.
    T last = 0;
};

void registerDcDistortionCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_DC_Distortion> (registry, "DcDistortion_circuit",
                                      { "DC Distortion", "SESPFXModels", "DC Distortion Circuit", "220704" });
}
