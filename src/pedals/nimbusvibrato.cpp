/*
 * Plays each side from a delay line whose read position swings with an LFO, which bends the pitch;
 * no dry sound is added. design() turns the knobs into the speed, shape and width of the swing,
 * and process() advances the shared LFO once before both sides read it. Each side keeps its own
 * line and its own smoothed delay.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxdelayline.h"
#include "fx/fxfilters.h"
#include "fx/fxlfo.h"
#include "fx/fxtemposync.h"

/** A wide, slow vibrato without corners. The two sides can swing against each other. */
class SESP_NimbusVibrato final : public FxStereoCore<float>
{
public:
    void reset() override
    {
        for (auto& side : sides)
        {
            side.line.reset();
            side.delay.reset();
        }
        lfo.reset();
    }

private:
    static constexpr float shortestDelay = 0.002f, longestDelay = 0.015f; ///< seconds

    struct Side
    {
        FxDelayLine<float> line;
        FxOnePoleLowpass delay; ///< in samples; it rounds the swing off
    };

    void prepare() override
    {
        const float rate = getSampleRate();
        for (auto& side : sides)
        {
            // The 10 ms on top leave room above the longest delay: at 48 kHz the line gets 1201
            // samples, while the swing reaches at most 97 + 625 = 722.
            side.line.prepare ((size_t) std::lround ((longestDelay + 0.01f) * rate) + 1);
            side.delay.design (rate, 20);
        }
        lfo.setKind (FxLfo::roundTriangle);
        shortest = std::round (shortestDelay * rate) + 1;
    }

    void design() override
    {
        lfo.setFrequency (getSampleRate(), speed.get());
        lfo.setShape (std::max (shape.get(), 0.0f));
        // The added 1 leaves a swing of one sample even at depth 0.
        swing = std::round ((longestDelay - shortestDelay) * depth.get() * getSampleRate()) + 1;
    }

    void process (float& left, float& right) override
    {
        lfo.advance();
        left = play (sides[0], left, lfo.get());
        // The right side reads the LFO at its own offset plus one increment, without advancing it
        // a second time.
        right = play (sides[1], right, lfo.get (offset.get() + lfo.getIncrement()));
    }

    float play (Side& side, float x, float place) const
    {
        side.line.store (x);
        // A place of -1 gives shortest and 1 gives shortest + swing. Smoothing the delay rather
        // than the sound also softens jumps of the depth.
        const float y = side.line.readLinear (side.delay.process (shortest + swing * 0.5f * (place + 1)));
        side.line.advance();
        return y;
    }

    FxSetting<float> speed{ *this, "fRate", 0.8 }, shape{ *this, "fShape", 0.5 };
    FxSetting<float> depth{ *this, "fDepth", 0.5, fxGlide }, offset{ *this, "fOffset", 0, fxGlide };
    FxSetting<float> syncOn{ *this, "iSync", 0 }, noteLength{ *this, "iSyncIndex", 10 }, tempo{ *this, "fTempo", 120 };
    FxTempoSync<float> sync{ *this, speed, { syncOn, noteLength, tempo }, FxTempoSync<float>::hertz, 0.1f, 12 };

    Side sides[2];
    FxLfo lfo;
    float shortest = 0, swing = 0; ///< samples
};

void registerNimbusVibratoSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_NimbusVibrato> (registry, "nimbusVibratoSESP_circuit",
                                      { "Nimbus Vibrato", "SESPFXModels", "Nimbus Vibrato Circuit", "220709" });
}
