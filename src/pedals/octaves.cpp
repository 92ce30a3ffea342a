/*
 * Adds two pitch-shifted voices to a mono note. The base class does the work: one source takes in
 * the note, two taps read from it at their own ratios, and the mix law weighs them against the dry
 * sound. The derived classes only choose the setting names and the direction.
 */
#include "fx/fxcorecircuit.h"
#include "fx/fxmixlaw.h"
#include "fx/fxpitchshifter.h"

/** Two voices beside the note: one an octave away, the other two. */
template <typename T>
class OctaveVoices : public FxMonoCore<T>
{
public:
    void reset() override
    {
        source.reset();
        near.reset();
        far.reset();
    }

protected:
    OctaveVoices (const char* nearName, const char* farName, bool isUp)
        : nearLevel (*this, nearName, 0.5, fxGlide), farLevel (*this, farName, 0.5, fxGlide)
    {
        // The ratios are set here and nowhere else, so prepare() and reset() of the taps have to
        // leave them alone.
        near.setRatio (isUp ? 2 : T (0.5));
        far.setRatio (isUp ? 4 : T (0.25));
    }

private:
    void prepare() override
    {
        // The source and both taps are prepared for the same lowest note; change it for all of
        // them together.
        constexpr T lowestHz = 60;
        source.prepare (this->getSampleRate(), lowestHz);
        for (auto* tap : { &near, &far })
            tap->prepare (this->getSampleRate(), { .lowestHz = lowestHz });
    }

    void design() override
    {
        law = FxMixLaw<T>::equalPower (mix.get());
        // The wet share is folded into both gains: 0.7 with a level of 0.5 gives 0.35.
        nearGain = law.wet * nearLevel.get();
        farGain = law.wet * farLevel.get();
    }

    T process (T x) override
    {
        // Has to come first, because both taps read the source and would otherwise miss this
        // sample.
        source.process (x);
        return law.dry * x + nearGain * near.process (source) + farGain * far.process (source);
    }

    FxSetting<T> nearLevel, farLevel, mix{ *this, "fMix", 0.5, fxGlide };

    FxPitchSource<T> source;
    FxPitchTap<T> near, far;
    FxMixLaw<T> law;
    T nearGain = 0, farGain = 0;
};

template <typename T>
class SESP_OctavesUp final : public OctaveVoices<T>
{
public:
    SESP_OctavesUp() : OctaveVoices<T> ("fOctaveA", "fOctaveB", true) {}

private:
    FxSetting<T> unusedWidth{ *this, "fWidth", 0 };
};

template <typename T>
class SESP_Octaves final : public OctaveVoices<T>
{
public:
    SESP_Octaves() : OctaveVoices<T> ("fOct1", "fOct2", false) {}
};

void registerOctavesUpCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_OctavesUp> (registry, "OctavesUp_circuit",
                                  { "Octaves Up", "SESPFXModels", "Octaves Up Circuit", "220816" });
}

void registerOctavesCircuit (circuitTypeRegistry& registry)
{
    addFxCircuit<SESP_Octaves> (registry, "Octaves_circuit",
                                { "Octaves Effect", "SESPFXModels", "Octaves Circuit", "220709" });
}
