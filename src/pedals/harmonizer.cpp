/*
 * Adds two voices in harmony with the note being played. For each sample the input feeds one pitch
 * source, from which both taps read, each into a delay line of its own. When the timer has
 * measured a period, getNote() names the note, harmonise() looks up both intervals in the scale
 * and turnTaps() sets the taps. Changes of key, scale or interval take the same path from
 * design(), without a glide. The dry sound has its own delay, derived from the longer of the two
 * voices' delays.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxdecibels.h"
#include "fx/fxdrysignal.h"
#include "fx/fxmixlaw.h"
#include "fx/fxpitchshifter.h"
#include "fx/fxrisetimer.h"
#include "fx/fxtemposync.h"
#include "pedals/harmony.h"
#include "pedals/pitchparts.h"

#include <utility>

/** Two more guitarists, who know the key: each plays an interval above or below your note, as the scale has it. */
class SESP_SmartHarm final : public FxMonoCore<float>
{
public:
    void reset() override
    {
        source.reset();
        timer.reset();
        loudness.reset();
        dry.reset();
        note = 0;
        for (auto& voice : voices)
        {
            voice.tap.reset();
            voice.line.reset();
        }
    }

    void setParameter (const juce::String& name, float value) override
    {
        FxMonoCore::setParameter (name, value);
        // Learning makes the last note heard the key, if the playing is loud enough at that
        // moment. The flag then lets takeChoice() report the new key.
        if (name.equalsIgnoreCase ("iLearn") && value != 0 && loudness.get() > quietest)
        {
            FxMonoCore::setParameter ("iKey", (float) note);
            hasLearned = true;
        }
    }

    std::optional<Choice> takeChoice() override
    {
        // Lowers the flag as it reads it, so a learned key is reported once.
        if (std::exchange (hasLearned, false))
            return Choice{ "iKey", getKey() };
        return {};
    }

    bool getReadoutText (const juce::String& name, juce::String& text) override
    {
        if (name.equalsIgnoreCase (keyText))
            text = harmony::keyNames[(size_t) getKey()];
        else if (name.equalsIgnoreCase (scaleText))
            text = choose (harmony::scales, scale).name;
        else if (name.equalsIgnoreCase (firstText))
            text = choose (harmony::intervals, firstInterval).name;
        else if (name.equalsIgnoreCase (secondText))
            text = choose (harmony::intervals, secondInterval).name;
        else
            return false;
        return true;
    }

private:
    struct Voice
    {
        FxPitchTap<float> tap;
        FxCrossfadeDelayLine<float> line;
        // The ratio less 1: a fifth up, 7 semitones, is about 0.498, unison is 0 and a voice below
        // the note is negative.
        float speed = 0; ///< above that of the note itself
        float detune = 1;
        int delay = 1; ///< samples
    };

    void prepare() override
    {
        const float rate = getSampleRate();
        constexpr float lowestHz = 60;
        source.prepare (rate, lowestHz, { .attackMs = 1, .releaseMs = 500 });
        timer.prepare (rate, { .usualSeconds = 0.01229f, .longestSeconds = 0.018f, .edge = 0.9f });
        loudness.design (rate, 10, 100);
        dry.prepare (rate);
        for (auto& voice : voices)
        {
            voice.tap.prepare (rate, { .lowestHz = lowestHz, .fadePeriods = 1, .fadesOn = true });
            // A little more than the 2000 ms to which the tempo sync goes.
            voice.line.prepare (rate, (size_t) std::lround (2.01f * rate) + 1, 0.2f);
        }
    }

    void design() override
    {
        law = FxMixLaw<float>::equalPower (mix.get());
        secondGain = secondLevel.get();
        // From a little flat to a little sharp, the more the larger the interval.
        voices[0].detune = 0.95f + 0.1f * firstDetune.get();
        voices[1].detune = 0.95f + 0.1f * secondDetune.get();
        // harmonise() ends with turnTaps(), so a detune that changed at the same time is taken
        // along.
        if (scale.hasChanged() || key.hasChanged() || firstInterval.hasChanged() || secondInterval.hasChanged())
            harmonise (0);
        else if (firstDetune.hasChanged() || secondDetune.hasChanged())
            turnTaps();
        if (firstDelay.hasChanged() || secondDelay.hasChanged())
            setDelays();
    }

    void setDelays()
    {
        voices[0].delay = getEchoDelay (getSampleRate(), firstDelay.get());
        voices[1].delay = getEchoDelay (getSampleRate(), secondDelay.get());
        dryDelay = getDryDelay (getSampleRate(), std::max (voices[0].delay, voices[1].delay));
    }

    float process (float x) override
    {
        loudness.follow (std::abs (x));
        // Has to come before the taps, which read from the source.
        source.process (x);
        for (auto& voice : voices)
            voice.line.store (voice.tap.process (source));
        // A span of 0 would make getNote() divide by zero.
        if (timer.process (source.getShape()[0]) && timer.getSpan() > 0)
        {
            note = getNote (timer.getSpan());
            // The share of the old pitch that survives each measured period. A glide of 0 leaves
            // nothing, so the voices jump; 0.5 leaves about 0.69, which is down to some 2 percent
            // after ten periods; 1 leaves about 0.94.
            harmonise (std::min (std::log10 (1 + 7.77f * glide.get()), 0.9999999f));
        }

        const float wet =
            0.5f * (voices[0].line.read (voices[0].delay) + secondGain * voices[1].line.read (voices[1].delay));
        for (auto& voice : voices)
            voice.line.advance();
        return law.mix (dry.process (x, dryDelay), wet);
    }

