/*
 * Repeats two channels through one delay line each, with a resonant filter both on the way in and
 * on the way round. process reads both lines first, colours what comes back, lets a side repeat
 * its own echo or the other one's, and stores that with the new input. Low cut, width, level and
 * mix touch what is heard, not what is stored, so they don't build up over the repeats. design
 * finds the two echo times, and coupleSides then decides from them which side feeds which.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxdelayline.h"
#include "fx/fxfilters.h"
#include "fx/fxpeaklimiter.h"
#include "fx/fxtemposync.h"
#include "pedals/echoes.h"

namespace
{
/** Turns down what stays above full scale. */
class Leveller
{
public:
    void design (float newShare) { share = newShare; }
    void reset() { level = 0; }

    // Follows the average size of x and divides by it once it is over 1, so the divisor can't be 0
    // and quiet sound passes unchanged. With a share of 0.5 and a constant 2, level goes 1, 1.5,
    // 1.75 and the output 2, 1.33, 1.14: the start of a loud sound gets through before the level
    // catches up.
    float process (float x)
    {
        level += (std::abs (x) - level) * share;
        return level > 1 ? x / level : x;
    }

private:
    float share = 1, level = 0;
};

/** One side of the echo. Whatever goes into its line, new or again, gets its colour on the way. */
struct NimbusEcho
{
    FxCrossfadeDelayLine<float> line;
    FxBiquad inputPeak, feedbackPeak;
    FxOnePoleLowpass inputLowPass, feedbackLowPass, lowCut;
    FxPeakLimiter<float> limiter;
    Leveller levellers[3];
    glide<float> level{ 1 };
    glide<float> otherShare; ///< of what it repeats: all of it while the other side is the later one

    // The glides aren't touched: coupleSides puts them in place without a fade when the pedal
    // starts.
    void reset()
    {
        line.reset();
        inputPeak.reset();
        feedbackPeak.reset();
        for (auto* filter : { &inputLowPass, &feedbackLowPass, &lowCut })
            filter->reset();
        limiter.reset();
        for (auto& leveller : levellers)
            leveller.reset();
    }

    /** However high the feedback, what comes back stays at half of full scale. */
    float colourFeedback (float echo)
    {
        // Doubled here and halved at the end, so that full scale for the limiter and the levellers
        // is 0.5 for the echo. A constant 0.8 enters as 1.6, is held at 1 and comes back as 0.5.
        float y = limiter.process (2 * feedbackPeak.process (echo));
        for (auto& leveller : levellers)
            y = leveller.process (y);
        return feedbackLowPass.process (0.5f * y);
    }

    float colourInput (float x) { return inputLowPass.process (inputPeak.process (x)); }
};
} // namespace

/** A stereo echo with a voice: a resonance that grows from repeat to repeat, and may sing on its own. */
class SESP_NimbusDelay final : public FxStereoCore<float>
{
public:
    void reset() override
    {
        for (auto& side : sides)
            side.reset();
    }

private:
    void prepare() override
    {
        const float rate = getSampleRate();
        for (auto& side : sides)
        {
            // Five seconds and one sample, 240001 at 48 kHz. holdDelay keeps the knob within the
            // same five seconds, so change both together.
            side.line.prepare (rate, (size_t) std::lround (5 * rate) + 1, echoFade);
            side.limiter.design (rate, 1, 1, 200, 100);
            // From slow to fast: 1/26.67 s is 37.5 ms, then about 3 ms and 0.6 ms. Each later one
            // catches shorter bursts that the one before lets through.
            side.levellers[0].design (26.666666f / rate);
            side.levellers[1].design (320 / rate);
            side.levellers[2].design (1600 / rate);
        }
    }

    void design() override
    {
        const double rate = getSampleRate();
        times = getEchoTimes (0.001f * delay.get() * getSampleRate(), ratio.get());
        coupleSides();

        const float r = resonance.get();
        // hasChanged is asked again for each side and filter, so this relies on its answer staying
        // the same throughout one call.
        for (auto& side : sides)
        {
            if (lowCut.hasChanged())
                side.lowCut.design (rate, lowCut.get());
            for (auto* filter : { &side.inputLowPass, &side.feedbackLowPass })
                if (highCut.hasChanged())
                    filter->design (rate, highCut.get());
            // Input and feedback share one peak, so a repeat gets it once more each time round. At
            // a resonance of 0.5 the gain is 1.75, and feedback above 1/1.75 = 0.57 makes that
            // frequency grow, as far as the low-pass lets it, until the limiter holds it. At 1 the
            // gain is 4 and 0.25 is enough.
            for (auto* filter : { &side.inputPeak, &side.feedbackPeak })
                if (resonanceHz.hasChanged() || resonance.hasChanged())
                    filter->design ({ rate, FxBiquad::peak, resonanceHz.get(), 1 + 3 * r * r, 0.8 });
        }
        blend.setWidth (width.get());
        mixed = FxMixLaw<float>::overlapping (mix.get());
    }

