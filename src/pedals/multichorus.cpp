#include "fx/fxcorecircuit.h"
#include "fx/fxdelayline.h"
#include "fx/fxlfo.h"
#include "fx/fxmutedchange.h"
#include "fx/fxtemposync.h"

namespace
{
/** How the voices of a side stand together. */
struct Arrangement
{
    int voices;
    float depths[3]; ///< the more there are, the less alike they swing
    float inputGain; ///< all together are about as loud as the sound alone
};
constexpr Arrangement arrangements[] = { { 2, { 1, 1, 0 }, 0.928f },
                                         { 2, { 1, 0.8695652f, 0 }, 0.928f },
                                         { 3, { 1, 0.82608694f, 0.73913044f }, 0.68f } };
/** The third arrangement with straight swings: the last voices repeat what the first ones made. */
constexpr float inputGainInRow = 0.415f;

/** A voice walks to a new delay in this many samples. */
constexpr int samplesPerStep = 32;

struct ChorusVoice
{
    float delay = 0, slope = 0; ///< in samples, and for each sample
};

struct ChorusSide
{
    FxDelayLine<float> line;
    ChorusVoice voices[3];
    float band = 0, bass = 0;

    /** Splits the bass off, which stays dry, and answers the rest. */
    float splitBass (float x, float share)
    {
        const float rest = x - 2 * band - bass;
        band += share * rest;
        bass += share * band;
        return rest;
    }
};
} // namespace

/** A chorus of two or three voices on each side; the right ones swing against the left ones. */
class SESP_MultiChorus final : public FxStereoCore<float>
{
public:
    void reset() override
    {
        for (auto& side : sides)
        {
            side.line.reset();
            side.band = side.bass = 0;
        }
        lfo.reset();
        changeover.reset();
        jumpToDelays();
    }

private:
    void prepare() override
    {
        for (auto& side : sides)
            side.line.prepare ((size_t) std::lround (0.06f * getSampleRate()) + 1);
        lfo.setKind (FxLfo::ramp); // its size is the swing
        changeover.prepare (getSampleRate(), 0.0125f);
    }

    void design() override
    {
        const float samplesPerMs = 0.001f * getSampleRate();
        shortest = preDelay.get() * samplesPerMs;
        swing = depth.get() * samplesPerMs;
        lfo.setFrequency ((double) getSampleRate() / samplesPerStep, speed.get());
        bassShare =
            std::min (2 * std::sin (3.1415927f * std::clamp (lowCut.get() / getSampleRate(), 0.0f, 0.5f)), 0.7f);

        const float m = mix.get();
        dry = 1 - m * m;
        wet = 2 * m - m * m;
        narrowing = 0.5f * (1 - width.get());

        if (isStarting())
            arrange();
    }

    /** Whether the player asks for another arrangement than the one that plays. */
    bool isWaiting() const { return getWanted() != arrangement || (shape.getKind() != 0) != isRounded; }
    int getWanted() const { return std::min (voices.getKind(), 2); }

    void arrange()
    {
        arrangement = getWanted();
        isRounded = shape.getKind() != 0;
        isInRow = arrangement == 2 && !isRounded;
        inputGain = isInRow ? inputGainInRow : arrangements[arrangement].inputGain;
        jumpToDelays();
    }

    float getSwing (float ahead) const
    {
        const float g = std::abs (lfo.get (ahead));
        return isRounded ? g * g * (3 - 2 * g) : g;
    }

    /** Where the voices are going: the first with the swing, the second against it, the third a quarter turn on. */
    template <class Visit>
    void visitVoices (Visit&& visit)
    {
        const float first = getSwing (0), places[] = { first, 1 - first, getSwing (0.25f * width.get()) };
        for (size_t i = 0; i < std::size (places); ++i)
        {
            const float reach = swing * arrangements[arrangement].depths[i];
            visit (sides[0].voices[i], shortest + reach * places[i]);
            visit (sides[1].voices[i], shortest + reach * (1 - places[i]));
        }
    }

