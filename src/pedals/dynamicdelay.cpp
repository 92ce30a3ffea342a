#include "fx/fxcorecircuit.h"
#include "fx/fxdelayline.h"
#include "fx/fxfilters.h"
#include "fx/fxmutedchange.h"
#include "fx/fxtemposync.h"
#include "pedals/echoes.h"

/** A stereo echo that listens to the player: it steps back while he plays and comes up in his pauses, or the other way
    round. */
class SESP_DynDelay final : public FxStereoCore<float>
{
public:
    void reset() override
    {
        for (auto* side : { &leftSide, &rightSide })
        {
            side->line.reset();
            side->lowCut.reset();
            side->highCut.reset();
        }
        rerouting.reset();
        envelope = loudness = 0;
    }

private:
    enum Mode
    {
        mono,
        stereo,
        crossed ///< each side echoes the other one
    };

    struct Side
    {
        FxCrossfadeDelayLine<float> line;
        FxOnePoleLowpass lowCut, highCut;
        int delay = 1; ///< samples
        FxSmoothedValue<float> feedback;

        float play()
        {
            const float y = highCut.process (line.read (delay));
            return y - lowCut.process (y);
        }

        void store (float x)
        {
            line.store (x);
            line.advance();
        }
    };

    /** How far something opens for the loudness of the playing. */
    struct Follower
    {
        float slope = 0, silence = 1;

        /** Above 0 it opens, below 0 it closes. */
        void design (float amount)
        {
            slope = 10 * amount * std::abs (amount);
            silence = 1 - 1.1f * std::max (amount, 0.0f);
        }
        float get (float loudness) const { return holdKnob (loudness * slope + silence); }
    };

    void prepare() override
    {
        const float rate = getSampleRate();
        for (auto* side : { &leftSide, &rightSide })
            side->line.prepare (rate, (size_t) std::lround (5 * rate) + 1, echoFade);
        rerouting.prepare (rate, 0.01f);
        feedbackTiming = makeSmootherTiming (rate, 1, (float) fxGlide);
    }

    void design() override
    {
        const float rate = getSampleRate();
        const auto times = getEchoTimes (0.001f * delay.get() * rate, ratio.get());
        leftSide.delay = times.left;
        rightSide.delay = times.right;
        fadeTo (leftShare, times.left > times.right ? 1.0f : 0.0f, isStarting() ? 0 : (int) (echoFade * rate));
        for (auto* side : { &leftSide, &rightSide })
        {
            if (lowCut.hasChanged())
                side->lowCut.design (rate, lowCut.get());
            if (highCut.hasChanged())
                side->highCut.design (rate, highCut.get());
        }
        designFeedback();

        blend.setWidth (width.get());
        openFeedback.design (envelopeFeedback.get());
        openMix.design (envelopeMix.get());
        envelopeShare = 1 - std::exp (-std::exp (5 - 4 * envelopeRate.get()) / rate);
        mixed = FxMixLaw<float>::overlapping (mix.get());
        wantedRouting = mode.getKind();
        if (isStarting())
            routing = wantedRouting;
    }

    /** In stereo, the side with the shorter echo repeats it more often, so both die away together. */
    void designFeedback()
    {
        const float common = 0.95f * feedback.get(), r = ratio.get();
        const float longer =
            mode.getKind() == stereo && feedback.get() > 0.05f ? std::pow (common, 1 - std::abs (r - 0.5f)) : common;
        leftSide.feedback.aimAt (r < 0.5f ? longer : common);
        rightSide.feedback.aimAt (r < 0.5f ? common : longer);
        if (isStarting())
            for (auto* side : { &leftSide, &rightSide })
                side->feedback.jumpTo (side->feedback.getTarget());
    }

    void process (float& left, float& right) override
    {
        const float level = rerouting.advance (routing != wantedRouting, [this] { routing = wantedRouting; });
        for (auto* side : { &leftSide, &rightSide })
            if (side->feedback.isMoving())
                side->feedback.tick (feedbackTiming);

        float leftEcho = leftSide.play(), rightEcho = rightSide.play();
        listen (std::max (std::abs (left), std::abs (right)));

        const float returned = level * openFeedback.get (loudness);
        if (routing == mono)
        {
            const float longerEcho = rightEcho + leftShare.next() * (leftEcho - rightEcho);
            const float input = returned * leftSide.feedback.get() * longerEcho + level * 0.5f * (left + right);
            leftSide.store (input);
            rightSide.store (input);
        }
        else
        {
            const bool isCrossed = routing == crossed;
            leftSide.store (returned * leftSide.feedback.get() * leftEcho + level * (isCrossed ? right : left));
            rightSide.store (returned * rightSide.feedback.get() * rightEcho + level * (isCrossed ? left : right));
        }

        blend.process (leftEcho, rightEcho);
        const float open = openMix.get (loudness);
        left = mixed.mix (left, open * leftEcho);
        right = mixed.mix (right, open * rightEcho);
    }

    /** The envelope rises at once and falls in its time; the loudness follows it smoothly. */
    void listen (float size)
    {
        envelope = size > envelope ? size : envelope + (size - envelope) * envelopeShare;
        loudness += (envelope - loudness) * envelopeShare;
    }

    static float holdDelay (float ms) { return std::clamp (ms, 0.0f, 5000.0f); }

    FxSetting<float> delay{ *this, "fDelay", 300, 0, holdDelay }, feedback{ *this, "fFeedback", 0.5, 0, holdKnob };
    FxSetting<float> ratio{ *this, "fRatio", 0.5, 0, holdKnob }, width{ *this, "fWidth", 1, fxGlide, holdKnob };
    FxSetting<float> lowCut{ *this, "fLowCut", 80, fxGlide }, highCut{ *this, "fHighCut", 8000, fxGlide };
    FxSetting<float> envelopeFeedback{ *this, "fEnvFbk", 0.5, fxGlide };
    FxSetting<float> envelopeMix{ *this, "fEnvMix", 0.1, fxGlide };
    FxSetting<float> envelopeRate{ *this, "fEnvRate", 0.3 }, mix{ *this, "fMix", 0.3, fxGlide, holdKnob };
    FxSetting<float> mode{ *this, "iMode", 0 }, syncOn{ *this, "iSync", 0 }, unusedTails{ *this, "iTails", 0 };
    FxSetting<float> noteLength{ *this, "iSyncIndex", 10 }, tempo{ *this, "fTempo", 120 };
    FxTempoSync<float> sync{ *this, delay, { syncOn, noteLength, tempo }, FxTempoSync<float>::milliseconds, 1, 4000 };

    Side leftSide, rightSide;
    FxSmootherTiming<float> feedbackTiming;
    FxMutedChange rerouting;
    int routing = mono, wantedRouting = mono;
    glide<float> leftShare; ///< of what goes around in mono: all of it while the left side is the later one

    Follower openFeedback, openMix;
    float envelope = 0, loudness = 0, envelopeShare = 1;
    SideBlend blend;
    FxMixLaw<float> mixed;
};

void registerDynDelaySESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_DynDelay> (registry, "DynDelaySESP_circuit",
                                 { "Dynamic Delay", "SESPFXModels", "Dynamic Delay Circuit", "220909" });
}
