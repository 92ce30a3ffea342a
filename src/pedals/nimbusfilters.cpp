/*
 * Filters one channel with a saturating four-stage ladder at a higher rate, while its cutoff is
 * swept by an oscillator or by the loudness of the input. SweptLadder owns the whole signal path
 * and keeps process final; its two subclasses supply little more than getSweep, a factor on the
 * cutoff. That factor is fetched every 32 samples and the cutoff walks there in a straight line.
 * design must have set centre from the frequency knob, since the factor multiplies it.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxdecibels.h"
#include "fx/fxenvelope.h"
#include "fx/fxfilters.h"
#include "fx/fxlfo.h"
#include "fx/fxoversampler.h"
#include "fx/fxtemposync.h"

#include <array>
#include <functional>
#include <utility>

/** Four low-passes in a row, whose output comes back saturated. */
class Ladder
{
public:
    /** What can be heard: the low-passes of four, three and two stages, a band-pass and a high-pass. */
    static constexpr int numOutputs = 5;
    using Outputs = std::array<float, numOutputs>;

    // Between 0.05 and 0.95 for a knob from 0 to 1, so some feedback is left even at the bottom.
    void setResonance (float knob) { resonance = 0.9f * knob + 0.05f; }
    /** The input also enters the way back, which keeps the bass when the filter resonates. */
    void setFatness (float knob) { fatness = 8 * knob * knob * knob; }

    Outputs process (float x, float cutoff)
    {
        // stages[3] still holds the output of the step before, so the loop is one step late.
        const float back = stages[3] - fatness * x;
        // Twice back, cut off at 0.5 either way. The cubic below then bends it smoothly to at most
        // 0.5 - 4/3 * 0.125 = 1/3, with no corner at the ends. This bounds the feedback however
        // loud the stages get.
        float bent = std::abs (back + 0.25f) - std::abs (back - 0.25f);
        bent -= 4.0f / 3 * bent * bent * bent;

        // A low cutoff moves with the signal.
        const float moved = cutoff * (1 - 2 * bent * std::max (0.0f, 0.2f - cutoff));
        // A stage keeps 1 - 2 * share of its old value, so share has to stay between 0 and 1.
        // SweptLadder holds the cutoff to 40000 / 88200 = 0.45 at most, which gives a share of
        // 0.65.
        const float share = moved * (1.8f - 0.8f * moved);
        // Lower cutoffs get more feedback: the factor is 0.68 at a cutoff of 0.6, but 2.22 at 0.
        const float distance = (0.6f - cutoff) * (0.6f - cutoff);
        x -= ((3.5f * distance + 3.02f) * distance + 0.68f) * resonance * bent;

        float now = x, before = last;
        last = x;
        for (auto& stage : stages)
        {
            // The old value is kept because the next stage needs it beside the new one: each stage
            // works on the sum of its present and previous input. With a constant input it comes
            // to rest at that input.
            const float old = stage;
            stage += share * (now + before - 2 * old);
            now = stage;
            before = old;
        }
        // In the order given at numOutputs. With a constant input all stages end up equal to x, so
        // the last two outputs come to 0.
        return { stages[3], stages[2], stages[1], stages[2] - stages[0], x - 2 * stages[0] + stages[1] };
    }

    void reset()
    {
        stages.fill (0);
        last = 0;
    }

private:
    std::array<float, 4> stages{};
    float last = 0, resonance = 0, fatness = 0;
};

/** A ladder filter whose cutoff is swept. */
class SweptLadder : public FxMonoCore<float>
{
public:
    void reset() override
    {
        for (auto* way : { &oversampler, &cleanWay })
            way->reset();
        ladder.reset();
        blocker.reset();
        loudness.reset();
        // Makes the next sample ask for a new sweep instead of finishing an old step.
        blockLeft = 0;
        isFresh = true;
    }

protected:
    struct Defaults
    {
        double hz, resonance, fatness, depth;
    };

    explicit SweptLadder (const Defaults& defaults)
        : frequency (*this, "fFrequency", defaults.hz, fxGlide),
          resonance (*this, "fResonance", defaults.resonance, fxGlide),
          fatness (*this, "fFatness", defaults.fatness, fxGlide), level (*this, "fGain_dB", 0, fxGlide, fxGain),
          depth (*this, "fLFODepth", defaults.depth, fxGlide)
    {
    }

    void prepare() override
    {
        const float rate = getSampleRate();
        for (auto* way : { &oversampler, &cleanWay })
            way->design (rate, 2);
        blocker.design ({ rate, FxFirstOrderFilter::highPass, 10 });
        loudness.design (rate, 100, 100);
        // At most 40 kHz as a share of the oversampled rate; for rates under 88200 the limit stays
        // at 0.45, so that the stages remain stable.
        highest = 40000 / (float) std::max (oversampler.getRate(), 88200.0);
        cutoff = step = 0;
    }

    void design() override
    {
        // 1000 Hz at an oversampled rate of 96000 gives 0.01818, and the small square term makes
        // it 0.01832. The term matters more higher up, where 20000 Hz goes from 0.364 to 0.420.
        const float share =
            1.74542f * std::clamp (frequency.get(), 0.0f, getSampleRate()) / (float) oversampler.getRate();
        centre = (0.426f * share + 1) * share;
        ladder.setResonance (resonance.get());
        ladder.setFatness (fatness.get());
    }