    /** While the sides are apart, the later one feeds both, so that they repeat in one rhythm. As long as it doesn't
        repeat much, it is softer than the other one. */
    void coupleSides()
    {
        const auto [left, right, areApart] = times;
        // The same echoFade as in the lines, so levels and shares move along with a change of
        // delay. At the start there is nothing to fade from.
        const int samples = isStarting() ? 0 : (int) (echoFade * getSampleRate());
        // How much longer the later side is: 14400 against 10800 samples gives 0.33. With full
        // width and a feedback of 0.3 its level becomes 1 - 0.5 * 0.33 * 0.7 = 0.88.
        const float excess = (float) std::max (left, right) / (float) std::min (left, right) - 1;
        for (size_t i = 0; i < 2; ++i)
        {
            // With equal times the right side counts as the later one, which does no harm: excess
            // is 0, so its level is 1.
            const bool isLater = (i == 0) == (left > right);
            fadeTo (sides[i].level, isLater ? 1 - 0.5f * excess * width.get() * (1 - feedback.get()) : 1, samples);
            // The side that isn't later repeats the other's echo. With 400 ms left and 200 ms
            // right, a click comes back left at 400 and 800, right at 200, 600 and 1000: both then
            // repeat every 400 ms.
            fadeTo (sides[i].otherShare, areApart && !isLater ? 1.0f : 0.0f, samples);
        }
    }

    void process (float& left, float& right) override
    {
        float echoes[] = { sides[0].line.read (times.left), sides[1].line.read (times.right) };
        // Both are coloured before either line is stored to, because each side may need the
        // other's.
        const float returned[] = { sides[0].colourFeedback (echoes[0]), sides[1].colourFeedback (echoes[1]) };
        const float inputs[] = { left, right };
        for (size_t i = 0; i < 2; ++i)
        {
            auto& side = sides[i];
            const float repeated = returned[i] + side.otherShare.next() * (returned[1 - i] - returned[i]);
            side.line.store (feedback.get() * repeated + side.colourInput (inputs[i]));
            side.line.advance();
            // lowCut is a low-pass; taking its output away leaves the highs. The line has already
            // been fed, so the repeats keep their bass.
            echoes[i] -= side.lowCut.process (echoes[i]);
        }
        blend.process (echoes[0], echoes[1]);
        left = mixed.mix (left, sides[0].level.next() * echoes[0]);
        right = mixed.mix (right, sides[1].level.next() * echoes[1]);
    }

    static float holdDelay (float ms) { return std::clamp (ms, 0.0f, 5000.0f); }

    FxSetting<float> delay{ *this, "fDelay", 300, 0, holdDelay }, ratio{ *this, "fRatio", 0.5, 0, holdKnob };
    FxSetting<float> feedback{ *this, "fFeedback", 0.3, fxGlide, holdKnob },
        highCut{ *this, "fFeedbackLPF", 14300, fxGlide };
    FxSetting<float> resonanceHz{ *this, "fFdbkResFreq", 2575, fxGlide };
    FxSetting<float> resonance{ *this, "fFdbkFilterReso", 0.5, fxGlide, holdKnob };
    FxSetting<float> width{ *this, "fWidth", 1, fxGlide, holdKnob }, lowCut{ *this, "fLowCuth", 200, fxGlide };
    FxSetting<float> mix{ *this, "fMix", 0.35, fxGlide, holdKnob };
    FxSetting<float> unused[7] = { { *this, "fFdbkComp", -18 }, { *this, "fFdbkIn", 0 },    { *this, "fFdbkOut", 0 },
                                   { *this, "fLFODepth", 0 },   { *this, "fLFORate", 0.3 }, { *this, "iLowCutFB", 0 },
                                   { *this, "iFBClip", 0 } };
    FxSetting<float> syncOn{ *this, "iSync", 0 }, noteLength{ *this, "iSyncIndex_1", 10 };
    FxSetting<float> unusedTails{ *this, "iTails", 0 }, tempo{ *this, "fTempo", 120 };
    // Has to be declared after the settings it refers to, since members are made in the order of
    // their declaration.
    FxTempoSync<float> sync{ *this, delay, { syncOn, noteLength, tempo }, FxTempoSync<float>::milliseconds, 1, 4000 };

    NimbusEcho sides[2];
    EchoTimes times;
    SideBlend blend;
    FxMixLaw<float> mixed;
};

void registerNimbusDelaySESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_NimbusDelay> (registry, "NimbusDelaySESP_circuit",
                                    { "Nimbus Delay", "SESPFXModels", "Nimbus Delay", "220913" });
}
