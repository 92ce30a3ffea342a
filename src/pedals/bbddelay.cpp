/*
 * Sums both channels into one echo and adds it to each dry side. The signal is saturated, joined
 * by the feedback, compressed, filtered and written to a delay line whose reading point swings;
 * what comes back is saturated, filtered and expanded again. design() translates knobs into these
 * stages by tables of measured-looking points, while playEcho() runs them sample by sample. The
 * feedback is kept in fedBack until the next sample, so the order of steps there matters.
 */
#include "dsp/breakpoints.h"
#include "dsp/monotonecurve.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxdelayline.h"
#include "fx/fxenvelope.h"
#include "fx/fxfilters.h"
#include "fx/fxlookuptable.h"
#include "fx/fxmixlaw.h"
#include "fx/fxoversampler.h"
#include "fx/fxtemposync.h"
#include "pedals/echoes.h"

namespace
{
// What the knobs do.
constexpr Breakpoint mixCurve[] = { { 0, 0.00027 },  { 0.1, 0.00072 }, { 0.2, 0.0195 }, { 0.275, 0.145 },
                                    { 0.35, 0.248 }, { 0.425, 0.376 }, { 0.5, 0.526 },  { 0.575, 0.645 },
                                    { 0.65, 0.754 }, { 0.8, 0.942 },   { 0.9, 0.962 },  { 1, 1 } };
// Rises slowly at first: at 0.65 it is still below 0.13, and most of the gain comes in the last
// third, ending at 0.895.
constexpr Breakpoint feedbackCurve[] = { { 0, 0.00001 },     { 0.1, 0.0003 }, { 0.2, 0.00121 },  { 0.35, 0.0047 },
                                         { 0.425, 0.00631 }, { 0.5, 0.0806 }, { 0.575, 0.0985 }, { 0.65, 0.1274 },
                                         { 0.725, 0.22 },    { 0.8, 0.3686 }, { 0.85, 0.642 },   { 0.9, 0.8113 },
                                         { 1, 0.895 } };
// Holds 600 Hz back further as the feedback rises, where each repeat passes the filter with less
// loss elsewhere.
constexpr Breakpoint feedbackPeakCurve[] = {
    { 0, 0.9440609 }, { 0.75, 0.9440609 }, { 0.85, 0.9225714 }, { 0.9, 0.8413951 }, { 1, 0.8413951 }
};
constexpr Breakpoint depthCurve[] = { { 0, 5 },         { 0.1, 12 },     { 0.15, 520 },   { 0.2, 6500 },
                                      { 0.275, 8500 },  { 0.35, 14300 }, { 0.5, 18200 },  { 0.65, 21863 },
                                      { 0.725, 36900 }, { 0.8, 54500 },  { 0.85, 59200 }, { 0.9, 63200 },
                                      { 0.95, 65500 },  { 1, 66700 } };

// What the input gain does: the pot in ohms, and how hard it drives the stages behind it.
constexpr Breakpoint gainPotCurve[] = { { 0, 25 },       { 0.1, 550 },    { 0.2, 13060 },  { 0.3, 38700 },
                                        { 0.4, 63670 },  { 0.5, 104700 }, { 0.6, 172000 }, { 0.7, 268000 },
                                        { 0.8, 458000 }, { 0.9, 706000 }, { 1, 1130000 } }; // ohms
// Used to the fourth power: 0.98 becomes about 0.92, and 0.85 about 0.52.
constexpr Breakpoint couplingCurve[] = { { 0, 0.985 },    { 0.1, 0.985 }, { 0.15, 0.985 }, { 0.2, 0.985 },
                                         { 0.275, 0.98 }, { 0.35, 0.98 }, { 0.5, 0.98 },   { 0.65, 0.97 },
                                         { 0.8, 0.95 },   { 0.9, 0.9 },   { 1, 0.85 } };
constexpr Breakpoint driveCurve[] = { { 0, 1 },         { 0.1, 0.89 },   { 0.15, 0.85 }, { 0.2, 0.791 },
                                      { 0.275, 0.791 }, { 0.35, 0.791 }, { 0.5, 0.707 }, { 0.65, 0.707 },
                                      { 0.8, 0.707 },   { 0.9, 0.75 },   { 1, 0.75 } };
constexpr Breakpoint expanderCurve[] = { { 0, 1.1 },      { 0.1, 1.05 },  { 0.15, 1 },    { 0.2, 1.26 },
                                         { 0.275, 1.31 }, { 0.35, 1.41 }, { 0.5, 1.124 }, { 0.65, 0.794 },
                                         { 0.8, 1 },      { 0.9, 1.189 }, { 1, 1.122 } };

// What the delay time does: a slower clock asks for lower filters.
constexpr Breakpoint positionCurve[] = { { 0, 0 },        { 0.009, 0.05 },  { 0.028, 0.1 },  { 0.097, 0.15 },
                                         { 0.167, 0.2 },  { 0.287, 0.275 }, { 0.399, 0.35 }, { 0.58, 0.5 },
                                         { 0.747, 0.65 }, { 0.908, 0.8 },   { 0.985, 0.9 },  { 1, 1 } };
constexpr Breakpoint levelCurve[] = { { 0, 0.841 }, { 0.1, 0.841 }, { 0.2, 0.891 }, { 0.35, 0.871 },
                                      { 0.5, 1 },   { 0.9, 0.966 }, { 1, 0.933 } };
constexpr Breakpoint filterHzCurve[] = { { 0, 3280 },    { 0.1, 3280 }, { 0.2, 3880 }, { 0.275, 3880 },
                                         { 0.35, 3850 }, { 0.5, 3730 }, { 0.9, 3780 }, { 1, 3780 } };
constexpr Breakpoint filterQCurve[] = { { 0, 0.93 },    { 0.1, 0.93 },  { 0.2, 0.93 }, { 0.35, 0.92 },
                                        { 0.5, 0.825 }, { 0.9, 0.825 }, { 1, 0.825 } };
// The share of the delayed signal that slips past the two filters behind the line.
constexpr Breakpoint bleedCurve[] = { { 0, 0.085 },   { 0.1, 0.085 },  { 0.2, 0.09 },  { 0.35, 0.1 },
                                      { 0.5, 0.027 }, { 0.75, 0.025 }, { 0.9, 0.045 }, { 1, 0.05 } };
constexpr Breakpoint peakCurve[] = { { 0, 1 },           { 0.1, 1 },         { 0.2, 1 },      { 0.275, 1 },
                                     { 0.5, 0.8709636 }, { 0.9, 0.8709636 }, { 1, 0.8709636 } };
constexpr Breakpoint toneCurve[] = { { 0, 4200 }, { 0.2, 4200 }, { 0.35, 4200 }, { 0.5, 15000 }, { 1, 15000 } };

// How far the compressor and the expander open, over the size of the signal. Both are nearly powers of it, so they are
// smooth on logarithmic scales; the first point of each continues its slope.
constexpr Breakpoint compressorPoints[] = {
    { 0.00024, 16 }, { 32.0 / 255, 1.14411 }, { 64.0 / 255, 0.830879 }, { 128.0 / 255, 0.640175 }, { 1, 0.481426 }
};
constexpr Breakpoint expanderPoints[] = {
    { 0.00000013, 0.00001 }, { 32.0 / 255, 0.49 }, { 64.0 / 255, 0.839394 }, { 128.0 / 255, 1.37688 }, { 1, 2.0969 }
};

// Interpolates between the logarithms of the points, so these must all be above 0. The table is
// read by signal level from 0 to 1.
FxLookupTable<float> makeGainTable (std::span<const Breakpoint> points)
{
    std::vector<Breakpoint> logarithmic;
    for (const auto& [x, y] : points)
        logarithmic.push_back ({ std::log (x), std::log (y) });

    std::array<double, 256> gains;
    // Level 0 has no logarithm, so it takes the first point's gain.
    gains[0] = points.front().y;
    for (size_t i = 1; i < gains.size(); ++i)
        gains[i] = std::exp (interpolateMonotone (logarithmic, std::log ((double) i / 255)));

    FxLookupTable<float> table;
    // The entries lie at i / 255, with the first and last exactly on 0 and 1, hence not centred.
    table.build<double> (gains, 0, 1, { .isCentred = false });
    return table;
}

/** The last stage behind the buckets saturates later and softer on its lower side. */
FxLookupTable<float> makeOutputTable()
{
    // Half a table step beyond the outer points of the bend: the last entry lies at 5.1086764 *
    // 1023 / 1024, about 5.1037.
    constexpr double edge = 5.1086764;
    constexpr Breakpoint bend[] = { { -5.1037, -2.0874 }, { -2.5493, -1.3266 }, { -0.5, -0.322 }, { 0.005, 0.00438 },
                                    { 0.5, 0.326 },       { 2.5593, 1.6298 },   { 5.1037, 3.622 } };
    std::array<double, 1024> curve;
    // Taken in the middle of each step. The bend is uneven, so the curve ends near -0.970 below
    // and 0.999 above.
    for (size_t i = 0; i < curve.size(); ++i)
        curve[i] = std::tanh (interpolateMonotone (bend, edge * (2 * ((double) i + 0.5) / (double) curve.size() - 1)));

    FxLookupTable<float> table;
    table.build<double> (curve, -edge, edge, {});
    return table;
}

/** How the clock of the buckets swings: the slope of the delay over one turn, from 0 down to -0.975 and back. */
constexpr double swingDepth = 0.9748844, swingMean = -0.50048244;

// Over a turn s averages 1/2 and s * (1 - s) averages 1/8, so the mean is -swingDepth * (1/2 +
// width / 8). Solved for swingMean, that gives a width of about 0.107.
FxLookupTable<float> makeSwingTable()
{
    // Wider than a sine by as much as the mean asks for; else the delay would creep away.
    constexpr double width = 8 * (-swingMean / swingDepth - 0.5);
    std::array<double, 256> curve;
    for (size_t i = 0; i < curve.size(); ++i)
    {
        const double s = 0.5 - 0.5 * std::cos (6.283185307179586 * (double) i / 255);
        curve[i] = -swingDepth * (s + width * s * (1 - s));
    }
    FxLookupTable<float> table;
    table.build<double> (curve, 0, 1, {});
    return table;
}

float read (std::span<const Breakpoint> curve, float x) { return (float) interpolateBreakpoints (curve, x); }
} // namespace

