#include "fx/fxcorecircuit.h"
#include "fx/fxfilters.h"
#include "fx/fxmixlaw.h"
#include "fx/fxonsetgate.h"
#include "fx/fxperioddetector.h"
#include "fx/fxrisetimer.h"

/** A tone that swells like a string before a loud amplifier. Periods are half ones: the phase runs from -1 to 1. */
template <typename T>
class FeedbackTone
{
public:
    bool isSilent() const { return level == 0; }
    void fade (T newStep) { step = newStep; }

    void start (T newPeriod, T swell, T longestPeriod)
    {
        followed = newPeriod;
        home = period = fold (newPeriod, longestPeriod);
        step = swell;
    }

    /** Follows a measured period as long as that moves slowly, and up to a semitone. */
    T process (T measured, T longestPeriod)
    {
        const T drift = measured / followed;
        if (drift > T (0.993) && drift < T (1.007))
            followed = measured;
        home = fold (home, longestPeriod);
        const T wanted = fold (followed, longestPeriod), bend = wanted / home;
        if (bend >= T (0.944) && bend <= T (1.059))
            period = wanted;

        level = std::clamp (level + step, T (0), T (1));
        phase += 1 / period;
        if (phase > 1)
            phase -= 2;
        const T triangle = 2 * std::abs (phase) - 1;
        return level * level * (T (0.05) + triangle * (T (0.075) - T (0.025) * triangle * triangle));
    }

private:
    /** Goes up by octaves until the tone is in its range. */
    static T fold (T halfPeriod, T longest)
    {
        while (halfPeriod > longest)
            halfPeriod /= 2;
        return halfPeriod;
    }

    T phase = 0, level = 0, step = 0;
    T period = 1, followed = 1, home = 1;
};

/** What the knobs say to both sides. */
template <typename T>
struct FeedbackSettings
{
    T interval = T (0.5); ///< half a period of the tone, as a share of the note's period
    T longestPeriod = 0;
    T swell = 0, fade = 0; ///< steps of a tone's level
};

/** Listens to one channel and plays its feedback. Two tones take turns: while the old note's one fades, the new note's
    one waits until the pick's noise is over. */
template <typename T>
class FeedbackGenChannel
{
public:
    void prepare (T sampleRate)
    {
        treble.design ({ sampleRate, FxBiquad::lowPass, 10000 });
        bass.design ({ sampleRate, FxBiquad::highPass, 100 });
        loudness.design (sampleRate, T (0.2), 750);
        ringing.design (sampleRate, T (0.2), 100);
        detector.prepare (sampleRate, { .shortestSeconds = T (0.00072916667),
                                        .longestSamples = 8900,
                                        .likeness = T (0.85),
                                        .leavesStart = true,
                                        .intervalSeconds = T (0.15) });
        onset.prepare (sampleRate, { .scale = 1, .quietest = 48 / sampleRate, .holdSeconds = T (0.3) });
        timer.prepare (sampleRate);
        quickRise = std::exp2 (10.0 / sampleRate);
        slowRise = std::exp2 (0.05 / sampleRate);
        startLength = (int) (0.4 * sampleRate);
        reset();
    }

    void reset()
    {
        treble.reset();
        bass.reset();
        loudness.reset();
        ringing.reset();
        detector.reset();
        onset.reset();
        timer.reset();
        tones[0] = tones[1] = {};
        active = 0;
        isStruck = false;
        restingHum = hum = softestHum;
        startLeft = startLength;
    }

    T process (T x, const FeedbackSettings<T>& settings)
    {
        x = treble.process (x);
        const T level = loudness.follow (std::abs (x));
        ringing.follow (std::abs (x));
        const bool isQuiet = hasRungOut (level);
        x = bass.process (x);
        onset.process (x);
        detector.process (x);
        if (onset.hasTriggered())
            timer.restart();
        timer.process (detector.getHistory (100));

        if (onset.hasJustBegun())
            active = 1 - active;
        startLeft = std::max (startLeft - 1, 0);
        const bool isLoud = level > 2 * loudestHum;
        if (isLoud && !isStruck && !onset.isStriking())
            onset.strike();
        isStruck = !isQuiet && (isStruck || (onset.isStriking() && (isLoud || startLeft == 0)));
        auto &tone = tones[active], &other = tones[1 - active];
        if (isQuiet)
        {
            tone.fade (-settings.fade);
            other.fade (-settings.fade);
        }
        if (onset.isStriking())
        {
            tone.fade (-5 * settings.fade);
            other.fade (-settings.fade);
        }
        if (tone.isSilent() && isStruck)
            tone.start (std::max (T (4), settings.interval * detector.getPeriod()), settings.swell,
                        settings.longestPeriod);

        const T halfPeriod = settings.interval * timer.getPeriod();
        return tone.process (halfPeriod, settings.longestPeriod) + other.process (halfPeriod, settings.longestPeriod);
    }

private:
    static constexpr double softestHum = 0.0005, loudestHum = 0.01; ///< twice as loud is a note, however it swelled

