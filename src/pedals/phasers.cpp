/*
 * Sends each channel through a row of all-pass stages and adds the result to the dry sound, so
 * that notches appear where the two cancel. PhaserCore has the common part: design() works out the
 * mix, the lag and the bounds of the sweep, moveSweep() gives each side a new slope every 64
 * samples, and process() moves the coefficients along it. The two pedals supply the range, the
 * shape of the sweep, the feedback and, in play(), the path through the stages.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxhold.h"
#include "fx/fxtemposync.h"

#include <array>

namespace
{
/** One side of a phaser: all-pass stages in a row, which all turn the phase around one frequency. */
struct PhaserSide
{
    float coefficient = 0, slope = 0; ///< slope: for each sample
    std::array<float, 6> stages{};
    float fedBack = 0, steady = 0;

    // Each stage is a first-order all-pass that needs one stored value. Stages outside first to
    // last stay untouched, so a caller can run the row in parts and add feedback in between.
    float shift (float x, size_t first, size_t last)
    {
        for (size_t i = first; i < last; ++i)
        {
            const float y = coefficient * x + stages[i];
            stages[i] = x - coefficient * y;
            x = y;
        }
        return x;
    }
};

/** Where a phaser sweeps: 100 Hz times 100 to the power of these. */
struct SweepRange
{
    float top, bottom;
};
} // namespace

/** A phaser: notches that wander through the sound. The two sides sweep together, or one behind the other. */
class PhaserCore : public FxStereoCore<float>
{
public:
    void reset() override
    {
        sides[0] = sides[1] = {};
        phase = 0;
    }

protected:
    virtual SweepRange getRange (float depthOfSweep) const = 0;
    /** How far down the sweep is, 0 to 1, at a phase from -1 to 1. */
    virtual float getSweep (float at) const = 0;
    virtual float getFeedback (float amount) const = 0;
    virtual float play (PhaserSide& side, float x) = 0;

    FxSetting<float> feedback{ *this, "fFeedback", 0, fxGlide, holdKnob }, depth{ *this, "fDepth", 0.4 };
    FxSetting<float> mix{ *this, "fMix", 0.5, fxGlide }, speed{ *this, "fLFORate", 4 };
    FxSetting<float> syncOn{ *this, "iSync", 0 }, stereo{ *this, "iStereo", 0 };

    // With 1 left, the first process() after this calls moveSweep() at once and does not wait 64
    // samples for a slope.
    void prepare() override { countdown = 1; }

    float feedbackGain = 0, span = 0;

private:
    static constexpr int samplesPerStep = 64;

    void design() override
    {
        constexpr float ln100 = 4.605f;
        const auto [top, bottom] = getRange (depth.get());
        span = top - bottom;
        // The logarithm of the angle per sample at the top frequency. In logarithms the sweep is a
        // plain subtraction, and equal steps are equal musical intervals.
        logTop = std::log (6.2831855f / getSampleRate()) + ln100 * (1 + top);
        logSpan = ln100 * span;

        feedbackGain = getFeedback (feedback.get());
        // At 4 Hz and 48000 Hz this is 0.0107, so the 2 of a whole sweep take 187.5 steps, or a
        // quarter of a second. The limit of 1 lets moveSweep() bring the phase back with a single
        // subtraction.
        increment = std::clamp (2.0 * samplesPerStep * speed.get() / getSampleRate(), 0.0, 1.0);
        if (stereo.hasChanged())
            lagTarget = stereo.isOn() ? 0.94f : 0.0f;
        // At the start there is no old lag to glide from.
        if (isStarting())
            lag = lagTarget;

        // Louder in the middle, where the two only partly add up.
        const float b = mix.get(), level = 1 + 0.414f * (1 - std::abs (2 * b - 1));
        // In the middle wet and dry are both 0.707; at the ends one is 1 and the other 0.
        wet = level * b;
        dry = level * (1 - b);
    }

    void process (float& left, float& right) final
    {
        if (--countdown <= 0)
            moveSweep();
        for (auto* side : { &sides[0], &sides[1] })
            side->coefficient += side->slope;
        left = dry * left + wet * play (sides[0], left);
        right = dry * right + wet * play (sides[1], right);
    }

