/*
 * Bends the input by a pitch ratio taken from the treadle and mixes it with the dry sound, over an
 * echo whose bent output is filtered and fed back. design() turns the settings into a ratio,
 * delays and gains, which process() then uses sample by sample. bend() leaves the amount of bend
 * in a member that setDelays() reads, so it has to come first. process() writes fedBack after it
 * has called getEcho(), so the loop is never closed within one sample.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxmixlaw.h"
#include "fx/fxtemposync.h"
#include "pedals/pitchparts.h"
#include "pedals/shiftedecho.h"

// In the order of getTreadleInterval().
static constexpr FxShifterTuning tunings[] = {
    { 0.125, 0.25, 0.125, -3, 0.02427, 0.03438, 0.005, 0.994, 3.1, 4000, 2000, 500 },
    { 0.25, 0.5, 0.25, -1, 0.02427, 0.02083, 0.005, 0.2485, 0.75, 6000, 2400, 1200 },
    { 0.25, 0.5, 0.25, -0.33333, 0.01603, 0.01042, 0.005, 0.2485, 0.5, 7000, 2247, 1500 },
    { 0.25, 0.5, 0.25, -0.5, 0.01603, 0.01042, 0.005, 0.2485, 0.5, 7000, 2000, 1500 },
    { 0.75, 1, 0.125, 0.125, 0.02427, 0.005, 0.0025, 0.994, 1, 8000, 1336, 1500 },
    { 0.75, 1, 0.125, 0.25, 0.02427, 0.005, 0.0025, 0.994, 1, 8000, 1124, 1500 },
    { 0.75, 1, 0.25, 0.33333, 0.02427, 0.005, 0.0025, 0.994, 1, 8000, 1001, 1500 },
    { 0.5, 0.3333, 0.125, 0.5, 0.02427, 0.005, 0.0025, 0.994, 1, 8000, 750, 1500 },
    { 0.5, 0.3333, 0.125, 0.75, 0.02435, 0.005, 0.0025, 0.994, 1, 8000, 375, 1500 },
    { 0.5, 0.25, 0.25, 1.66666, 0.02427, 0.005, 0.00125, 0.994, 1.25, 8000, 188, 1500, 1, 0.5 },
};

template <typename T>
struct ChordWhammyChannel : ShiftedEcho<T>
{
    // Both filters work on what goes into fedBack. The wet output is tapped before them, so the
    // high cut darkens the repeats but not the bent sound on its way out.
    FxBiquadChain<2> highCut;
    FxBiquad lowCut;
};

/** A treadle that bends whole chords. What it bends may come as an echo, and be bent further with each repeat. */
template <typename T>
class SESP_ChordWhammy final : public FxTwinCore<T, ChordWhammyChannel<T>>
{
public:
    void reset() override
    {
        for (auto& side : this->sides)
        {
            // This reset comes from the base, which knows nothing of the two filters added here.
            side.reset();
            side.highCut.reset();
            side.lowCut.reset();
        }
    }

private:
    void prepare() override
    {
        for (auto& side : this->sides)
        {
            side.prepare (this->getSampleRate(), { .slowSpeed = T (0.1) });
            // No knob moves this corner, so it is designed once for the sample rate. The high cut
            // has a knob and is left to design().
            side.lowCut.design ({ (double) this->getSampleRate(), FxBiquad::highPass, 80 });
        }
    }

    void design() override
    {
        if (kind.hasChanged() || pedal.hasChanged() || offset.hasChanged())
            bend();
        // The latency depends on whether the treadle rests, so this runs after bend(), which may
        // just have changed the amount.
        setDelays();
        if (highCut.hasChanged())
            for (auto& side : this->sides)
                side.highCut.design ({ (double) this->getSampleRate(), FxBiquad::lowPass, (double) highCut.get() });
        law = FxMixLaw<T>::equalPower (mix.get());
        repeats = feedback.get();
    }

    void bend()
    {
        // The cast makes a negative kind huge, so it falls back on row 0 below, as a kind past the
        // last row does.
        const auto choice = (size_t) kind.getKind();
        amount = getTreadleBend (pedal.get(), std::min (offset.get(), T (0.99)));
        // The amount scales semitones before the exponential, so the bend is even in pitch. With
        // an interval of 12, an amount of 1 gives a ratio of 2 and an amount of 0.5 gives 1.414.
        const T ratio = std::exp2 (amount * T (getTreadleInterval (kind.getKind())) / 12);
        for (auto& side : this->sides)
        {
            if (kind.hasChanged())
                side.shifter.setTuning (tunings[choice < std::size (tunings) ? choice : 0]);
            side.shifter.setRatio (ratio);
            side.shifter.setAmount (amount);
        }
    }

    void setDelays()
    {
        const T rate = this->getSampleRate();
        const int echo = getEchoDelay (rate, delay.get());
        // While the treadle rests, the shifter is only as late as its low-pass.
        const int latency = amount > 0 ? getShifterLatency (rate) - 1 : 1 + (int) (rate / 22050);
        // An echo longer than one sample sets the first delay to 0. Otherwise it is the latency,
        // which at rest and 48000 Hz is 1 + 2 = 3 samples.
        for (auto& side : this->sides)
            side.setDelays (echo > 1 ? 0 : latency, echo);
    }

    T process (T x, ChordWhammyChannel<T>& side) override
    {
        const T dry = side.getDry (x), heard = side.note.process (side.getEcho (x, repeats));
        const T wet = side.shifter.process (heard, side.note);
        side.fedBack = side.lowCut.process (side.highCut.process (wet));
        return law.mix (dry, wet);
    }

    FxSetting<T> pedal{ *this, "fPitch", 1, fxGlide, holdKnob }, offset{ *this, "fOffset", 0, 0, holdKnob };
    FxSetting<T> mix{ *this, "fMix", 1, fxGlide, holdKnob }, delay{ *this, "fDelay", 0 };
    FxSetting<T> feedback{ *this, "fFdbk", 0, fxGlide, holdKnob };
    FxSetting<T> highCut{ *this, "fFdbkHighCut", 6000, fxGlide, holdCut };
    FxSetting<T> kind{ *this, "iMode", 0 };
    FxSetting<T> syncOn{ *this, "iSync", 0 }, unusedTails{ *this, "iTails", 0 };
    FxSetting<T> noteLength{ *this, "iSyncIndex", 10 }, tempo{ *this, "fTempo", 120 };
    // Stands after the settings it takes, because members are built in the order of their
    // declaration.
    FxTempoSync<T> sync{ *this, delay, { syncOn, noteLength, tempo }, FxTempoSync<T>::milliseconds, 0, 2000 };

    FxMixLaw<T> law;
    T repeats = 0, amount = 0;
};

void registerChordWhammycircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_ChordWhammy> (registry, "ChordWhammycircuit",
                                    { "Chord Whammy", "SESPFXModels", "Chord Whammy Circuit", "220607" });
}
