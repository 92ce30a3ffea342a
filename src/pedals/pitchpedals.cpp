/*
 * Shifts the pitch in three ways: bent by a treadle, up by a fixed number of frets, or down by a
 * fixed number of semitones. The treadle's pedal gives a new ratio to a plain shifter with each
 * design(). The other two pass each sample through a note listener and then give that listener to
 * a splicing shifter. They take tuning and ratio from one type setting when it changes, while mix
 * and level are counted in every design().
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxmixlaw.h"
#include "fx/fxpitchshifter.h"
#include "fx/fxsplicingshifter.h"
#include "pedals/pitchparts.h"

/** A treadle that bends the pitch, by up to three octaves. */
template <typename T>
class SESP_Whammy final : public FxTwinCore<T, FxPitchShifter<T>>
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
            side.prepare (this->getSampleRate(), 60);
    }

    void design() override
    {
        // Up to the offset the bend is 0 and the ratio 1. With the pedal at 0.6 and the offset at
        // 0.2 the bend is 0.4 / 0.8 = 0.5; the default kind leads 12 semitones down, so the pitch
        // sinks by 6 and the ratio is 0.707.
        const T interval = T (getTreadleInterval (kind.getKind())), bend = getTreadleBend (pedal.get(), offset.get());
        // As a power of two, equal ways of the treadle are equal steps in semitones. Both sides
        // get the same ratio and stay in tune with each other.
        for (auto& side : this->sides)
            side.setRatio (std::exp2 (bend * interval / 12));
    }

    T process (T x, FxPitchShifter<T>& side) override { return side.process (x); }

    FxSetting<T> pedal{ *this, "fPitchShift", 0, fxGlide };
    FxSetting<T> offset{ *this, "fOffset", 0 };
    FxSetting<T> kind{ *this, "iWhammyKind", 7 };
};

// Up by one semitone a row.
static constexpr FxShifterTuning capoTunings[] = {
    { 0.03, 0.125, 0.03, -0.5, 0.01603, 0.01042, 0.005, 0.2485, 0.5, 7000, 6000, 5000 },
    { 0.03, 0.125, 0.03, -0.5, 0.01603, 0.01042, 0.005, 0.2485, 0.5, 7000, 2000, 2000 },
    { 0.125, 0.25, 0.125, -0.5, 0.01603, 0.01042, 0.005, 0.2485, 0.5, 7000, 2000, 1500 },
    { 0.2, 0.4, 0.2, -0.5, 0.01603, 0.01042, 0.005, 0.2485, 0.5, 7000, 2000, 1500 },
    { 0.25, 0.5, 0.25, -0.5, 0.01603, 0.01042, 0.005, 0.2485, 0.5, 7000, 2000, 1500 },
    { 0.25, 0.5, 0.25, -0.5, 0.01603, 0.01042, 0.005, 0.2485, 0.5, 7000, 2000, 1500 },
    { 0.25, 0.5, 0.25, -0.33333, 0.01603, 0.01042, 0.005, 0.2485, 0.5, 7000, 2247, 1500 },
    { 0.25, 0.5, 0.25, -0.33333, 0.01603, 0.01042, 0.005, 0.2485, 0.5, 7000, 2247, 1500 },
    { 0.25, 0.5, 0.25, -0.33333, 0.01603, 0.01042, 0.005, 0.2485, 0.5, 7000, 2247, 1500 },
    { 0.25, 0.5, 0.25, -0.33333, 0.01603, 0.01042, 0.005, 0.2485, 0.5, 7000, 2247, 1500 },
    { 0.25, 0.5, 0.25, -0.33333, 0.01603, 0.01042, 0.005, 0.2485, 0.5, 7000, 2247, 1500 },
    { 0.25, 0.5, 0.25, -1, 0.02427, 0.02083, 0.005, 0.2485, 0.75, 6000, 2400, 1200 },
};

/** Where the search for the note's period begins, in seconds. */
static constexpr double capoPeriods[] = { 0.0021, 0.0021, 0.0021, 0.0021, 0.0021, 0.0138,
                                          0.017,  0.0202, 0.0234, 0.0266, 0.0298, 0.033 };

/** A capo on the first to the twelfth fret. */
template <typename T>
class SESP_Capo final : public FxMonoCore<T>
{
public:
    void reset() override
    {
        note.reset();
        shifter.reset();
    }

private:
    void prepare() override
    {
        note.prepare (this->getSampleRate());
        shifter.prepare (this->getSampleRate(), { .slowestFade = 6720, .fastestFade = 168000 });
    }

    void design() override
    {
        if (kind.hasChanged())
        {
            // Both capo tables have twelve rows, so a higher choice stays at the last one, the
            // octave.
            const int fret = std::min (kind.getKind(), 11);
            // Period, tuning and ratio belong to the same fret and have to change together.
            note.setShortest (T (capoPeriods[fret]));
            shifter.setTuning (capoTunings[fret]);
            // The choice counts from 0, so 0 is one semitone up, a ratio of 1.059, and 11 is
            // twelve, a ratio of 2.
            shifter.setRatio (std::exp2 (T (fret + 1) / 12));
        }
        law = FxMixLaw<T>::equalPower (mix.get());
        // The default level of 1 gives 10 to the power of 0.3, about twice the amplitude.
        gain = getPitchLevel (level.get());
    }

