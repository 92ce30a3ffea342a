/*
 * Shifts the left and right inputs by small, separate ratios, filters and delays the copies, and
 * mixes them with the delayed dry sound. design() turns the knobs into ratios, delays and gains.
 * process() first updates the one note that both shifters read, then lets each Voice finish its
 * copy, and spreads the two by the width. With the second voice off, both sides carry the copy of
 * the left input.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxdrysignal.h"
#include "fx/fxmixlaw.h"
#include "fx/fxsplicingshifter.h"
#include "pedals/pitchparts.h"

/** A copy of each side, up to half a semitone flat or sharp and a little late: it widens the sound without a swing. */
class SESP_Detune final : public FxStereoCore<float>
{
public:
    void reset() override
    {
        note.reset();
        for (auto& voice : voices)
        {
            voice.shifter.reset();
            voice.lowCut.reset();
            voice.highCut.reset();
            voice.line.reset();
            voice.dry.reset();
        }
    }

private:
    struct Voice
    {
        FxSplicingShifter<float> shifter;
        FxBiquadChain<2> lowCut, highCut;
        FxCrossfadeDelayLine<float> line;
        int delay = 1; ///< samples
        FxDrySignal<float> dry;

        // Advancing comes last, so that the store and the read belong to the same step of the
        // line.
        float finish (float x)
        {
            line.store (highCut.process (lowCut.process (x)));
            const float y = line.read (delay);
            line.advance();
            return y;
        }
    };

    void prepare() override
    {
        static constexpr FxShifterTuning tuning = {
            0.75, 1, 0.125, 0, 0.02427, 0.015, 0.01, 0.994, 1, 8000, 1500, 1500
        };
        const float rate = getSampleRate();
        note.prepare (rate, { .scale = 1 });
        for (auto& voice : voices)
        {
            voice.shifter.prepare (rate, { .slowSpeed = -1 });
            voice.shifter.setTuning (tuning);
            // Room for 601 ms: at 48000 Hz that is 28848 + 1 = 28849 samples.
            voice.line.prepare (rate, (size_t) std::lround (0.601f * rate) + 1, 0.003f);
            voice.dry.prepare (rate);
        }
    }

    void design() override
    {
        const double rate = getSampleRate();
        // The middle of the knob is in tune and its ends are half a semitone away. At 0.35 the
        // copy is 0.15 semitones flat, a ratio of 0.9914.
        voices[0].shifter.setRatio (std::exp2 ((firstDetune.get() - 0.5f) / 12));
        voices[1].shifter.setRatio (std::exp2 ((secondDetune.get() - 0.5f) / 12));
        if (firstDelay.hasChanged() || secondDelay.hasChanged())
            setDelays();
        for (auto& voice : voices)
        {
            if (lowCut.hasChanged())
                voice.lowCut.design ({ rate, FxBiquad::highPass, lowCut.get() });
            if (highCut.hasChanged())
                voice.highCut.design ({ rate, FxBiquad::lowPass, highCut.get() });
        }
        law = FxMixLaw<float>::equalPower (mix.get());
        gain = getPitchLevel (level.get());
        // Width 1 gives 0 and keeps the copies apart, 0 gives 0.5 and makes them mono, and -1
        // gives 1 and swaps them.
        across = 0.5f - 0.5f * width.get();
        secondShare = twoVoices.get();
    }

    void setDelays()
    {
        voices[0].delay = getEchoDelay (getSampleRate(), firstDelay.get());
        voices[1].delay = getEchoDelay (getSampleRate(), secondDelay.get());
        // Both dry sides share one delay, taken from the later voice, so they stay in step with
        // each other.
        dryDelay = getDryDelay (getSampleRate(), std::max (voices[0].delay, voices[1].delay));
    }

    void process (float& left, float& right) override
    {
        auto& [first, second] = voices;
        note.process (0.5f * (left + right));
        // The names fit the default knobs, though either voice can go either way. The second
        // shifter runs even while its share is 0, so it is up to date when it fades in.
        const float flat = first.shifter.process (left, note), sharp = second.shifter.process (right, note);
        // At a secondShare of 0 the second line gets the first copy, but still applies its own
        // delay.
        const float a = first.finish (flat), b = second.finish (flat + secondShare * (sharp - flat));
        // Added to one side and taken from the other, so the sum of the two copies is the same at
        // any width.
        const float shared = across * (b - a);
        left = gain * law.mix (first.dry.process (left, dryDelay), a + shared);
        right = gain * law.mix (second.dry.process (right, dryDelay), b - shared);
    }

    static float holdWidth (float x) { return std::clamp (x, -1.0f, 1.0f); }
    // Makes the switch a share of 0 or 1, which glides, so the second voice fades rather than
    // jumps.
    static float isOn (float x) { return fxKind (x) != 0 ? 1.0f : 0.0f; }

    FxSetting<float> firstDetune{ *this, "fDetune1", 0.35, 0, holdKnob };
    FxSetting<float> secondDetune{ *this, "fDetune2", 0.65, 0, holdKnob };
    FxSetting<float> mix{ *this, "fMix", 0.5, fxGlide, holdKnob };
    FxSetting<float> firstDelay{ *this, "fDelay1", 30 }, secondDelay{ *this, "fDelay2", 30 };
    FxSetting<float> lowCut{ *this, "fLowCut", 80, fxGlide, holdCut };
    FxSetting<float> highCut{ *this, "fHighCut", 7482, fxGlide, holdCut };
    FxSetting<float> level{ *this, "fLevel", 0.90909, fxGlide }, width{ *this, "fWidth", 1, fxGlide, holdWidth };
    FxSetting<float> twoVoices{ *this, "iVoices", 1, fxGlide, isOn }; ///< else both sides have the first one

    FxNoteListener<float> note;
    Voice voices[2];
    FxMixLaw<float> law;
    float gain = 1, across = 0, secondShare = 1;
    int dryDelay = 1;
};

void registerDetuneSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Detune> (registry, "DetuneSESP_circuit",
                               { "Detune", "SESPFXModels", "Detune Circuit", "221110" });
}