/** An echo whose sound is handed on from bucket to bucket: dull, noisy, squeezed on its way in and spread on its way
   out, and never quite steady. */
class SESP_BBDDelay final : public FxStereoCore<float>
{
public:
    void reset() override
    {
        inputHighPass.reset();
        line.reset();
        for (auto* filter :
             { &beforeLine, &afterLine[0], &afterLine[1], &outputPeak, &feedbackPeaks[0], &feedbackPeaks[1] })
            filter->reset();
        for (auto* filter : { &beforeLineToo, &bias, &outputShelf, &outputHighPass, &tone, &feedbackShelf,
                              &feedbackHighPass, &hissShelf })
            filter->reset();
        feedbackLowPass.reset();
        oversampler.reset();
        compressor.reset();
        expander.reset();
        // These stand in for the state of filters worked out by hand in playEcho() and
        // playOutputStage(), which no filter's reset() would clear.
        lastInput = lastCoupled = lastRead = fedBack = 0;
        phase = swing = correction = 0;
        turnSamples = 0;
        // A fixed seed makes the hiss the same after each reset.
        random.setSeed (1);
    }

private:
    void prepare() override
    {
        const double rate = getSampleRate();
        // Five seconds, well beyond the longest delay of 1.52 s, leave room for the swing.
        line.prepare ((size_t) std::lround (5 * rate) + 1);
        oversampler.design (rate);
        inputTable.update ({ .kind = 8 });
        outputTable = makeOutputTable();
        compressorTable = makeGainTable (compressorPoints);
        expanderTable = makeGainTable (expanderPoints);
        swingTable = makeSwingTable();

        using First = FxFirstOrderFilter;
        inputHighPass.design ({ rate, First::highPass, 15, 0.825 });
        // Eases the constant bias of the output stage in over a fraction of a second after a
        // reset, instead of letting it step.
        bias.design ({ rate, First::lowPass, 0.5 });
        coupling.design ({ rate, First::highPass, 400 });
        outputShelf.design ({ rate, First::lowShelf, 500, 1, 1.122 });
        outputHighPass.design ({ rate, First::highPass, 33.8 });
        feedbackShelf.design ({ rate, First::lowShelf, 65, 1, 0.556 });
        feedbackHighPass.design ({ rate, First::highPass, 15 });
        hissShelf.design ({ rate, First::lowShelf, 100, 1, 5.623413 });
        feedbackLowPass.design (rate, 1920);
        feedbackPeaks[0].design ({ rate, FxBiquad::peak, 1500, 0.749894202, 0.6 });
        compressor.design (getSampleRate(), 10, 100);
        expander.design (getSampleRate(), 35, 120);
    }