    void jumpToDelays()
    {
        countdown = 0;
        visitVoices ([] (ChorusVoice& voice, float delay) { voice = { delay, 0 }; });
    }

    void process (float& left, float& right) override
    {
        const float level = changeover.advance (isWaiting(), [this] { arrange(); });
        if (--countdown <= 0)
        {
            countdown = samplesPerStep;
            lfo.advance();
            visitVoices ([] (ChorusVoice& voice, float delay)
                         { voice.slope = (delay - voice.delay) / samplesPerStep; });
        }
        for (auto& side : sides)
            for (auto& voice : side.voices)
                voice.delay += voice.slope;

        const float x[] = { sides[0].splitBass (left, bassShare), sides[1].splitBass (right, bassShare) };
        float sung[2];
        if (isInRow)
            singInRow (x, level * inputGain, sung);
        else
            singApart (x, level * inputGain, sung);
        for (auto& side : sides)
            side.line.advance();

        const float common = narrowing * (sung[0] - sung[1]);
        left = level * (dry * (left - sides[0].bass) + sides[0].bass + wet * (sung[0] - common));
        right = level * (dry * (right - sides[1].bass) + sides[1].bass + wet * (sung[1] + common));
    }

    /** Each side has its own line and its own voices. */
    void singApart (const float (&x)[2], float gain, float (&sung)[2])
    {
        for (size_t i = 0; i < 2; ++i)
        {
            auto& [line, singers, band, bass] = sides[i];
            line.store (gain * x[i]);
            sung[i] = line.readCatmullRom (singers[0].delay) + secondLevel * line.readCatmullRom (singers[1].delay);
            if (arrangements[arrangement].voices > 2)
                sung[i] += line.readCatmullRom (singers[2].delay);
        }
    }

    /** Both sides share two lines. The second one takes in what the voices of the first one made of the sound. */
    void singInRow (const float (&x)[2], float gain, float (&sung)[2])
    {
        auto &first = sides[0].line, &second = sides[1].line;
        first.store (gain * (x[0] + x[1]));
        const float one = first.readCatmullRom (sides[0].voices[0].delay),
                    other = first.readCatmullRom (sides[1].voices[0].delay);
        second.store (0.707f * gain * (0.5f * (x[0] + x[1]) + one + other));
        sung[0] = one + secondLevel * other + second.readCatmullRom (sides[0].voices[2].delay);
        sung[1] = other + secondLevel * one + second.readCatmullRom (sides[1].voices[2].delay);
    }

    static constexpr float secondLevel = 0.4f; ///< of the voice that both sides have

    static float getMilliseconds (float x) { return 24 * x * x; }

    FxSetting<float> speed{ *this, "fLFORate", 1 }, depth{ *this, "fLFODepth", 0.5, fxGlide, getMilliseconds };
    FxSetting<float> width{ *this, "fWidth", 1, fxGlide }, mix{ *this, "fMix", 0.5, fxGlide };
    FxSetting<float> preDelay{ *this, "fPreDelay", 0.5, fxGlide, getMilliseconds };
    FxSetting<float> lowCut{ *this, "fLoCut", 510, fxGlide };
    FxSetting<float> voices{ *this, "iVoices", 2 }, shape{ *this, "iLFOShape", 0 };
    FxSetting<float> syncOn{ *this, "iSync", 0 }, noteLength{ *this, "iSyncIndex", 10 }, tempo{ *this, "fTempo", 120 };
    FxTempoSync<float> sync{ *this, speed, { syncOn, noteLength, tempo }, FxTempoSync<float>::hertz, 0.1f, 10 };

    ChorusSide sides[2];
    FxLfo lfo;
    FxMutedChange changeover;
    int countdown = 0, arrangement = 2;
    bool isRounded = false, isInRow = true;
    float shortest = 0, swing = 0; ///< samples
    float bassShare = 0, inputGain = 0, dry = 1, wet = 0, narrowing = 0;
};

void registerMultiChorusSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_MultiChorus> (registry, "MultiChorusSESP_circuit",
                                    { "Multistage Chorus", "SESPFXModels", "Multistage Chorus Circuit", "220912" });
}
