/*
 * Delays the sound of each channel, softens its attacks, narrows its band, shifts it by octaves
 * and sends it through a room. design() turns the settings into values for both sides, and
 * process() then handles one side per call, with the delay, filters, shifter and room that belong
 * to that side. The room makes a left and a right signal from one channel, so each side works out
 * a pair, blends it and returns the half that is its own.
 */
#include "fx/autoswellstate.h"
#include "fx/fxcorecircuit.h"
#include "fx/fxpeaklimiter.h"
#include "fx/fxpitchshifter.h"
#include "fx/fxtemposync.h"
#include "pedals/echoes.h"
#include "pedals/nimbusreverb.h"

namespace
{
// The low pass sits ahead of the shifter because shifting up multiplies the frequencies: 6000 Hz
// doubled and 3000 Hz times four both end near 12000 Hz, which leaves little to fold back at the
// usual rates.
struct ShimmerInterval
{
    float ratio;
    double highest; ///< Hz that go into the shifter
};

/** Two octaves down, one down, one up, two up. */
constexpr ShimmerInterval intervals[] = {
    { 0.24999972f, 12000 }, { 0.49999973f, 12000 }, { 2.0000012f, 6000 }, { 4.0000043f, 3000 }
};

/** One channel, from the string to the room. */
struct ShimmerChannelState
{
    struct Output
    {
        FxBiquad peak, highPass;
        FxPeakLimiter<float> limiter;

        // The doubling comes before the limiter. Behind it, the limited peaks would leave twice as
        // high.
        float process (float x) { return limiter.process (2 * highPass.process (peak.process (x))); }
    };

    FxCrossfadeDelayLine<float> line;
    AutoSwellState<float> swell;
    FxBiquad lowPass, highPass;
    FxPitchShifter<float> shifter;
    NimbusRoom room;
    // One for each half of the pair that the room returns. Both run on both sides, because the
    // blend needs left and right even though one of them is dropped afterwards.
    Output outputs[2];
};
} // namespace

/** A cloud of octaves: the notes lose their attack, go up or down by octaves, and fill a large room. */
class SESP_Shimmer final : public FxTwinCore<float, ShimmerChannelState>
{
public:
    void reset() override
    {
        for (auto& side : sides)
        {
            side.line.reset();
            side.swell.reset();
            side.lowPass.reset();
            side.highPass.reset();
            side.shifter.reset();
            side.room.reset();
            for (auto& output : side.outputs)
            {
                output.peak.reset();
                output.highPass.reset();
                output.limiter.reset();
            }
        }
    }

private:
    void prepare() override
    {
        const float rate = getSampleRate();
        for (auto& side : sides)
        {
            // The line holds 4.5 seconds, a little more than the 4400 ms that holdDelay() lets
            // through. Raise one limit and the other has to follow.
            side.line.prepare (rate, (size_t) std::lround (4.5f * rate) + 1, echoFade);
            side.swell.prepare (rate);
            side.swell.design ({ .threshold = 0.4f, .aheadMs = 0.7f, .holdMs = 100, .riseMs = 300, .windowMs = 100 });
            side.highPass.design ({ .sampleRate = rate, .kind = FxBiquad::highPass, .hz = 100, .q = 1 });
            side.shifter.prepare (rate, 10, 0.5f);
            side.room.prepare (rate);
            side.room.setKind (1);
            side.room.setSize (1);
            for (auto& output : side.outputs)
                output.limiter.design (rate, 0.2f, 1, 400, 20);
        }
    }

    void design() override
    {
        // process() reads the line before it stores the new sample, so a delay of 0 would ask for
        // a sample that is not there yet. The added 1 prevents that: 50 ms at 44100 Hz make 2206.
        delaySamples = (int) (0.001f * delay.get() * getSampleRate()) + 1;
        blend.setWidth (width.get());
        mixed = FxMixLaw<float>::overlapping (mix.get());
        // The settings are asked again for the second side, so hasChanged() has to give the same
        // answer throughout one design().
        for (auto& side : sides)
        {
            if (interval.hasChanged())
            {
                // A kind above 3 takes the last row. Kind 2 means one octave up, with 6000 Hz as
                // the low pass.
                const auto& [ratio, highest] = intervals[std::min (interval.getKind(), 3)];
                side.shifter.setRatio (ratio);
                side.lowPass.design ({ .sampleRate = getSampleRate(), .hz = highest, .q = 1 });
            }
            if (time.hasChanged())
                side.room.setTime (time.get());
            if (highCut.hasChanged())
                side.room.setColour (highCut.get());
            if (tone.hasChanged())
                designTone (side);
        }
    }

    void designTone (ShimmerChannelState& side) const
    {
        // Squaring gives the low frequencies more of the knob's travel: 0 is 100 Hz, 0.5 is 2075
        // Hz and 1 is 8000 Hz. The high pass follows an octave below the peak, at 1037.5 Hz for
        // the middle.
        const double rate = getSampleRate(), hz = 7900 * tone.get() * tone.get() + 100;
        for (auto& output : side.outputs)
        {
            output.peak.design ({ rate, FxBiquad::peak, hz, 6, 1.5 });
            output.highPass.design ({ .sampleRate = rate, .kind = FxBiquad::highPass, .hz = hz / 2, .q = 1 });
        }
    }

    float process (float x, ShimmerChannelState& side) override
    {
        const float late = side.line.read (delaySamples);
        side.line.store (x);
        side.line.advance();

        const float bowed = side.highPass.process (side.lowPass.process (side.swell.process (late)));
        float left = side.shifter.process (bowed), right = left;
        side.room.process (left, right);
        left = side.outputs[0].process (left);
        right = side.outputs[1].process (right);
        blend.process (left, right);
        // The side is recognised by its address, so process() must be given the elements of sides
        // themselves and not copies.
        return mixed.mix (x, &side == &sides[0] ? left : right);
    }

    static float holdDelay (float ms) { return std::clamp (ms, 0.0f, 4400.0f); }
    static float getRoomTime (float x) { return 0.4f + 0.6f * holdKnob (x); }

    FxSetting<float> delay{ *this, "fDelay", 50, 0, holdDelay },
        time{ *this, "fReverbTime", 0.5, fxGlide, getRoomTime };
    FxSetting<float> mix{ *this, "fMix", 0.4, fxGlide, holdKnob }, tone{ *this, "fTone", 0.5, fxGlide, holdKnob };
    FxSetting<float> width{ *this, "fWidth", 1, fxGlide, holdKnob }, highCut{ *this, "fHighCut", 1100, fxGlide };
    FxSetting<float> interval{ *this, "iInterval", 2 }, syncOn{ *this, "iSync", 0 }, unusedTails{ *this, "iTails", 0 };
    FxSetting<float> noteLength{ *this, "iSyncIndex", 10 }, tempo{ *this, "fTempo", 120 };
    // Built from the settings above, so it must be declared after them. Its upper limit of 4000 ms
    // stays within the 4400 of holdDelay().
    FxTempoSync<float> sync{ *this, delay, { syncOn, noteLength, tempo }, FxTempoSync<float>::milliseconds, 0, 4000 };

    int delaySamples = 1;
    SideBlend blend;
    FxMixLaw<float> mixed;
};

void registerShimmerSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Shimmer> (registry, "shimmerSESP_circuit",
                                { "Shimmer Reverb", "SESPFXModels", "Shimmer Circuit", "220720" });
}