    void design() override
    {
        if (inputGain.hasChanged())
            designInput();
        if (delay.hasChanged())
            designDelay();
        // Comes after designDelay(), which sets bucketLevel.
        if (inputGain.hasChanged() || delay.hasChanged())
            expanderGain = read (expanderCurve, inputGain.get()) * bucketLevel;

        if (feedback.hasChanged())
        {
            feedbackGain = read (feedbackCurve, feedback.get());
            feedbackPeaks[1].design (
                { getSampleRate(), FxBiquad::peak, 600, read (feedbackPeakCurve, feedback.get()), 0.6 });
        }

        // Built afresh on each call, so the factors below do not pile up. It needs the inputLevel
        // set by designInput() above.
        mixed = FxMixLaw<float>::equalPower (read (mixCurve, mix.get()));
        mixed.dry *= inputLevel * 0.927795f;
        mixed.wet *= 0.3975461f;

        turnStep = (double) speed.get() / getSampleRate();
        // A new speed is taken at once if the turn has barely begun; otherwise it waits for the
        // end of the turn in moveClock(), so that the swing closes at the speed it started with.
        if (turnSamples < controlInterval)
            currentStep = turnStep;
        // Faster swings get a gentler slope: at 3.31 Hz the factor is 0.669. A depth of 0.5 then
        // gives 18200 * 0.669 * 1.5e-6, about 0.018, where depthScale is 1.
        swingGain = read (depthCurve, depth.get()) * (1 - 0.1f * speed.get()) * depthScale * 1.5e-6f;
        hissLevel = hiss.getKind() != 0 ? 5.62e-5f : 0.0f;
    }

