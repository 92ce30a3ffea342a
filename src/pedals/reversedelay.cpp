/*
 * Records the input and reads it with a tap that runs back through the line, then sends the result
 * into an echo with feedback. design turns the delay setting into wayEnd for the tap and echoDelay
 * for the echo, and process uses both for each sample. Very short delays skip the backward tap and
 * read the line at a fixed distance. The filters work on the sum of echo and backward sound just
 * before it is mixed with the input.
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
struct ReverseChannelState
{
    FxDelayLine<float, std::int16_t> line;
    FxCrossfadeDelayLine<float, std::int16_t> echo;
    DriftingTap tap;
    FxBiquad lowCut, highCut;
};
} // namespace

/** Plays what it heard backwards, one window after the other, with an echo behind it. */
class SESP_Reverse final : public FxTwinCore<float, ReverseChannelState>
{
public:
    void reset() override
    {
        for (auto& side : sides)
        {
            side.line.reset();
            side.echo.reset();
            side.tap.place = 0;
            side.tap.end = wayEnd;
            side.lowCut.reset();
            side.highCut.reset();
        }
    }

private:
    void prepare() override
    {
        const float rate = getSampleRate();
        for (auto& side : sides)
        {
            // holdDelay allows 5000 ms, and the tap travels twice that, so this line needs 10 s
            // and the echo 5 s, with a hundredth to spare. A higher limit there needs longer lines
            // here.
            side.line.prepare ((size_t) std::lround (10.01f * rate) + 1);
            side.echo.prepare (rate, (size_t) std::lround (5.01f * rate) + 1, echoFade);
            side.tap.fadeLength = 0.05f * rate;
        }
    }

    void design() override
    {
        const double rate = getSampleRate();
        // For 300 ms at 48000 Hz this is 28799, which a tap moving by 2 covers in 14400 samples,
        // just one window.
        wayEnd = 0.002f * delay.get() * getSampleRate() - 1;
        // The echo is read before the new sample is stored, so the nearest one it can ask for is 1
        // back.
        echoDelay = std::max (1, (int) (0.001f * delay.get() * getSampleRate()));
        for (auto& side : sides)
        {
            if (lowCut.hasChanged())
                side.lowCut.design ({ .sampleRate = rate, .kind = FxBiquad::highPass, .hz = lowCut.get() });
            if (highCut.hasChanged())
                side.highCut.design ({ .sampleRate = rate, .kind = FxBiquad::lowPass, .hz = highCut.get() });
        }
        mixed = getEchoMix (mix.get());
    }

    float process (float x, ReverseChannelState& side) override
    {
        side.line.store (0.35f * x);
        // The added 1 takes back the one subtracted in design: 50 ms is read exactly 100 ms
        // behind.
        const float played = delay.get() < shortestWindow ? side.line.readLinear (wayEnd + 1) : playBackwards (side);
        const float echo = side.echo.read (echoDelay);
        side.echo.store (feedback.get() * echo + played);
        side.line.advance();
        side.echo.advance();
        // The cuts lie outside the feedback, so repeats do not lose more lows and highs each time
        // round.
        return mixed.mix (x, side.highCut.process (side.lowCut.process (echo + played)));
    }

    /** A window that became shorter than what it has played already ends at once. */
    float playBackwards (ReverseChannelState& side) const
    {
        auto& tap = side.tap;
        // The delay grows by 2 while the line moves on by 1, so the reading point goes back in
        // time one sample per sample: backwards at normal speed.
        tap.move (2);
        // The end may move only while a whole fade still fits before it. If at 48000 Hz the delay
        // drops from 300 to 100 ms with the tap at 20000, the end becomes 22400, not 9599.
        if (tap.place <= tap.end - tap.fadeLength)
            tap.end = std::max<double> (wayEnd, tap.place + tap.fadeLength);
        return tap.read (side.line);
    }

    static constexpr float shortestWindow = 68; ///< ms; below that it is a plain echo, twice as late

    static float holdDelay (float ms) { return std::clamp (ms, 0.0f, 5000.0f); }

    FxSetting<float> delay{ *this, "fDelay", 300, 0.425, holdDelay };
    FxSetting<float> feedback{ *this, "fFeedback", 0.5, fxGlide, holdKnob }, mix{ *this, "fMix", 0.3, fxGlide };
    FxSetting<float> lowCut{ *this, "fLowCut", 20, fxGlide }, highCut{ *this, "fHighCut", 20000, fxGlide };
    FxSetting<float> syncOn{ *this, "iSync", 0 }, unusedTails{ *this, "iTails", 0 };
    FxSetting<float> noteLength{ *this, "iSyncIndex", 10 }, tempo{ *this, "fTempo", 120 };
    FxTempoSync<float> sync{ *this, delay, { syncOn, noteLength, tempo }, FxTempoSync<float>::milliseconds, 0, 4000 };

    FxMixLaw<float> mixed;
    float wayEnd = 0;  ///< of the backward reading, in samples: twice the window
    int echoDelay = 1; ///< samples
};

void registerReverseSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Reverse> (registry, "reverseSESP_circuit",
                                { "Reverse Effect", "SESPFXModels", "Reverse Effect Circuit", "220720" });
}
