/*
 * Delays each channel by a few milliseconds, swept by one shared LFO, and adds the echo to the
 * sound. design() turns the knobs into targets in samples, process() moves the LFO and both glides
 * once per pair of samples, and play() runs one side's loop. There the last echo goes back into
 * the line with the new input, so each side keeps its own line and echo.
 */
#include "common/glide.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxdelayline.h"
#include "fx/fxhold.h"
#include "fx/fxlfo.h"
#include "fx/fxpointtable.h"
#include "fx/fxtemposync.h"

/** Milliseconds at each position of a knob. */
static constexpr FxPoint timeCurve[] = { { 0, 0 }, { 0.25f, 0.85f }, { 0.5f, 3 }, { 0.75f, 6.5f }, { 1, 12 } };

/** A flanger with a feedback for each side, which goes through a stage that saturates; below the knob's middle it is
    turned upside down. */
class SESP_Flanger final : public FxStereoCore<float>
{
public:
    void reset() override
    {
        for (auto& side : sides)
        {
            side.line.reset();
            side.echo = 0;
        }
        lfo.reset();
    }

private:
    struct Side
    {
        FxDelayLine<float> line;
        float echo = 0;
    };

    void prepare() override
    {
        // Pre-delay and depth reach 12 ms each on timeCurve, so the longest delay is 24 ms, well
        // inside these 50 ms.
        for (auto& side : sides)
            side.line.prepare ((size_t) std::lround (0.05f * getSampleRate()) + 1);
        lfo.setKind (FxLfo::ramp); // its size is the sweep
    }

    void design() override
    {
        const float samplesPerMs = 0.001f * getSampleRate();
        shortest.glideTo (preDelay.get() * samplesPerMs, getGlideLength());
        sweep.glideTo (depth.get() * samplesPerMs, getGlideLength());
        // The more feedback, of either sign, the softer the echo: a gain of 3.807 or -3.807 brings
        // wet from 0.75 down to about 0.47.
        wet = 0.75f * (1 - 0.000122f * std::pow (feedback.get(), 6.0f));
        lfo.setFrequency (getSampleRate(), speed.get());
    }

    void process (float& left, float& right) override
    {
        lfo.advance();
        // Taken once for both sides; calling next() in play() would run the glides at double
        // speed.
        const float start = shortest.next(), reach = sweep.next();
        left = play (sides[0], left, start + reach * std::abs (lfo.get()));
        right = play (sides[1], right, start + reach * std::abs (lfo.get (1 - 0.5f * stereo.get())));
    }

    float play (Side& side, float x, float delay) const
    {
        // What comes back saturates. A hundredth more than 1 and a quarter: so was the loop measured.
        const float u = std::clamp (1.0114f * feedback.get() * side.echo, -2.0f, 2.0f);
        // The curve's slope, 1 - u * u / 4, is zero at 2 and -2, just where the clamp cuts in, so
        // there is no corner. What comes back is thus at most 0.253 * 1.333, about 0.337.
        side.line.store (x + 0.253f * (u - 0.08333318f * u * u * u));
        side.echo = side.line.readCatmullRom (delay);
        side.line.advance();
        return 0.75f * x + wet * side.echo;
    }

    static float getMilliseconds (float x) { return lookupBreakpointTable (timeCurve, x); }
    static float getGain (float x) { return (0.94f * holdKnob (x) + 0.03f - 0.5f) * 8.1f; }

    FxSetting<float> speed{ *this, "fLFORate", 4 }, depth{ *this, "fLFODepth", 0.25, fxGlide, getMilliseconds };
    FxSetting<float> feedback{ *this, "fFeedback", 0.75, 0.425, getGain }, stereo{ *this, "fStereo", 0, fxGlide };
    FxSetting<float> preDelay{ *this, "fPreDelay", 0.5, 0.425, getMilliseconds };
    FxSetting<float> syncOn{ *this, "iSync", 0 }, noteLength{ *this, "iSyncIndex", 10 }, tempo{ *this, "fTempo", 120 };
    FxTempoSync<float> sync{ *this, speed, { syncOn, noteLength, tempo }, FxTempoSync<float>::hertz, 0.01f, 10 };

    Side sides[2];
    FxLfo lfo;
    glide<float> shortest, sweep; ///< samples
    float wet = 0;
};

void registerFlangerSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Flanger> (registry, "flangerSESP_circuit",
                                { "Nimbus Flanger", "SESPFXModels", "Nimbus Flanger Circuit", "220709" });
}
