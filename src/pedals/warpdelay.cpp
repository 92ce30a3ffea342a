/*
 * Each channel writes its input and part of its echo to a delay line and reads it with a tap that
 * moves away from the present while the warp is up. process() lets the speed follow the knob,
 * moves the tap and may send it home, all before it renews the two remembered samples that
 * isAlike() compares.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxdelayline.h"
#include "fx/fxfilters.h"
#include "fx/fxtemposync.h"
#include "pedals/driftingtap.h"
#include "pedals/echoes.h"

namespace
{
/** What one channel remembers. */
struct WarpSide
{
    FxDelayLine<float> line;
    DriftingTap tap;
    float speed = 0; ///< 0.5 holds the sound, 1 plays it backwards
    float lastInput = 0, lastRead = 0, heard = 0;
    FxFirstOrderFilter steadyCut; ///< a sound that stands still is a steady voltage
};
} // namespace

/** Turns time back: the higher the warp, the slower the sound comes out, until it stands still and then runs backwards.
    Let go, it waits for a moment when past and present are alike, and slips back. */
class SESP_WarpDelay final : public FxTwinCore<float, WarpSide>
{
public:
    void reset() override
    {
        for (auto& side : sides)
        {
            side.line.reset();
            side.tap.place = side.speed = side.lastInput = side.lastRead = side.heard = 0;
            side.tap.end = wayEnd;
            side.steadyCut.reset();
        }
    }

private:
    void prepare() override
    {
        const float rate = getSampleRate();
        for (auto& side : sides)
        {
            // Room for twice the longest delay that holdDelay() lets through, 2600 ms.
            side.line.prepare ((size_t) std::lround (5.2f * rate) + 1);
            side.tap.fadeLength = 0.05f * rate;
            side.steadyCut.design ({ rate, FxFirstOrderFilter::highPass, 10 });
        }
        // Above 48 kHz the root keeps the time the same: at 96 kHz two steps of 0.9995 make one of
        // 0.999.
        speedPole = rate > 48000 ? std::pow (0.999f, 48000 / rate) : 2.08125e-5f * rate;
        speedStep = 0.02f / rate;
    }

    void design() override
    {
        // The way is twice the delay, since a tap at full speed covers two samples per sample:
        // 2400 ms at 48 kHz make 230399 samples, passed in 2.4 seconds.
        wayEnd = 0.002f * delay.get() * getSampleRate() - 1;
        mixed = getEchoMix (mix.get());
    }

    float process (float x, WarpSide& side) override
    {
        // The names bind to the fields of WarpSide by position, so a new order there has to be
        // followed here.
        auto& [line, tap, speed, lastInput, lastRead, heard, steadyCut] = side;
        const float input = 0.7f * x;
        // The feedback fades in up to a speed of 0.25. At 0 there is none, as a tap that is back
        // home would feed the sound straight into itself.
        const float fedBack = std::min (4 * speed, 1.0f) * feedback.get() * heard;
        line.store (holdFeedback (input + fedBack));

        const float missing = warp.get() - speed;
        // The curve alone would only creep towards the knob. The last 0.01 goes in even steps, at
        // most half a second long, and ends on the knob's value.
        speed += std::abs (missing) >= 0.01f ? (1 - speedPole) * missing : std::clamp (missing, -speedStep, speedStep);
        tap.move (2 * speed);
        // A new delay time waits while the tap is within one fade of the new end or past it.
        if (tap.place < wayEnd - tap.fadeLength)
            tap.end = wayEnd;

        if (warp.get() == 0 && isAlike (line.readLinear ((float) tap.place), input, side))
            tap.place = speed = 0;
        lastRead = tap.read (line);
        lastInput = input;
        line.advance();
        heard = steadyCut.process (lastRead);
        return mixed.mix (x, heard);
    }

    /** True where both waves rise through the same height. */
    static bool isAlike (float past, float present, const WarpSide& side)
    {
        const float pastStep = past - side.lastRead, presentStep = present - side.lastInput;
        // In silence both steps are 0 and their product fails the test, so the tap stays where it
        // is until there is sound.
        return pastStep * presentStep > 0 && std::abs (pastStep - presentStep) < 0.0025f &&
               std::abs (past - present) < 0.0001f && past < side.lastInput && side.lastRead < present;
    }

    static float holdDelay (float ms) { return std::clamp (ms, 100.0f, 2600.0f); }

    FxSetting<float> delay{ *this, "fDelay", 2400, 0.425, holdDelay };
    FxSetting<float> feedback{ *this, "fFeedback", 0, fxGlide, holdKnob }, mix{ *this, "fMix", 1, fxGlide };
    FxSetting<float> warp{ *this, "fWarp", 0, 0, holdKnob };
    FxSetting<float> syncOn{ *this, "iSync", 0 }, unusedTails{ *this, "iTails", 0 };
    FxSetting<float> noteLength{ *this, "iSyncIndex", 10 }, tempo{ *this, "fTempo", 120 };
    FxTempoSync<float> sync{ *this, delay, { syncOn, noteLength, tempo }, FxTempoSync<float>::milliseconds, 200, 2400 };

    FxMixLaw<float> mixed;
    float wayEnd = 0; ///< samples
    float speedPole = 0, speedStep = 0;
};

void registerWarpDelaySESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_WarpDelay> (registry, "warpDelaySESP_circuit",
                                  { "Warp Delay", "SESPFXModels", "Warp Delay Circuit", "220814" });
}