    void designInput()
    {
        const float ohms = read (gainPotCurve, inputGain.get()) + 21700;
        // From about 0.17 with the knob at 0 to 8.9 at 1. The dry sound is scaled by it too.
        inputLevel = ohms / 129000;
        // More resistance means a lower corner: about 5.1 kHz at full gain. With the knob at 0 the
        // formula gives some 271 kHz, so half the sample rate limits it.
        inputLowPass.design (192000, std::min (5.8946273e9f / ohms, getSampleRate() * 0.5f));
        couplingShare = std::pow (read (couplingCurve, inputGain.get()), 4.0f);
        drive = read (driveCurve, inputGain.get());
    }

    void designDelay()
    {
        const float seconds = delay.get() * 0.001f;
        delaySamples.follow (delay, getSampleRate(), isStarting());
        // Lets the swing's offset shrink a little with each change of the delay.
        swing *= 0.99f;

        // Two chips share the range; around 0.38 s the one hands over to the other.
        const float first = (std::min (seconds, 0.38f) - 0.032f) * 2.8735633f;
        // Each chip's range is stretched to 0 to 1: the first from 0.032 to 0.38 s, the second
        // from about 0.18 at 0.38 s to 1 at 1.52 s.
        const float second = std::max (seconds, 0.38f) * 0.7183908f - 0.09195403f;
        // Crossfades from 0.36 to 0.4 s. At 0.38 s the share is 0.5, so 1 and 0.18 meet at about
        // 0.59.
        const float share = std::clamp ((seconds - 0.36f) * 25, 0.0f, 1.0f);
        const float position = read (positionCurve, first + share * (second - first));
        // Short delays swing less: about 0.39 at 32 ms, growing to the full 1 from roughly 0.56 s
        // on.
        depthScale = std::min (1.0f, 0.5f + 2 * (seconds * 0.5747127f - 0.073563226f));

        const double rate = getSampleRate(), hz = read (filterHzCurve, position), q = read (filterQCurve, position);
        beforeLine.design ({ rate, FxBiquad::lowPass, hz, 1, q });
        beforeLineToo.design ({ rate, FxFirstOrderFilter::lowPass, hz });
        afterLine[0].design ({ rate, FxBiquad::lowPass, hz, 1, q });
        afterLine[1].design ({ rate, FxBiquad::lowPass, hz + 140, 1, q });
        outputPeak.design ({ rate, FxBiquad::peak, 1500, read (peakCurve, position), 0.7 });
        tone.design ({ rate, FxFirstOrderFilter::lowPass, read (toneCurve, position) });
        bucketLevel = read (levelCurve, position);
        bleed = read (bleedCurve, position);
    }

