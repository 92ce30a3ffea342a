/*
 * Each channel is written to a short delay line and read back at a delay that one LFO swings,
 * which bends the pitch up and down. design() sets the width and speed of the swing. process()
 * moves the LFO and the gliding width once per sample, before play() handles either channel, so
 * both channels share the same values.
 */
#include "common/glide.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxdelayline.h"
#include "fx/fxfilters.h"
#include "fx/fxlfo.h"
#include "fx/fxtemposync.h"

/** A vibrato that also breathes: the note is a little softer where its delay is short. */
class SESP_VibratoCE1 final : public FxStereoCore<float>
{
public:
    void reset() override
    {
        for (auto& line : lines)
            line.reset();
        lfo.reset();
        rounded = 0;
    }

private:
    void prepare() override
    {
        const float rate = getSampleRate();
        // At full depth and 3.2 Hz the delay reaches 1.75 + 4.33 = 6.08 ms, so 12 ms leaves room
        // to spare.
        for (auto& line : lines)
            line.prepare ((size_t) std::lround (0.012f * rate) + 1);
        lfo.setKind (FxLfo::triangle);
        shortest = 0.00175f * rate;
        rounding = (float) getSmootherCoefficient (rate, 200);
    }

    void design() override
    {
        // A faster swing is a narrower one, so that the pitch doesn't run away with the speed.
        const float d = depth.get();
        // At 8 Hz and a depth of 0.5 this is 3.33 ms * 0.25 = 0.83 ms, or 40 samples at 48 kHz.
        // From 24 Hz on the width would no longer be positive.
        swing.glideTo ((0.005f - 0.00020833334f * speed.get()) * d * d * getSampleRate(), getGlideLength());
        // A share of the gain, not a delay: from a depth of 0.1 on, the shortest delay plays at
        // 0.91, and at a depth of 0 nothing is taken away.
        breath = 0.09f * std::min (1.0f, 10 * d);
        lfo.setFrequency (getSampleRate(), speed.get());
    }

    void process (float& left, float& right) override
    {
        lfo.advance();
        swing.next();
        const float place = 0.5f * (lfo.get() + 1), square = place * place;
        rounded += (square * (2 - square) - rounded) * rounding;
        left = play (lines[0], left, rounded);
        // The right side follows the bare triangle, without the bend and the smoothing of the
        // left.
        right = play (lines[1], right, 0.5f * (lfo.get (width.get() + lfo.getIncrement()) + 1));
    }

    /** The place is 0 at the shortest delay, 1 at the longest. */
    float play (FxDelayLine<float>& line, float x, float place) const
    {
        line.store (x);
        const float y = line.readCatmullRom (shortest + swing.get() * place) * (1 - breath * (1 - place));
        line.advance();
        return y;
    }

    FxSetting<float> speed{ *this, "fLFORate", 8, fxGlide }, depth{ *this, "fLFODepth", 0.5, fxGlide };
    FxSetting<float> width{ *this, "fWidth", 0, fxGlide };
    FxSetting<float> syncOn{ *this, "iSync", 0 }, noteLength{ *this, "iSyncIndex", 10 }, tempo{ *this, "fTempo", 120 };
    FxTempoSync<float> sync{ *this, speed, { syncOn, noteLength, tempo }, FxTempoSync<float>::hertz, 3.2f, 12 };

    FxDelayLine<float> lines[2];
    FxLfo lfo;
    float rounded = 0, rounding = 1;
    float shortest = 0, breath = 0; ///< delays in samples
    glide<float> swing;
};

void registerVibratoSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_VibratoCE1> (registry, "vibratoSESP_circuit",
                                   { "Vibrato CE1", "SESPFXModels", "Vibrato CE1 Circuit", "220814" });
}
