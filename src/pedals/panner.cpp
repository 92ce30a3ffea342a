/*
 * Places a stereo sound by three means that work together: a fixed level for each side, a delay on
 * one side and a swing that dims the two sides in turn. design() turns the settings into the level
 * and delay of each Side and the depth of the swing. process() dims both channels by the swing and
 * sends them through play(), which adds level and delay. The speed goes another way: process()
 * reads it itself.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxdelayline.h"
#include "fx/fxlfo.h"
#include "fx/fxtemposync.h"

/** Moves the sound between the speakers, by level and by a short delay on one side. */
class SESP_Panner final : public FxStereoCore<float>
{
public:
    void reset() override
    {
        for (auto& side : sides)
            side.line.reset();
        lfo.reset();
    }

private:
    static constexpr float longestDelay = 0.1f; ///< seconds

    struct Side
    {
        FxCrossfadeDelayLine<float> line;
        int delay = 0;
        float level = 1;
    };

    void prepare() override
    {
        const float rate = getSampleRate();
        // At 48000 Hz this asks for 4801 samples, one more than the longest delay of 4800 that
        // design() can set.
        for (auto& side : sides)
            side.line.prepare (rate, (size_t) std::lround (longestDelay * rate) + 1, 0.1f);
        lfo.setKind (FxLfo::trapezoid);
        swingSpeed = -1; // it has to be counted anew
    }

    void design() override
    {
        // From -1 to 1 the setting becomes an angle from 0 to a quarter turn. In the middle both
        // levels are 0.707, and their squares add up to 1 at every place.
        const float angle = (pan.get() + 1) * 0.7853982f;
        sides[0].level = std::cos (angle);
        sides[1].level = std::sin (angle);

        // The setting counts in microseconds and its sign picks the side: at 48000 Hz, -500 delays
        // the left by 24 samples and the right by none.
        const float seconds = 1e-6f * delay.get();
        const auto samples = (int) std::round (std::min (std::abs (seconds), longestDelay) * getSampleRate());
        sides[0].delay = seconds < 0 ? samples : 0;
        sides[1].delay = seconds > 0 ? samples : 0;

        swing = depth.get() * depth.get();
        lfo.setShape (0.1f + 0.9f * shape.get());
    }

    void process (float& left, float& right) override
    {
        // A new speed begins with the next turn, so that the swing stays whole.
        if (swingSpeed != speed.get() && lfo.getPhase() < 0.1f)
        {
            swingSpeed = speed.get();
            lfo.setFrequency (getSampleRate(), swingSpeed);
        }
        lfo.advance();
        const float place = lfo.get();
        // With swing at 1, a place of 1 silences the left and leaves the right whole, -1 does the
        // reverse, and 0 halves both.
        left = play (sides[0], left * (1 - 0.5f * (1 + place) * swing));
        right = play (sides[1], right * (1 - 0.5f * (1 - place) * swing));
    }

    static float play (Side& side, float x)
    {
        side.line.store (side.level * x);
        const float y = side.line.read (side.delay);
        side.line.advance();
        return y;
    }

    static float getPlace (float percent) { return std::clamp (0.01f * percent, -1.0f, 1.0f); }

    FxSetting<float> pan{ *this, "fPan", 0, fxGlide, getPlace }, speed{ *this, "fRate", 1 };
    FxSetting<float> depth{ *this, "fDepth", 0, fxGlide }, delay{ *this, "fDelay", 0 };
    FxSetting<float> shape{ *this, "fShape", 0.5, fxGlide };
    FxSetting<float> syncOn{ *this, "iSync", 0 }, noteLength{ *this, "iSyncIndex", 10 }, tempo{ *this, "fTempo", 120 };
    FxTempoSync<float> sync{ *this, speed, { syncOn, noteLength, tempo }, FxTempoSync<float>::hertz, 0.1f, 12 };

    Side sides[2];
    FxLfo lfo;
    float swing = 0, swingSpeed = -1;
};

void registerPannerSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Panner> (registry, "pannerSESP_circuit",
                               { "Auto Panner", "SESPFXModels", "Auto Panner Circuit", "220709" });
}