    void process (float& left, float& right) override
    {
        // The echo is the same on both sides; the dry sound keeps its stereo.
        const float echo = playEcho (inputHighPass.process (left + right)) * mixed.wet;
        left = left * mixed.dry + echo;
        right = right * mixed.dry + echo;
    }

    float playEcho (float x)
    {
        const float driven = oversampler.process (x,
                                                  [this] (float u)
                                                  {
                                                      // A one-pole low pass written out, because its
                                                      // feedback takes the saturated output and not the
                                                      // plain filtered one.
                                                      const double filtered =
                                                          inputLowPass.b0 * double (inputLevel * u) -
                                                          inputLowPass.a1 * double (lastInput);
                                                      return lastInput = inputTable.evaluate ((float) filtered);
                                                  });

        // fedBack comes from the previous sample, as this one's echo is not known yet.
        const float sent = (driven - feedbackGain * fedBack) * 1.1220185f;
        // The gain follows the level: an envelope of 32/255 is raised by 1.14, one of 128/255
        // lowered to 0.64. The expander works the other way round, with 0.49 and 1.38.
        const float squeezed = compressorTable.evaluate (compressor.follow (std::abs (sent))) * sent;
        line.store (beforeLineToo.process (beforeLine.process (squeezed)));
        moveClock();
        const float behind = delaySamples.next();
        // Besides the swing, a small extra delay shrinks as the delay grows: at 48 kHz, 32 ms are
        // 1536 samples and add 10.7, while a second adds 0.34. The lower limit on the delay keeps
        // the divisor away from 0.
        const float output = playOutputStage (line.readLinear (swing + 16384 / behind + behind));
        line.advance();

        const float filtered = afterLine[1].process (afterLine[0].process (output)) + bleed * output;
        const float spread =
            expanderTable.evaluate (expander.follow (std::abs (filtered * 0.447f))) * filtered * expanderGain;
        // Joins behind the expander, so silence does not close it off, and it goes round with the
        // feedback. White noise from -1 to 1 is scaled to about -85 dB before the shelf lifts its
        // lows.
        const float noise = hissLevel > 0 ? hissShelf.process (hissLevel * (2 * random.nextFloat() - 1)) : 0.0f;
        const float wet = spread + noise;

        // Branches off before the output filters, so those colour each repeat once instead of
        // again on every round.
        const float returned = feedbackPeaks[1].process (feedbackPeaks[0].process (feedbackLowPass.process (wet)));
        fedBack = feedbackHighPass.process (feedbackShelf.process (returned));
        return tone.process (outputHighPass.process (outputShelf.process (outputPeak.process (wet))));
    }

    /** Swings the delay around its middle. What it has wandered off after a turn is taken back in the next one. */
    void moveClock()
    {
        // Without its mean the slope runs from about +0.5 to -0.47 and sums to nearly nothing over
        // a turn; summed up in swing, it moves the delay out and back.
        const float slope = swingTable.evaluate ((float) phase) - (float) swingMean;
        phase += currentStep;
        if (phase > 1)
        {
            phase -= 1;
            // The length of the finished turn, converted to the speed of the next: twice the speed
            // gives half the samples.
            const auto nextSamples = (float) (turnSamples * currentStep / turnStep);
            // Spreads the return over the whole turn, so it makes no jump. A leftover of +8 over
            // 16000 samples gives -0.00025 each and takes 4 back; a leftover of -8 gets 2 back.
            if (swing != 0 && nextSamples > 0)
                correction = (swing > 0 ? -0.5f : -0.25f) * swing / nextSamples;
            currentStep = turnStep;
            turnSamples = 0;
        }
        else
            ++turnSamples;
        swing += slope * swingGain + correction;
    }

