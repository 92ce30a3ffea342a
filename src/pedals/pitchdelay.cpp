/*
 * Delays each channel, shifts the pitch of what the delay gives back and then filters it. The
 * result is kept in the channel's fedBack, from which come both the wet part of the output and the
 * exchange between the sides. design() turns the settings into ratio, delay times, filters and
 * gains, and leaves alone what has not changed. blend() reads fedBack of both sides, so process()
 * must have run for both before it.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxmixlaw.h"
#include "fx/fxtemposync.h"
#include "pedals/pitchparts.h"
#include "pedals/shiftedecho.h"

// From 13 semitones up to 13 down.
static constexpr FxShifterTuning tunings[] = {
    { 0.125, 0.25, 0.25, 0, 0.02427, 0.03125, 0.005, 0.2485, 0.75, 6000, 2543, 1200 },
    { 0.125, 0.25, 0.25, 0, 0.02427, 0.03125, 0.005, 0.2485, 0.75, 6000, 2400, 1200 },
    { 0.125, 0.25, 0.25, 0, 0.02427, 0.03125, 0.005, 0.2485, 0.75, 6000, 2265, 1200 },
    { 0.125, 0.25, 0.25, 0, 0.02427, 0.03125, 0.005, 0.2485, 0.75, 6000, 2138, 1200 },
    { 0.125, 0.25, 0.25, 0, 0.01603, 0.023, 0.005, 0.2485, 0.5, 7000, 2523, 1500 },
    { 0.125, 0.25, 0.25, 0, 0.01603, 0.023, 0.005, 0.2485, 0.5, 7000, 2381, 1500 },
    { 0.125, 0.25, 0.25, 0, 0.01603, 0.023, 0.005, 0.2485, 0.5, 7000, 2247, 1500 },
    { 0.125, 0.25, 0.25, 0, 0.01603, 0.02, 0.005, 0.2485, 0.5, 7000, 2121, 1500 },
    { 0.125, 0.25, 0.25, 0, 0.01603, 0.02, 0.005, 0.2485, 0.5, 7000, 2002, 1500 },
    { 0.125, 0.25, 0.25, 0, 0.01603, 0.02, 0.005, 0.2485, 0.5, 7000, 1890, 1500 },
    { 0.125, 0.25, 0.25, 0, 0.01603, 0.02, 0.005, 0.2485, 0.5, 7000, 1784, 1500 },
    { 0.125, 0.25, 0.25, 0, 0.01603, 0.02, 0.005, 0.2485, 0.5, 7000, 1684, 1500 },
    { 0.125, 0.25, 0.25, 0, 0.01603, 0.02, 0.005, 0.2485, 0.5, 7000, 1589, 1500 },
    { 0.375, 0.5, 0.125, 0, 0.02427, 0.015, 0.01, 0.994, 1, 8000, 1500, 1500 },
    { 0.375, 0.475, 0.125, 0, 0.02427, 0.01, 0.005, 0.994, 1, 8000, 1416, 1500 },
    { 0.375, 0.475, 0.125, 0, 0.02427, 0.005, 0.0025, 0.994, 1, 8000, 1336, 1500 },
    { 0.375, 0.475, 0.125, 0, 0.02427, 0.0042, 0.0025, 0.994, 1, 8000, 1261, 1500 },
    { 0.375, 0.475, 0.125, 0, 0.02427, 0.0035, 0.0025, 0.994, 1, 8000, 1191, 1500 },
    { 0.375, 0.475, 0.125, 0, 0.02427, 0.0025, 0.0025, 0.994, 1, 8000, 1124, 1500 },
    { 0.375, 0.475, 0.188, 0, 0.02427, 0.0025, 0.0025, 0.994, 1, 8000, 1061, 1500 },
    { 0.375, 0.475, 0.25, 0, 0.02427, 0.0025, 0.0025, 0.994, 1, 8000, 1001, 1500 },
    { 0.375, 0.475, 0.32, 0, 0.02427, 0.0025, 0.0025, 0.994, 1, 8000, 945, 1500 },
    { 0.375, 0.475, 0.32, 0, 0.02427, 0.0025, 0.0025, 0.994, 1, 8000, 892, 1500 },
    { 0.375, 0.475, 0.32, 0, 0.02427, 0.0025, 0.0025, 0.994, 1, 8000, 842, 1500 },
    { 0.375, 0.475, 0.32, 0, 0.02427, 0.0025, 0.0025, 0.994, 1, 8000, 795, 1500 },
    { 0.25, 0.16665, 0.125, 0, 0.02427, 0.005, 0.0025, 0.994, 1, 8000, 750, 1500 },
    { 0.25, 0.16665, 0.125, 0, 0.02435, 0.005, 0.0025, 0.994, 1, 8000, 708, 1500 },
};

// Each channel has filters of its own, because they remember past samples.
template <typename T>
struct PitchDelayChannel : ShiftedEcho<T>
{
    FxBiquadChain<2> lowCut, highCut;
};

/** An echo that climbs or sinks by an interval with each repeat. */
template <typename T>
class SESP_PitchDelay final : public FxTwinCore<T, PitchDelayChannel<T>>
{
public:
    void reset() override
    {
        for (auto& side : this->sides)
        {
            // This is the reset of ShiftedEcho, which knows nothing of the two filters added here,
            // so they need their own.
            side.reset();
            side.lowCut.reset();
            side.highCut.reset();
        }
    }

private:
    void prepare() override
    {
        for (auto& side : this->sides)
            side.prepare (this->getSampleRate(), { .slowSpeed = -1 });
    }