    /** The note of a period, or of some octaves of it, in semitones above E. */
    int getNote (float period) const
    {
        constexpr float lowestE = 20.601723f;
        // At 110 Hz this is 29 semitones, and 29 % 12 is 5, an A. At 220 Hz it is 41, which gives
        // 5 again. The second modulo serves periods below the lowest E: -1 becomes 11.
        const auto semitones = (int) std::lround (12 * std::log2 (getSampleRate() / (period * lowestE)));
        return (semitones % 12 + 12) % 12;
    }

    /** The voices go to their intervals, the slower the more of the old ones is left. */
    void harmonise (float rest)
    {
        // Adding 12 keeps the difference from going negative: note 5 in key 7 is 10 semitones
        // above the key.
        const int fromKey = (note + 12 - getKey()) % 12;
        const auto& notes = choose (harmony::scales, scale);
        const harmony::Interval* const chosen[] = { &choose (harmony::intervals, firstInterval),
                                                    &choose (harmony::intervals, secondInterval) };
        for (size_t i = 0; i < 2; ++i)
        {
            const float target = std::exp2 ((float) harmony::getHarmony (notes, *chosen[i], fromKey) / 12) - 1;
            // With 0.69 left, a voice on its way from unison to a fifth goes from 0 to about 0.155
            // of the 0.498 in its first step.
            voices[i].speed = target + rest * (voices[i].speed - target);
        }
        turnTaps();
    }

    void turnTaps()
    {
        // Detune scales the distance from the note, not the whole ratio: a fifth goes from about
        // 1.473 to 1.523 over the knob, while unison stays at 1.
        for (auto& voice : voices)
            voice.tap.setRatio (1 + voice.speed * voice.detune);
    }

    int getKey() const { return (int) getPlace (key, harmony::keyNames.size()); }

    static size_t getPlace (const FxSetting<float>& setting, size_t count)
    {
        // Out-of-range values go to the nearest end and fractions are cut off, so the result is a
        // valid index as long as the list isn't empty.
        return (size_t) std::clamp (setting.getStored(), 0.0f, (float) (count - 1));
    }

    template <class List>
    static const typename List::value_type& choose (const List& list, const FxSetting<float>& setting)
    {
        return list[getPlace (setting, list.size())];
    }

    /** A text beside a choice. */
    juce::String declareText (const char* name, const char* start)
    {
        // Runs while the members are being initialised, so each text is declared right after the
        // choice it belongs to.
        declareParameter (name, start);
        return name;
    }

    static constexpr float quietest = 0.003162f; ///< nothing is learned from less

    FxSetting<float> mix{ *this, "fMix", 0.4, fxGlide, holdKnob };
    FxSetting<float> secondLevel{ *this, "fPitch2Vol", 0, fxGlide, fxGain };
    FxSetting<float> firstDetune{ *this, "fDetune1", 0.5, 0, holdKnob };
    FxSetting<float> secondDetune{ *this, "fDetune2", 0.5, 0, holdKnob };
    FxSetting<float> glide{ *this, "fGlide", 0, 0, holdKnob };
    FxSetting<float> firstDelay{ *this, "fDelay1", 0 }, secondDelay{ *this, "fDelay2", 0 };
    FxSetting<float> key{ *this, "iKey", 0 };
    const juce::String keyText = declareText ("sKey", harmony::keyNames[0]);
    FxSetting<float> scale{ *this, "iScale", 0 };
    const juce::String scaleText = declareText ("sScale", harmony::scales[0].name);
    FxSetting<float> firstInterval{ *this, "iPitch1", 1 };
    // The index has to match the default of the setting above, or the text and the choice would
    // disagree at the start.
    const juce::String firstText = declareText ("sPitch1", harmony::intervals[1].name);
    FxSetting<float> secondInterval{ *this, "iPitch2", 3 };
    const juce::String secondText = declareText ("sPitch2", harmony::intervals[3].name);
    FxSetting<float> learn{ *this, "iLearn", 0 };
    FxSetting<float> syncOn{ *this, "iSync", 0 };
    FxSetting<float> firstLength{ *this, "iSyncIndex_1", 10 }, secondLength{ *this, "iSyncIndex_2", 10 };
    FxSetting<float> tempo{ *this, "fTempo", 120 };
    // Both syncs share the switch and the tempo, and differ in note length. They stand below the
    // settings they take because members are initialised in the order of declaration.
    FxTempoSync<float> firstSync{ *this, firstDelay, { syncOn, firstLength, tempo }, FxTempoSync<float>::milliseconds,
                                  0,     2000 };
    FxTempoSync<float> secondSync{
        *this, secondDelay, { syncOn, secondLength, tempo }, FxTempoSync<float>::milliseconds, 0, 2000
    };

    FxPitchSource<float> source;
    FxRiseTimer<float> timer;
    FxEnvelopeFollower<float> loudness;
    FxDrySignal<float> dry;
    Voice voices[2];
    FxMixLaw<float> law;
    float secondGain = 1;
    int dryDelay = 1;
    // Counted in semitones above E, like the key, which is why learning can copy it straight into
    // iKey.
    int note = 0; ///< the last one heard
    bool hasLearned = false;
};

void registerSmartHarmSESPCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_SmartHarm> (registry, "SmartHarmSESP_circuit",
                                  { "Intelligent Harmonizer", "SESPFXModels", "Intelligent Harmonizer", "220912" });
}
