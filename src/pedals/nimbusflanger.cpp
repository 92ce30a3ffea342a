/*
 * Sends both sides through short delays swept by one LFO and feeds a filtered sum of the two back
 * into both. prepare() sizes the lines and fixes the filter's step, design() turns the knobs into
 * gliding delay bounds and gains, and process() stores, reads, advances and then filters. As the
 * filter comes last, what is stored is the band left over from the sample before.
 */
#include "common/glide.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxdelayline.h"
#include "fx/fxfilters.h"
#include "fx/fxhold.h"
#include "fx/fxlfo.h"
#include "fx/fxpointtable.h"
#include "fx/fxtemposync.h"

// What the knobs do.
static constexpr FxPoint depthCurve[] = { { 0, 0 }, { 0.1f, 0.02f }, { 0.5f, 0.2f }, { 1, 1 } };
static constexpr FxPoint feedbackCurve[] = { { 0, 0 }, { 0.5f, 0.75f }, { 1, 0.92f } };

/** A flanger whose two sides share one feedback: only the middle of the spectrum goes around, and it bends before it
    howls. */
class SESP_NimbusFlanger final : public FxStereoCore<float>
{
public:
    void reset() override
    {
        for (auto& line : lines)
            line.reset();
        lfo.reset();
        band = low = steady = 0;
    }

private:
    void prepare() override
    {
        const float rate = getSampleRate();
        for (auto& line : lines)
            line.prepare ((size_t) std::lround (0.015f * rate) + 1);
        lfo.setKind (FxLfo::triangle);
        // Low rates take several filter steps per sample: 48000 needs 1, 32000 needs 2, which
        // makes bandShare 16000 / 64000 = 0.25.
        filterSteps = (int) std::ceil (40000 / rate); // longer ones would make the feedback howl
        bandShare = 16000 / (rate * (float) filterSteps);
        steadyShare = (float) getSmootherCoefficient (rate, 4);
    }

    void design() override
    {
        const float m = (1 - depth.get()) * (1 - depth.get()), f = feedback.get(), over = std::max (f - 0.6f, 0.0f);
        // Depth 0 gives m = 1, a start of 0.8 ms and a reach of 0.1 ms; depth 1 gives m = 0, 0.1
        // ms and 13.5 ms. Both stay within the 15 ms of the lines.
        shortest.glideTo ((0.0007f * m + 0.0001f) * getSampleRate(), getGlideLength());
        sweep.glideTo ((0.0135f - 0.0134f * m) * getSampleRate(), getGlideLength());
        // The curve ends at 0.92, which gives 1.015, so only the top of the knob lifts the loop
        // above 1.
        feedbackGain = f > 0.91f ? (f - 0.91f) * 1.5f + 1 : f * 1.1f;
        // Makes room for strong feedback: nothing is taken off up to f = 0.6, while f = 0.92
        // leaves 1 - 3.125 * 0.32 * 0.32 = 0.68.
        inputGain = 1 - 3.125f * over * over;
        lfo.setFrequency (getSampleRate(), speed.get());
    }

    void process (float& left, float& right) override
    {
        const float returned = feedbackGain * band;
        // A slow average of the returned signal, subtracted below so that a constant offset can't
        // build up in the loop.
        steady += (returned - steady) * steadyShare;
        lines[0].store (left * inputGain + returned - steady);
        lines[1].store (right * inputGain + returned - steady);

        lfo.advance();
        const float start = shortest.next(), reach = sweep.next();
        const auto getDelay = [=] (float place) { return (0.25f * place + 0.5f) * reach + start; };
        const float delay = getDelay (lfo.get());
        const float first = lines[0].readLinear (delay), second = lines[1].readLinear (delay);
        // Only the heard right side uses the width; the feedback takes second, read at the same
        // delay as first.
        const float aside = lines[1].readLinear (getDelay (lfo.get (width.get())));
        for (auto& line : lines)
            line.advance();

        for (int i = 0; i < filterSteps; ++i)
        {
            // Limiting the old band from below bends its negative half, which holds the loop in
            // when feedbackGain exceeds 1.
            const float held = std::max (band, -0.0157644f);
            band = (first + second - low - 2 * held) * bandShare + held;
            low += bandShare * band;
        }

        left += (first - left) * mix.get();
        right += (aside - right) * mix.get();
    }

    static float bendDepth (float x) { return lookupBreakpointTable (depthCurve, x); }
    static float bendFeedback (float x) { return lookupBreakpointTable (feedbackCurve, holdKnob (x)); }

    FxSetting<float> speed{ *this, "fLFORate", 4 }, depth{ *this, "fLFODepth", 0.15, fxGlide, bendDepth };
    FxSetting<float> feedback{ *this, "fFeedback", 0.5, fxGlide, bendFeedback };
    FxSetting<float> width{ *this, "fWidth", 0, fxGlide }, mix{ *this, "fMix", 0.7, fxGlide };
    FxSetting<float> syncOn{ *this, "iSync", 0 }, tempo{ *this, "fTempo", 120 }, noteLength{ *this, "iSyncIndex", 10 };
    // Has to stay below the settings it is given, because members are constructed in the order of
    // their declaration.
    FxTempoSync<float> sync{ *this, speed, { syncOn, noteLength, tempo }, FxTempoSync<float>::hertz, 0.1f, 10 };

    FxDelayLine<float> lines[2];
    FxLfo lfo;
    glide<float> shortest, sweep; ///< samples
    float feedbackGain = 0, inputGain = 1;
    int filterSteps = 1;
    float band = 0, low = 0, bandShare = 0; ///< of the filter in the feedback
    float steady = 0, steadyShare = 0;      ///< voltage that may not go around
};

void registerNimbusFlangerSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_NimbusFlanger> (registry, "nimbusFlangerSESP_circuit",
                                      { "Nimbus Flanger", "SESPFXModels", "Nimbus Flanger Circuit", "220709" });
}