    /** Whether nothing is left but the hum of a guitar at rest. How loud that is shows between the notes. Behind one
        that is held the guess creeps up, since the guitar may have been turned up; the next strike takes that back.
        The loudness is slow to fall, and would let strings that are stopped sing on. */
    bool hasRungOut (T level)
    {
        restingHum = std::clamp<double> (level, softestHum,
                                         std::min (loudestHum, isStruck ? restingHum : restingHum * quickRise));
        hum = isStruck && !onset.isStriking() ? std::min (loudestHum, hum * slowRise) : restingHum;
        return level < 2 * hum || ringing.get() < hum;
    }

    FxBiquadChain<2> treble;
    FxBiquadChain<4> bass;
    FxEnvelopeFollower<T> loudness, ringing;
    FxOnsetGate<T> onset;
    FxPeriodDetector<T> detector;
    FxRiseTimer<T> timer;
    FeedbackTone<T> tones[2];
    int active = 0;
    bool isStruck = false;
    double restingHum = softestHum, hum = softestHum;
    double quickRise = 1, slowRise = 1; ///< per sample: an octave in a tenth of a second, and in twenty seconds
    int startLength = 0, startLeft = 0; ///< the sound begins with a jump, which is no strike
};

/** Plays the tone that a guitar close to a loud amplifier would begin to sing, or its fourth, fifth or octave. */
template <typename T>
class SESP_Feedback_Gen final : public FxTwinCore<T, FeedbackGenChannel<T>>
{
public:
    void reset() override
    {
        for (auto& side : this->sides)
            side.reset();
    }

private:
    void prepare() override
    {
        for (auto& side : this->sides)
            side.prepare (this->getSampleRate());
    }

    void design() override
    {
        const T rate = this->getSampleRate();
        constexpr T intervals[] = { T (0.5), T (0.3746), T (0.3333), T (0.25) };
        settings.interval = intervals[mode.getKind() < 4 ? mode.getKind() : 0];
        settings.longestPeriod = rate / std::clamp (range.get(), T (1), rate / 4);
        settings.swell = getStep (attack.get());
        settings.fade = getStep (release.get());
        gain = std::clamp ((volume.get() - lowestVolume) / (1 - lowestVolume), T (0), T (1));
        law = FxMixLaw<T>::equalPower (mix.get());
    }

    /** Of a level that goes from 0 to 1 in the given time. */
    T getStep (T ms) const
    {
        return 1 / std::max (T (1), std::clamp (ms, T (0), T (5000)) * T (0.001) * this->getSampleRate());
    }

    T process (T x, FeedbackGenChannel<T>& side) override { return law.mix (x, gain * side.process (x, settings)); }

    static constexpr T lowestVolume = T (0.2); ///< of the knob; below it the tone is silent

    FxSetting<T> volume{ *this, "fVolume", 1, fxGlide }, mix{ *this, "fMix", 0.43, fxGlide };
    FxSetting<T> range{ *this, "fRange", 192.7, fxGlide };
    FxSetting<T> attack{ *this, "fAttack", 1500 }, release{ *this, "fRelease", 2000 };
    FxSetting<T> mode{ *this, "iMode", 0 };

    FeedbackSettings<T> settings;
    FxMixLaw<T> law;
    T gain = 1;
};

void registerFeedbackGenCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Feedback_Gen> (registry, "FeedbackGen_circuit",
                                     { "Feedback Generator", "SESPFXModels", "Feedback Gen Circuit", "220607" });
}