    void moveSweep()
    {
        countdown = samplesPerStep;
        phase += increment;
        if (phase > 1)
            phase -= 2;
        // The lag nears its target by the same share that the phase moves, so switching to stereo
        // takes effect faster with a faster sweep.
        lag += (lagTarget - lag) * (float) increment;
        auto rightPhase = phase - lag;
        if (rightPhase < -1)
            rightPhase += 2;

        const auto aim = [this] (PhaserSide& side, float at)
        {
            // For low frequencies, the angle per sample minus 1 is close to the exact coefficient:
            // 1000 Hz at 48000 Hz gives 0.131 - 1 = -0.869. The result is above -1, and the limit
            // of 0.99 keeps it below 1, as a stable stage needs.
            const float target = std::exp (logTop - getSweep (at) * logSpan) - 1;
            // The slope starts from where the coefficient stands now, so rounding errors do not
            // add up from step to step.
            side.slope = (std::min (target, 0.99f) - side.coefficient) / samplesPerStep;
        };
        aim (sides[0], (float) phase);
        aim (sides[1], (float) rightPhase);
    }

    PhaserSide sides[2];
    int countdown = 1;
    double phase = 0, increment = 0; ///< two for a whole sweep
    float lag = 0, lagTarget = 0;
    float logTop = 0, logSpan = 0, dry = 1, wet = 0;
};

/** Four soft stages: two notches, with feedback into their middle. */
class SESP_SmallStonePhaser final : public PhaserCore
{
    // At depth 0 both ends are 0.34, about 479 Hz, and the sweep stands still. At 1 it runs from
    // about 6900 down to 100 Hz.
    SweepRange getRange (float b) const override { return { 0.34f + 0.58f * b, 0.34f - 0.34f * b }; }
    float getSweep (float at) const override { return at * at * (2 - at * at); }
    float getFeedback (float amount) const override { return -0.9f * amount * (2 - amount); }

    float play (PhaserSide& side, float x) override
    {
        // fedBack still holds the previous output when it is added between the second and third
        // stage; after that the new output replaces it.
        return side.fedBack = side.shift (side.shift (x, 0, 2) + feedbackGain * side.fedBack, 2, 4);
    }

    FxSetting<float> tempo{ *this, "fTempo", 120 }, noteLength{ *this, "iSyncIndex", 10 };
    FxTempoSync<float> sync{ *this, speed, { syncOn, noteLength, tempo }, FxTempoSync<float>::hertz,
                             0.1f,  10,    FxTempoSync<float>::takesOver };
};

/** Six stages: three notches, with feedback around all of them. */
class SESP_MuTronPhaser final : public PhaserCore
{
    void prepare() override
    {
        PhaserCore::prepare();
        steadyShare = 750 / getSampleRate();
    }

    SweepRange getRange (float b) const override { return { 0.77f + 0.14f * b * (2 - b), 0.77f - 0.56f * b }; }
    float getSweep (float at) const override
    {
        const float p = std::abs (at);
        // The ends stay at 0 and 1, but a wider span sags the middle: halfway, a span of 0.7 gives
        // 0.325 and not 0.5. span has to be set by design() before the sweep moves.
        return p + (p * p - p) * span;
    }
    float getFeedback (float amount) const override { return 0.4f * amount * (amount + 1); }

    float play (PhaserSide& side, float x) override
    {
        const float y = side.shift (x + feedbackGain * side.fedBack, 0, side.stages.size());
        // What stands still would pile up in the loop.
        side.fedBack = y - side.steady;
        // steady follows the slow part of y, so the loop gets what lies above roughly 120 Hz.
        side.steady += side.fedBack * steadyShare;
        return y;
    }

    float steadyShare = 0;
    FxSetting<float> noteLength{ *this, "iSyncIndex", 10 }, tempo{ *this, "fTempo", 120 };
    FxTempoSync<float> sync{ *this, speed, { syncOn, noteLength, tempo }, FxTempoSync<float>::hertz,
                             0.1f,  10,    FxTempoSync<float>::takesOver };
};

void registerStonePhaserSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_SmallStonePhaser> (
        registry, "stone_phaser_SESP_circuit",
        { "Small Stone Phaser", "SESPFXModels", "Small Stone Phaser Circuit", "220509" });
}

void registerMutronPhaserSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_MuTronPhaser> (registry, "mutron_phaser_SESP_circuit",
                                     { "MuTron Phaser", "SESPFXModels", "MuTron Phaser Circuit", "220620" });
}