    float playOutputStage (float x)
    {
        x *= 4.2f * drive;
        // A high pass with its memory weakened: at a share of 1 it is the plain filter, and the
        // smaller the share, the more bass gets through.
        const double coupled = (coupling.b1 * lastRead - coupling.a1 * lastCoupled) * couplingShare + coupling.b0 * x;
        lastRead = x;
        lastCoupled = (float) coupled;
        // The drive is divided out again, so it changes how hard the curve is hit and hardly the
        // level of quiet sounds. The bias is added after lastCoupled is stored and stays out of
        // the filter's memory.
        return outputTable.evaluate (bias.process (0.03f) + lastCoupled) / drive;
    }

    static float holdDelay (float ms) { return std::clamp (ms, 32.0f, 1520.0f); }
    static float holdSpeed (float hz) { return std::clamp (hz, 0.01f, 20.0f); }

    FxSetting<float> delay{ *this, "fDelay", 335, 0.425, holdDelay };
    FxSetting<float> feedback{ *this, "fFeedback", 0.4, fxGlide };
    FxSetting<float> mix{ *this, "fMix", 0.45, fxGlide };
    FxSetting<float> inputGain{ *this, "fInGain", 0.707, fxGlide };
    FxSetting<float> speed{ *this, "fLFOSpeed", 3.31, 0, holdSpeed };
    FxSetting<float> depth{ *this, "fLFODepth", 0, fxGlide };
    FxSetting<float> syncOn{ *this, "iSync", 0 };
    FxSetting<float> hiss{ *this, "iHiss", 0 };
    FxSetting<float> unusedTails{ *this, "iTails", 0 };
    FxSetting<float> tempo{ *this, "fTempo", 120 };
    FxSetting<float> noteLength{ *this, "iSyncIndex", 10 };
    // Has the same limits as holdDelay(), so a synced delay stays within the range designDelay()
    // is scaled for.
    FxTempoSync<float> sync{ *this, delay, { syncOn, noteLength, tempo }, FxTempoSync<float>::milliseconds, 32, 1520 };

    FxOversampler<float> oversampler;
    FxFirstOrderFilter inputHighPass;
    FxOnePoleLowpass inputLowPass; ///< only its numbers: the valve sits in its loop
    FxLookupTable<float> inputTable, outputTable, compressorTable, expanderTable, swingTable;
    FxEnvelopeFollower<float> compressor, expander;

    FxBiquad beforeLine, afterLine[2], outputPeak, feedbackPeaks[2];
    // coupling lends its coefficients to playOutputStage() and is never run itself.
    FxFirstOrderFilter beforeLineToo, bias, coupling, outputShelf, outputHighPass, tone, feedbackShelf,
        feedbackHighPass, hissShelf;
    FxOnePoleLowpass feedbackLowPass;
    FxDelayLine<float> line;
    juce::Random random;

    FxMixLaw<float> mixed;
    float inputLevel = 1, drive = 1, couplingShare = 1, feedbackGain = 0, hissLevel = 0;
    HeavyDelay delaySamples;
    float bucketLevel = 1, bleed = 0, expanderGain = 1;
    float lastInput = 0, lastRead = 0, lastCoupled = 0, fedBack = 0;

    double phase = 0, currentStep = 0, turnStep = 0; ///< of the clock's swing
    // swing is an offset in samples, added to the reading point; correction is what each sample of
    // the present turn takes back from it.
    float swing = 0, swingGain = 0, depthScale = 1, correction = 0;
    int turnSamples = 0;
};

void registerBbdDelaySESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_BBDDelay> (registry, "bbdDelaySESP_circuit",
                                 { "Memory Man BBD Delay", "SESPFXModels", "BBD Delay Circuit", "211111" });
}