    void design() override
    {
        const double rate = this->getSampleRate();
        // Both settings feed the same ratio, so a change of either one counts it anew.
        if (mode.hasChanged() || fine.hasChanged())
            shift();
        if (delay.hasChanged())
            setDelays();
        for (auto& side : this->sides)
        {
            if (lowCut.hasChanged())
                side.lowCut.design ({ rate, FxBiquad::highPass, (double) lowCut.get() });
            if (highCut.hasChanged())
                side.highCut.design ({ rate, FxBiquad::lowPass, (double) highCut.get() });
        }
        law = FxMixLaw<T>::equalPower (mix.get());
        repeats = feedback.get();
        // The default of 0.909 comes out at almost exactly 1, as 3.3 times 0.909 is nearly 3.
        gain = getPitchLevel (level.get());
        // blend() works on the bare echoes in fedBack, so the level and the wet share have to be
        // part of this factor too.
        across = gain * law.wet * T (0.5) * (1 - width.get());
    }

    void shift()
    {
        // A mode beyond the table becomes the first row, 13 semitones up.
        const auto choice = mode.getKind() < (int) std::size (tunings) ? mode.getKind() : 0;
        // Row 13 is no shift, with an interval of 1, and row 25 an octave down, with 0.5. The fine
        // setting spans half a semitone either way, and 0.5 is its middle.
        const T interval = std::exp2 (T (13 - choice) / 12), detune = std::exp2 ((fine.get() - T (0.5)) / 12);
        for (auto& side : this->sides)
        {
            // The row depends on the mode alone, so turning the fine knob leaves the tuning as it
            // is.
            if (mode.hasChanged())
                side.shifter.setTuning (tunings[choice]);
            // The detuning is added as a difference between ratios: with fine at 1 it is 0.0293,
            // which turns 1 into 1.0293 and 2 into 2.0293.
            side.shifter.setRatio (interval + detune - 1);
        }
    }

    void setDelays()
    {
        // The shifter's own lateness is taken off the echo: 300 ms at 48000 Hz are 14401 samples
        // less 816, so 13585, and the dry sound has a delay of 1. At 17 ms or less the echo is
        // down to 1, and the dry sound gets the 816 samples instead. That is why the echo must be
        // known first.
        const int echo = getEchoDelay (this->getSampleRate(), delay.get());
        for (auto& side : this->sides)
            side.setDelays (getDryDelay (this->getSampleRate(), echo), echo);
    }

    T process (T x, PitchDelayChannel<T>& side) override
    {
        const T dry = side.getDry (x), heard = side.getEcho (x, repeats);
        // The listener gets the delayed sound and not x, since that is what the shifter works on.
        // It comes first, so that the shifter finds it up to date with this very sample.
        side.note.process (heard);
        side.fedBack = side.highCut.process (side.lowCut.process (side.shifter.process (heard, side.note)));
        return gain * law.mix (dry, side.fedBack);
    }

    /** The width of the echoes: below 1 each side has some of the other's, at -1 all of it. */
    void blend (T& left, T& right) override
    {
        // Taken once, before left and right change, so that both get the same amount with opposite
        // signs. At width 0 each side ends up with the average of the two echoes, and their sum
        // stays the same at every width.
        const T difference = across * (this->sides[1].fedBack - this->sides[0].fedBack);
        left += difference;
        right -= difference;
    }

    // These limits keep the factor (1 - width) / 2 between 0 and 1.
    static T holdWidth (T x) { return std::clamp (x, T (-1), T (1)); }

    FxSetting<T> fine{ *this, "fPitch", 0, 0, holdKnob }, mix{ *this, "fMix", 0.43, fxGlide, holdKnob };
    FxSetting<T> delay{ *this, "fDelay", 300 }, feedback{ *this, "fFdbk", 0.5, fxGlide, holdKnob };
    FxSetting<T> lowCut{ *this, "fLoCut", 20, fxGlide, holdCut }, highCut{ *this, "fHiCut", 11225, fxGlide, holdCut };
    FxSetting<T> level{ *this, "fLevel", 0.909, fxGlide }, width{ *this, "fWidth", 1, fxGlide, holdWidth };
    FxSetting<T> mode{ *this, "iMode", 0 };
    FxSetting<T> syncOn{ *this, "iSync", 0 }, unusedTails{ *this, "iTails", 0 };
    FxSetting<T> noteLength{ *this, "iSyncIndex", 10 }, tempo{ *this, "fTempo", 120 };
    FxTempoSync<T> sync{ *this, delay, { syncOn, noteLength, tempo }, FxTempoSync<T>::milliseconds, 1, 2000 };

    FxMixLaw<T> law;
    T gain = 1, repeats = 0, across = 0;
};

void registerPitchDelaycircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_PitchDelay> (registry, "PitchDelaycircuit",
                                   { "PitchDelay", "SESPFXModels", "Pitch Delay Circuit", "220608" });
}