    /** How far the cutoff is from where the knob stands, as a factor. Asked for once in a block. */
    virtual float getSweep (float loudnessNow) = 0;

    /** The range of a sweep: its logarithm. */
    float getDepth() const { return 16 * depth.get() * depth.get(); }

    static constexpr int blockLength = 32;

private:
    float process (float x) final
    {
        if (blockLeft == 0)
        {
            blockLeft = blockLength;
            // Measured from where the cutoff really is, so rounding errors don't add up from block
            // to block. The limit applies to the target, and a straight walk between allowed
            // values stays allowed.
            step = (std::min (getSweep (loudness.get()) * centre, highest) - cutoff) / blockLength;
        }
        --blockLeft;
        cutoff += step;
        loudness.follow (std::abs (x));

        moveMode();
        const float filtered =
            oversampler.process (x,
                                 [this] (float u)
                                 {
                                     const auto outputs = ladder.process (u, cutoff);
                                     return (1 - fade) * outputs[lastOutput] + fade * outputs[output];
                                 });
        // The clean share takes the same way through an oversampler, so that it stays in step with
        // the filtered one and the two don't cancel in a mix.
        return level.get() *
               (mix.get() * blocker.process (filtered) + cleanWay.process ((1 - mix.get()) * x, std::identity()));
    }

    /** Another output fades in; a third one waits until that is done. */
    void moveMode()
    {
        const auto wanted = (std::size_t) std::min (mode.getKind(), Ladder::numOutputs - 1);
        // The first sample after a reset takes the wanted output at once. With both outputs equal,
        // fade has no effect.
        if (std::exchange (isFresh, false))
            output = lastOutput = wanted;
        // A fade takes 20000 samples, 0.42 s at 48 kHz. The min makes it end at exactly 1, which
        // the comparison below needs.
        fade = std::min (1.0f, fade + 1.0f / 20000);
        if (fade == 1 && output != wanted)
        {
            lastOutput = output;
            output = wanted;
            fade = 0;
        }
    }

    FxSetting<float> frequency, resonance, fatness, level, depth;
    FxSetting<float> mix{ *this, "fMix", 1, fxGlide }, mode{ *this, "iMode", 2 };

    FxOversampler<float> oversampler, cleanWay;
    Ladder ladder;
    FxFirstOrderFilter blocker;
    FxEnvelopeFollower<float> loudness;
    float centre = 0, highest = 0, cutoff = 0, step = 0; ///< cutoffs count as shares of the rate
    int blockLeft = 0;
    std::size_t output = 2, lastOutput = 2;
    float fade = 1;
    bool isFresh = true;
};

/** A filter that swings, freely or in time. */
class SESP_NimbusModFilter final : public SweptLadder
{
public:
    SESP_NimbusModFilter() : SweptLadder ({ .hz = 20000, .resonance = 0, .fatness = 0, .depth = 0 })
    {
        lfo.setKind (FxLfo::ramp);
    }

    void reset() override
    {
        SweptLadder::reset();
        lfo.reset();
    }

private:
    void design() override
    {
        // Without this call the frequency, resonance and fatness knobs would have no effect.
        SweptLadder::design();
        // The oscillator advances once in a block, from getSweep, so its own rate is the sample
        // rate over 32: 1500 at 48 kHz.
        lfo.setFrequency ((double) getSampleRate() / blockLength, speed.get());
    }

    float getSweep (float) override
    {
        lfo.advance();
        const float ramp = lfo.get();
        // For a ramp from -1 to 1 this is two parabolas, close to a sine, with peaks of 0.25 at
        // -0.5 and 0.5. At a depth of 0.5 the cutoff swings between 1/2.72 and 2.72 times its
        // centre; at 0 it stands still.
        return std::exp ((1 - std::abs (ramp)) * ramp * getDepth());
    }

    FxSetting<float> speed{ *this, "fLFORate", 1 };
    FxSetting<float> syncOn{ *this, "iSync", 0 }, noteLength{ *this, "iSyncIndex", 10 }, tempo{ *this, "fTempo", 120 };
    FxTempoSync<float> sync{ *this, speed, { syncOn, noteLength, tempo }, FxTempoSync<float>::hertz,
                             0.1f,  10,    FxTempoSync<float>::takesOver };

    FxLfo lfo;
};

/** A filter that opens the further the harder you play. */
class SESP_NimbusAutoWah final : public SweptLadder
{
public:
    SESP_NimbusAutoWah() : SweptLadder ({ .hz = 300, .resonance = 0.85, .fatness = 0.4, .depth = 0.5 }) {}

private:
    // At a depth of 0.5 a loudness of 0.01 gives exp (1.28), 3.6 times the centre. The cap of 64
    // keeps the factor finite: from about 89 on a float would overflow, and infinity times a
    // centre of 0 would leave a cutoff that is not a number for good.
    float getSweep (float loudnessNow) override { return std::exp (std::min (32 * getDepth() * loudnessNow, 64.0f)); }
};

void registerNimbusModfilterSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_NimbusModFilter> (
        registry, "nimbus_modfilter_SESP_circuit",
        { "Nimbus Modulated Filter", "SESPFXModels", "Nimbus ModFilter Circuit", "220621" });
}

void registerNimbusAutowahSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_NimbusAutoWah> (registry, "nimbus_autowah_SESP_circuit",
                                      { "Nimbus Autowah Filter", "SESPFXModels", "Nimbus Autowah Circuit", "220622" });
}