    // The inner call runs first, being an argument of the outer one, so the listener already knows
    // this sample when the shifter asks it. The gain covers the dry sound as well as the shifted
    // one.
    T process (T x) override { return gain * law.mix (x, shifter.process (note.process (x), note)); }

    FxSetting<T> mix{ *this, "fMix", 0.5, fxGlide }, level{ *this, "fLevel", 1, fxGlide };
    FxSetting<T> unused{ *this, "fPitchShift", 0 };
    FxSetting<T> kind{ *this, "iCapoKind", 11 };

    FxNoteListener<T> note;
    FxSplicingShifter<T> shifter;
    FxMixLaw<T> law;
    T gain = 1;
};

// Down by one semitone a row.
static constexpr FxShifterTuning dropTunings[] = {
    { 0.75, 1, 0.32, 0, 0.02427, 0.003125, 0.001, 0.994, 1, 8000, 2360, 2500 },
    { 0.75, 1, 0.32, 0, 0.02427, 0.003125, 0.001, 0.994, 1, 8000, 2227, 2500 },
    { 0.75, 1, 0.32, 0, 0.02427, 0.003125, 0.001, 0.994, 1, 8000, 2102, 2500 },
    { 0.75, 1, 0.32, 0, 0.02427, 0.003125, 0.001, 0.994, 1, 8000, 1984, 2500 },
    { 0.75, 1, 0.32, 0, 0.02427, 0.003125, 0.001, 0.994, 1, 8000, 1873, 2500 },
    { 0.75, 1, 0.32, 0, 0.02427, 0.003125, 0.001, 0.994, 1, 8000, 1414, 2000 },
    { 0.75, 1, 0.32, 0, 0.02427, 0.003125, 0.001, 0.994, 1, 8000, 1235, 1850 },
    { 0.75, 1, 0.32, 0, 0.02427, 0.003125, 0.001, 0.994, 1, 8000, 1071, 1700 },
};

// What one channel needs. With a listener for each side, the left is spliced by its own notes and
// not by those of the right.
template <typename T>
struct DropTunePitchEngine
{
    FxNoteListener<T> note;
    FxSplicingShifter<T> shifter;
};

/** Tunes all strings down by one to eight semitones. */
template <typename T>
class SESP_DropTune final : public FxTwinCore<T, DropTunePitchEngine<T>>
{
public:
    void reset() override
    {
        for (auto& side : this->sides)
        {
            // The engine has no reset of its own, so both of its parts are cleared here. A
            // listener that kept its old note would lead the emptied shifter astray.
            side.note.reset();
            side.shifter.reset();
        }
    }

private:
    void prepare() override
    {
        for (auto& side : this->sides)
        {
            side.note.prepare (this->getSampleRate(), { .waitsForLouder = true });
            side.shifter.prepare (this->getSampleRate(), { .windowSeconds = T (1.0 / 60) });
        }
    }

    void design() override
    {
        if (kind.hasChanged())
        {
            // Unlike the capo, a choice beyond the table goes back to the first row, one semitone
            // down.
            const int choice = kind.getKind() < 8 ? kind.getKind() : 0;
            for (auto& side : this->sides)
            {
                side.shifter.setTuning (dropTunings[choice]);
                // Choice 0 gives a ratio of 0.944, the default of 6 is seven semitones down with
                // 0.667, and 7 is eight down with 0.630.
                side.shifter.setRatio (std::exp2 (T (-1 - choice) / 12));
            }
        }
        // Counted outside the check above, because mix and level can move while the kind stays the
        // same.
        law = FxMixLaw<T>::equalPower (mix.get());
        gain = getPitchLevel (level.get());
    }

    T process (T x, DropTunePitchEngine<T>& side) override
    {
        // Here the gain is inside the mix and touches the shifted sound alone, so the level knob
        // leaves the dry part as it is. The listener again runs before the shifter that reads it.
        return law.mix (x, gain * side.shifter.process (side.note.process (x), side.note));
    }

    FxSetting<T> mix{ *this, "fMix", 0.5, fxGlide }, level{ *this, "fLevel", 1, fxGlide };
    FxSetting<T> kind{ *this, "iDropTuneKind", 6 };

    FxMixLaw<T> law;
    T gain = 1;
};

void registerCapoDropTuneWhammySESPCircuits (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Whammy> (registry, "whammySESP_circuit",
                               { "Digital Whammy Pedal", "Misc", "Digital Whammy circuit", "220926" });
    addFxCircuit<SESP_DropTune> (registry, "dropTuneSESP_circuit",
                                 { "DropTune Pedal", "Misc", "DropTune Pedal circuit", "210729" });
    addFxCircuit<SESP_Capo> (registry, "capoSESP_circuit", { "Capo Pedal", "Misc", "Capo Pedal circuit", "210730" });
}
