/*
 * Shifts the pitch of the input and mixes the result with it. design() picks a pair of intervals
 * by mode, lets the treadle choose a point between them and sets the shifter's ratio from that.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxmixlaw.h"
#include "fx/fxpitchshifter.h"
#include "pedals/pitchparts.h"

/** A second voice that stays at one interval, and goes to another one with the treadle. */
template <typename T>
class SESP_Harmonist final : public FxMonoCore<T>
{
public:
    void reset() override { shifter.reset(); }

private:
    struct Way
    {
        int start, end; ///< semitones
    };

    void prepare() override { shifter.prepare (this->getSampleRate(), 60); }

    void design() override
    {
        static constexpr Way ways[] = { { -12, 12 }, { -7, -5 }, { -5, -3 }, { 7, 10 }, { 7, 9 },
                                        { 5, 7 },    { 4, 5 },   { 3, 4 },   { 2, 4 } };
        // A negative mode turns into a huge number here and fails the test like one that is too
        // large; the last way then stays.
        if (const auto choice = (size_t) mode.getKind(); choice < std::size (ways))
            way = ways[choice];
        const T bend = getTreadleBend (pedal.get(), offset.get());
        // Moves evenly in semitones: halfway from -7 to -5 is -6, a ratio of about 0.707.
        shifter.setRatio (std::exp2 ((T (way.start) + bend * T (way.end - way.start)) / 12));
        law = FxMixLaw<T>::equalPower (mix.get());
    }

    T process (T x) override { return law.mix (x, shifter.process (x)); }

    FxSetting<T> pedal{ *this, "fPitch", 0, fxGlide }, mix{ *this, "fMix", 1, fxGlide },
        offset{ *this, "fOffset", 0.5 };
    FxSetting<T> mode{ *this, "iMode", 1 };

    Way way{ -7, -5 };
    FxPitchShifter<T> shifter;
    FxMixLaw<T> law;
};

void registerHarmonyCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Harmonist> (registry, "Harmony_circuit",
                                  { "Harmonist", "SESPFXModels", "Harmony Circuit", "220503" });
}
